/*
 * Encrypts passwords for storage and decrypts them again, with a random key kept in the user's own
 * store. A stored text consists of a mark and the Base64 of nonce and ciphertext; the mark tells
 * it from a plain password, which is read back unchanged. Both directions first start the crypto
 * library and then fetch the same key.
 */
#include "utilities/notify/core/secrets.h"

#include "platform/files/files.h"
#include "platform/files/inichange.h"
#include "platform/files/paths.h"

#include <QFile>

#include <sodium.h>

namespace notify {
namespace {

constexpr QStringView mark = u"secretbox:";

// Made on first use.
Result<QByteArray> ownKey()
{
    const QString path = platform::userStorePath("TvkNotify");
    if (const auto made = platform::makeFolders(platform::folderOf(path)); !made)
        return failure(made.error());
    // Made before the key is written, so that the key never lies in a file with wider rights.
    // NewOnly leaves a file alone that has appeared in the meantime.
    if (QFile file(platform::nativePath(path)); !file.exists()) // later writes keep these rights
        file.open(QFile::WriteOnly | QFile::NewOnly, QFile::ReadOwner | QFile::WriteOwner);
    QByteArray key;
    const auto stored = platform::changeIni(path, [&](platform::IniFile &ini) {
        key = QByteArray::fromBase64(ini.readString(u"Secrets", u"Key").toLatin1());
        // A missing key decodes to nothing and fails this test, as does one of the wrong length;
        // either is replaced by a new one.
        if (key.size() == crypto_secretbox_KEYBYTES)
            return;
        key.resize(crypto_secretbox_KEYBYTES);
        randombytes_buf(key.data(), key.size());
        ini.writeString(u"Secrets", u"Key", QString::fromLatin1(key.toBase64()));
    });
    // The key is handed out only once the file is stored. Otherwise a password could be encrypted
    // with a key that is lost afterwards.
    return stored.map([&] { return key; });
}

const unsigned char *bytes(const QByteArray &data)
{
    return reinterpret_cast<const unsigned char *>(data.constData());
}

// Chosen for arrays that aren't const; `data()` detaches from shared copies before anything is
// written.
unsigned char *bytes(QByteArray &data)
{
    return reinterpret_cast<unsigned char *>(data.data());
}

} // namespace

Result<QString> protectSecret(const QString &secret)
{
    if (secret.isEmpty())
        return QString();
    if (sodium_init() < 0)
        return failure("The passwords can't be stored: there are no random numbers.");
    return ownKey().map([&](const QByteArray &key) {
        const QByteArray plain = secret.toUtf8();
        // The box is longer than the text by the authentication code: 8 bytes of password give 24,
        // and with the nonce of 24 that makes 48 bytes or 64 Base64 characters.
        QByteArray nonce(crypto_secretbox_NONCEBYTES, '\0'),
            box(plain.size() + crypto_secretbox_MACBYTES, '\0');
        // A nonce must not be used twice with one key. It is no secret and is stored in front of
        // the box.
        randombytes_buf(nonce.data(), nonce.size());
        crypto_secretbox_easy(bytes(box), bytes(plain), plain.size(), bytes(nonce), bytes(key));
        return mark.toString() + QString::fromLatin1((nonce + box).toBase64());
    });
}

bool isProtected(const QString &stored)
{
    return stored.startsWith(mark);
}

Result<QString> revealSecret(const QString &stored)
{
    if (!isProtected(stored))
        return stored;
    if (sodium_init() < 0)
        return failure("The passwords can't be read: there are no random numbers.");
    return ownKey().and_then([&](const QByteArray &key) -> Result<QString> {
        const QByteArray content = QByteArray::fromBase64(stored.sliced(mark.size()).toLatin1());
        const QByteArray nonce = content.left(crypto_secretbox_NONCEBYTES), box = content.mid(nonce.size());
        QByteArray plain(std::max<qsizetype>(box.size() - crypto_secretbox_MACBYTES, 0), '\0');
        // This covers the nonce too: of 20 bytes all go to the nonce and the box is empty, so a
        // short nonce is never read. A wrong key and altered data both fail in the opening.
        if (box.size() < qsizetype(crypto_secretbox_MACBYTES)
            || crypto_secretbox_open_easy(bytes(plain), bytes(box), box.size(), bytes(nonce), bytes(key))
                   != 0)
            return failure("it was stored by another user or on another computer");
        return QString::fromUtf8(plain);
    });
}

} // namespace notify
