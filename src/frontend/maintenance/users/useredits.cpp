/*
 * Checks changes to the users and applies them to a copy of the list. The functions for adding,
 * removing and saving take the list by value and return it changed, or a refusal; writing it is
 * left to the caller. Only the set-up of the first administrator asks the operator itself and has
 * the result stored. Channel ranges are converted here too, between the numbers on the screen and
 * those in the file.
 */
#include "frontend/maintenance/users/useredits.h"

#include "formats/rangelist.h"
#include "formats/typedlist.h"
#include "frontend/startup/config/systemini.h"
#include "frontend/startup/operator/alerts.h"
#include "frontend/startup/state/state.h"
#include "passwords/passwords.h"
#include "platform/messages.h"

#include <QRegularExpression>

namespace frontend {
namespace {

// Bytes of the ANSI text for a name, characters for a password.
constexpr int shortestEntry = 4;
constexpr char shippedSuggestion[] = "zuplek";
constexpr char lastAdministrator[] =
    "There must be at least one user with adminstrator right. You cannot delete the last one.";

Result<void> checkName(const QString &name)
{
    if (platform::toAnsi(name).size() < shortestEntry) // two Chinese letters are a name
        return failure("User name too short.");
    if (!platform::canStore(name))
        return failure("The user name has a character that can't be stored. Write it without.");
    return {};
}

Result<void> checkPassword(const QString &password)
{
    if (password.size() < shortestEntry)
        return failure("Password too short.");
    return {};
}

// False for an unknown name and for a user without the right, so such users never count as the
// last one.
bool isLastAdministrator(const UserData &data, const QString &name)
{
    const UserRecord *user = data.find(name);
    return user && user->isAdministrator() && data.administratorCount() < 2;
}

QString suggestedPassword()
{
    // An ini file that cannot be loaded counts as an empty one, and the constant stands in for a
    // missing entry.
    return loadSystemIni()
        .value_or(platform::IniFile())
        .readString(u"Passwords", u"SuggestedFirstAdmin", shippedSuggestion);
}

// Moves each run of digits and copies the text between them: "1-4,7" by 8 gives "9-12,15", and
// "all" stays "all". No number falls below 0, since the minus of a negative one would read as the
// sign of a range.
QString withNumbersMoved(const QString &range, qint64 by)
{
    static const QRegularExpression digits("[0-9]+");
    QString moved;
    qsizetype end = 0;
    for (const QRegularExpressionMatch &number : digits.globalMatch(range)) {
        moved += range.mid(end, number.capturedStart() - end)
                 + QString::number(std::max<qint64>(number.captured().toLongLong() + by, 0));
        end = number.capturedEnd();
    }
    // What follows the last number, or the whole text when it has none.
    return moved + range.mid(end);
}

} // namespace

QString shownChannels(const QString &stored)
{
    return withNumbersMoved(stored, settings().ChannelNumberOffset);
}

QString storedChannels(const QString &shown)
{
    // Widened before the sign changes, so the negation is done in 64 bits.
    return withNumbersMoved(shown, -qint64(settings().ChannelNumberOffset));
}

// Works on the numbers as shown, before they are converted. One channel that exists is enough: if
// a tester shows 1 to 8, "5-20" passes and "9-20" is refused.
Result<void> checkTypedChannels(const QString &shown)
{
    return formats::checkTypedList(shown).and_then([&]() -> Result<void> {
        for (int channel = 0; channel < channelCount(); ++channel) {
            if (formats::rangeHolds(platform::toAnsi(shown), shownNumber(channel)))
                return {};
        }
        return failure(QString("\"%1\" names no channel of this tester.").arg(shown));
    });
}

Result<UserData> withUserAdded(UserData data, const Login &login)
{
    // Trimmed before the checks, so that blanks at the ends do not count towards the length.
    const QString name = platform::trim(login.name), password = platform::trim(login.password);
    if (const Result<void> checked = checkName(name).and_then([&] { return checkPassword(password); });
        !checked)
        return failure(checked.error());
    if (data.find(name))
        return failure("User already exists.");
    // The rest comes from the defaults of UserRecord: all channels, but no rights until somebody
    // saves them.
    data.Users.push_back({name, passwords::hash(password)});
    return data;
}

Result<UserData> withUserRemoved(UserData data, const QString &name)
{
    if (isLastAdministrator(data, name))
        return failure(lastAdministrator);
    // The distance of the found user from the start of the array is its index. An unknown name
    // leaves the list as it is and is no error.
    if (const UserRecord *user = data.find(name))
        data.Users.erase(data.Users.begin() + (user - data.Users.data()));
    return data;
}

Result<UserData> withUserSaved(UserData data, const UserRecord &edited)
{
    // Refused only if the edit takes the right away; the last administrator's other rights,
    // channels and password can change.
    if (isLastAdministrator(data, edited.UserName) && !edited.isAdministrator())
        return failure(lastAdministrator);
    if (UserRecord *user = data.find(edited.UserName)) {
        user->Channels = edited.Channels;
        user->Rights = edited.Rights;
        if (!edited.Password.isEmpty())
            user->Password = passwords::hash(edited.Password);
    }
    return data;
}

bool setUpFirstAdmin()
{
    // The list is empty after a fault as well, but StoreUserData() would refuse, so no questions
    // are asked in vain.
    if (usersFileFault()) {
        alert(*usersFileFault());
        return false;
    }
    alert(
        "No users have been set up yet. There must be at least one user with user administration permission. "
        "Please enter a user administrator in the following dialogs.");
    const auto name = platform::askText("User name", "Enter user name: ", "admin");
    // A cancelled question leaves an empty optional, which is passed on without asking the next
    // one. The test of `repeated` thus covers all three.
    const auto password =
        name ? platform::askSecret("Password", "Enter password: ", suggestedPassword()) : name;
    const auto repeated = password ? platform::askSecret("Password", "Enter password again: ") : password;
    if (!repeated)
        return false;

    const Login login{platform::trim(*name), platform::trim(*password)};
    // The first failure skips the rest, so there is one message at most, and AddFirstAdmin() sees
    // only answers that passed.
    const Result<void> added = checkName(login.name)
                                   .and_then([&]() -> Result<void> {
                                       if (login.password != platform::trim(*repeated))
                                           return failure("Passwords are not identical.");
                                       return checkPassword(login.password);
                                   })
                                   .and_then([&] { return AddFirstAdmin(login.name, login.password); });
    if (!added)
        alert(added.error());
    return added.has_value();
}

} // namespace frontend
