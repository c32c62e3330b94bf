/*
 * Keeps the users in memory and in Perm.dat. Loading unscrambles and decodes the file into the one
 * static Loaded; storing encodes and scrambles a new list, replaces the file, and only then the
 * list in memory. A file that could not be read leaves a fault in the same place, which blocks
 * storing until a later load succeeds. encode() and decode() must agree byte for byte: a head,
 * then for each user three texts, the rights and an end mark.
 */
#include "frontend/maintenance/users/usersfile.h"

#include "frontend/maintenance/users/rights.h"
#include "frontend/maintenance/users/session.h"
#include "frontend/startup/operator/alerts.h"
#include "frontend/startup/state/state.h"
#include "passwords/passwords.h"
#include "platform/bytes.h"
#include "platform/files/files.h"
#include "platform/messages.h"
#include "platform/texts/text.h"

namespace frontend {
namespace {

constexpr char ourConstant = 0x5A;
// One byte for the protection and two for the seconds, a qint16.
constexpr int headSize = 3;
constexpr int storedRights = 64;
// unscrambled() and decode() both rely on its last letter being the only 'T'.
constexpr char endMark[] = "NEXT";

struct Loaded {
    UserData data;
    std::optional<QString> fault;
};

Loaded &loaded()
{
    static Loaded theUsers;
    return theUsers;
}

QString usersFile()
{
    return systemFile(u"Perm.dat");
}

// Also the way back.
QByteArray scrambled(QByteArray bytes, char constant = ourConstant)
{
    // The same XOR twice gives the byte back.
    for (char &byte : bytes)
        byte ^= constant;
    return bytes;
}

// Another program's file has another constant. Its last end mark tells which.
QByteArray unscrambled(const QByteArray &content)
{
    // The last plain byte is 'T', 0x54, so a file that ends in 0x0E gives 0x0E ^ 0x54 = 0x5A. A
    // file without users has no end mark; the test below then falls back to our own constant.
    const char constant = content.isEmpty() ? ourConstant : char(content.back() ^ 'T');
    const QByteArray plain = scrambled(content, constant);
    return plain.endsWith(endMark) ? plain : scrambled(content);
}

// Up to the next `end`, which is skipped, or all that is left.
QString takeUntil(char end, QByteArrayView &rest)
{
    const qsizetype length = std::ranges::find(rest, end) - rest.begin();
    const QString text = platform::fromAnsi(rest.first(length));
    // Without `end` the length is all of the rest, and one more would go past it; min() then
    // leaves an empty view.
    rest = rest.sliced(std::min(length + 1, rest.size()));
    return text;
}

records::RightFlags takeRights(QByteArrayView &rest)
{
    records::RightFlags flags = 0;
    // One byte for each flag, lowest first: 0, 1, 1 gives 2 + 4 = 6. The first letter of the end
    // mark stops the loop. Bytes beyond the 64th are skipped without a shift, which would be
    // undefined.
    for (int index = 0; rest.startsWith('\0') || rest.startsWith('\1'); ++index, rest = rest.sliced(1)) {
        if (index < storedRights)
            flags |= records::RightFlags(rest.front()) << index;
    }
    return flags;
}

UserData decode(const QByteArray &plain)
{
    UserData data{.PasswordProtection = plain.startsWith('\1'),
                  .AutoLogoffSeconds = platform::valueAt<qint16>(plain, 1)};
    // A file shorter than its head leaves nothing to read, and so no users.
    QByteArrayView rest = QByteArrayView(plain).sliced(std::min<qsizetype>(headSize, plain.size()));
    while (rest.contains('\0')) {
        // Braces evaluate from left to right, so the fields are taken in the order of the file.
        const UserRecord user{takeUntil('\0', rest), takeUntil('\0', rest), takeUntil('\0', rest),
                              takeRights(rest)};
        // Skips the end mark. If it is missing, this uses up the rest and the loop ends.
        takeUntil('T', rest);
        if (!user.UserName.isEmpty())
            data.Users.push_back(user);
    }
    return data;
}

QByteArray encode(const UserData &data)
{
    QByteArray plain(1, char(data.PasswordProtection));
    plain.append(platform::bytesOf(data.AutoLogoffSeconds));
    for (const UserRecord &user : data.Users) {
        // A zero byte ends a text in the file, so one inside a text is dropped; it would shift all
        // the fields after it.
        for (const QString &text : {user.UserName, user.Password, user.Channels})
            plain.append(platform::toAnsi(text).replace('\0', "")).append('\0');
        for (int index = 0; index < storedRights; ++index)
            plain.append(char(user.Rights >> index & 1));
        plain.append(endMark);
    }
    return plain;
}

} // namespace

const UserRecord *UserData::find(const QString &name) const
{
    const auto found = std::ranges::find(Users, name, &UserRecord::UserName);
    return found == Users.end() ? nullptr : &*found;
}

UserRecord *UserData::find(const QString &name)
{
    // as_const picks the other overload; without it this would call itself for ever. The cast is
    // allowed because this object is not const.
    return const_cast<UserRecord *>(std::as_const(*this).find(name));
}

int UserData::administratorCount() const
{
    return int(std::ranges::count_if(Users, &UserRecord::isAdministrator));
}

const UserData &userData()
{
    return loaded().data;
}

const std::optional<QString> &usersFileFault()
{
    return loaded().fault;
}

void LoadUserData()
{
    // Before every return, so that a missing file means no users, no protection and no fault, and
    // nobody stays logged in from an earlier list.
    loaded() = {};
    session() = {};
    (void)platform::removeFile(systemFile(u"Perm.tmp")); // the plain copy that an older version may have left
    if (platform::isMissing(usersFile()))
        return;
    if (const Result<QByteArray> content = platform::readFile(usersFile())) {
        loaded().data = decode(unscrambled(*content));
    } else {
        loaded().fault = content.error()
                         + " Nobody can log in until the users file can be read and the program "
                           "is started again.";
        platform::notify({*loaded().fault, "Operator Alert", platform::Severity::Error});
    }
}

Result<void> StoreUserData(UserData data)
{
    if (usersFileFault())
        return failure(*usersFileFault());
    if (data.administratorCount() == 0) {
        alert("There are no users with adminstrator right. Password protection has been disabled.");
        data.PasswordProtection = false;
    }
    // Passwords from an older file are hashed at the first store; those that already are stay as
    // they are.
    for (UserRecord &user : data.Users) {
        if (!passwords::isHashed(user.Password))
            user.Password = passwords::hash(user.Password);
    }
    // map() runs only after the file has been replaced, so a failed write leaves memory and file
    // as they were.
    return platform::replaceFile(usersFile(), scrambled(encode(data))).map([&] { loaded().data = data; });
}

Result<void> AddFirstAdmin(const QString &name, const QString &password)
{
    if (!userData().Users.empty())
        return {};
    // The seconds keep their default of 0, which the administrator's window shows as
    // "Immediately".
    return StoreUserData({.PasswordProtection = true,
                          .Users = {{name, passwords::hash(password), "all", records::allRights}}});
}

} // namespace frontend
