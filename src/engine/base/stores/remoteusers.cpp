/*
 * Loads the users of the remote-control server into one shared state and writes them back. They
 * sit in sections User1, User2 and so on, and loading ends at the first number without a UserID,
 * so StoreRemoteUsers numbers them without gaps and removes the sections left behind them. Channel
 * rights exist twice, as the text of the file and as one access value a channel; LockChannelByUser
 * decides which of them is stored. A failed load marks the state unreadable, and stores are then
 * refused until a load works.
 */
#include "engine/base/stores/remoteusers.h"

#include "engine/base/state/shared.h"
#include "platform/files/files.h"
#include "platform/files/inifile.h"
#include "platform/texts/numbers.h"

namespace engine::base {
namespace {

using platform::IniFile;

constexpr QStringView settingsFile = u"TvkNetSettings.ini";
constexpr QStringView general = u"General";
constexpr QStringView authenticationKey = u"UseAuthentication";
constexpr QStringView timeOutKey = u"TvkNetAuthenticationTimeOut";
constexpr QStringView lockKey = u"LockChannelByUser";
constexpr QStringView idKey = u"UserID";
constexpr QStringView passwordKey = u"PasswordKey";
constexpr QStringView fullAccessKey = u"0-based_Full_Access_Chans";
constexpr QStringView readOnlyKey = u"0-based_Read_Only_Chans";

constexpr int defaultTimeOutMinutes = 5;
// The file has minutes, memory has days: 5 minutes become 5 / 1440, about 0.00347.
constexpr double minutesPerDay = 24 * 60;

constinit UnitOf<RemoteUsers> state;

QString sectionOf(int userNumber)
{
    return QString("User%1").arg(userNumber);
}

void grant(RemoteUser &user, const QString &channels, ChannelAccess access)
{
    for (const QString &entry : channels.split(u',')) {
        // Entries that do not parse or name no channel are skipped: with 8 channels, "2,9" grants
        // channel 2 alone.
        if (const auto channel = platform::parseInt(entry); channel && user.access.has(*channel))
            user.access[*channel] = access;
    }
}

// The reverse of grant: full access to channels 0 and 2 gives "0, 2", and no match gives an empty
// text.
QString channelsWith(const RemoteUser &user, ChannelAccess access)
{
    QStringList channels;
    for (int channel = 0; channel < user.access.count(); ++channel) {
        if (user.access[channel] == access)
            channels << QString::number(channel);
    }
    return channels.join(", ");
}

RemoteUser readUser(const IniFile &ini, const QString &section)
{
    RemoteUser user{.UserID = ini.readString(section, idKey),
                    .PasswordKey = ini.readString(section, passwordKey),
                    .fullAccessText = ini.readString(section, fullAccessKey),
                    .readOnlyText = ini.readString(section, readOnlyKey)};
    // The list must have its size before the grants, which ignore channels outside it. New entries
    // are None, so a channel in neither list has no access.
    user.access.resize(std::size_t(channelCount()));
    grant(user, user.fullAccessText, ChannelAccess::Full);
    // Comes second, so a channel named in both lists ends up as read-only.
    grant(user, user.readOnlyText, ChannelAccess::ReadOnly);
    return user;
}

void writeUser(IniFile &ini, const QString &section, RemoteUser &user)
{
    const auto writeList = [&](QStringView key, QString &text, ChannelAccess access) {
        // With the lock on, the access values are what counts, and the text in memory is renewed
        // along with the file.
        if (state->LockChannelByUser)
            text = channelsWith(user, access);
        // With the lock on, even an empty list is written, so the key then exists for every stored
        // user.
        if (state->LockChannelByUser || !text.isEmpty())
            ini.writeString(section, key, text);
        else
            ini.removeKey(section, key); // it was the list of whoever had this number before
    };
    ini.writeString(section, idKey, user.UserID);
    ini.writeString(section, passwordKey, user.PasswordKey);
    writeList(fullAccessKey, user.fullAccessText, ChannelAccess::Full);
    writeList(readOnlyKey, user.readOnlyText, ChannelAccess::ReadOnly);
}

} // namespace

Unit &remoteUsersUnit()
{
    return state;
}

RemoteUsers &remoteUsers()
{
    return *state;
}

Result<void> LoadRemoteUsers()
{
    *state = {.UseAuthentication = true, .unreadable = true}; // until the file says otherwise
    // Success replaces the whole state, which also resets unreadable and ends the sessions it
    // held. On failure the lambda does not run, and the state set above remains: authentication
    // required and no users.
    return IniFile::load(systemFile(settingsFile)).map([](const IniFile &ini) {
        *state = {.UseAuthentication = ini.readBool(general, authenticationKey, false),
                  .TvkNetAuthenticationTimeOut =
                      ini.readInt(general, timeOutKey, defaultTimeOutMinutes) / minutesPerDay,
                  .LockChannelByUser = ini.readBool(general, lockKey, false)};
        // With User1, User2 and User4 in the file, the loop stops at 3 and User4 is not loaded.
        for (int number = 1; !ini.readString(sectionOf(number), idKey).isEmpty(); ++number)
            state->users.push_back(readUser(ini, sectionOf(number)));
    });
}

Result<void> StoreRemoteUsers()
{
    const QString path = systemFile(settingsFile);
    // After a failed load the user list is empty, so going on could remove the file and everybody
    // in it.
    if (state->unreadable)
        return failure(
            QString("The remote users were not saved, because \"%1\" could not be read at the start. "
                    "Repair the file and start the program again.")
                .arg(path));
    // With nobody left who could log in, both switches go off in memory too, in step with the
    // removed file.
    if (state->users.empty()) {
        state->UseAuthentication = state->LockChannelByUser = false;
        return platform::removeFile(path);
    }
    // The file is read again and changed in place, so keys that are not written here stay in it.
    return IniFile::load(path).and_then([&](IniFile ini) {
        ini.writeBool(general, authenticationKey, state->UseAuthentication);
        ini.writeBool(general, lockKey, state->LockChannelByUser);
        // Rounded, because dividing by 1440 and multiplying again may give slightly less than the
        // whole minute.
        ini.writeInt(general, timeOutKey, qRound64(state->TvkNetAuthenticationTimeOut * minutesPerDay));
        int number = 1;
        for (RemoteUser &user : state->users) {
            // A user without an ID takes no number, since an empty UserID would end the next load
            // early. The IDs "a", "" and "b" become User1 and User2, and the removal below starts
            // at User3.
            if (!user.UserID.isEmpty())
                writeUser(ini, sectionOf(number++), user);
        }
        // A removed user must not come back with the next start.
        for (; ini.hasSection(sectionOf(number)); ++number)
            ini.removeSection(sectionOf(number));
        return ini.save(path);
    });
}

} // namespace engine::base
