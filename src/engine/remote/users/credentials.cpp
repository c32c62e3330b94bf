/*
 * Derives the key stored for a password, and accepts as ID or password only printable ASCII of
 * four characters or more.
 */
#include "engine/remote/users/credentials.h"

#include "platform/texts/text.h"

#include <QCryptographicHash>

namespace engine::remote {

QString MakePasswordKey(const QString &user, const QString &password)
{
    // Only the ID is lowered, so its case leaves the key alone and the password's case doesn't.
    return QCryptographicHash::hash(platform::toAnsi(user.toLower() + password), QCryptographicHash::Md5)
        .toHex();
}

bool IsValidCredential(const QString &text)
{
    constexpr int shortest = 4;
    return text.size() >= shortest
           && std::ranges::all_of(text, [](QChar c) { return c >= u' ' && c <= u'~'; });
}

} // namespace engine::remote
