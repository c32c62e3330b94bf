/*
 * Turns passwords into salted PBKDF2 hashes and checks typed ones against them. Both directions go
 * through deriveKey(), which works on a second thread while the caller's event loop runs.
 * matchesSetting() adds the storage in the ini file: it takes the stored text or the shipped
 * default, writes a hash in place of a plain one, and then compares.
 */
#include "passwords/passwords.h"

#include "platform/files/inifile.h"
#include "platform/messages.h"

#include <QEventLoop>
#include <QPasswordDigestor>
#include <QRandomGenerator>

namespace passwords {
namespace {

// The stored form is MARKER ITERATIONS $ SALT $ KEY, the last two in Base64.
constexpr QStringView marker = u"$pbkdf2-sha256$";
constexpr int iterations = 100'000;
constexpr int mostIterations = 2'000'000; // a damaged count must not take hours
constexpr int keySize = 32;

constexpr QStringView section = u"Passwords";

QByteArray deriveKey(const QString &password, const QByteArray &salt, int rounds)
{
    QByteArray key;
    // Declared outside the inner block, as `key` is, so that both outlive the worker. The end of
    // that block joins the thread, and only then is `key` read.
    QEventLoop loop;
    {
        const std::jthread worker([&] {
            key = QPasswordDigestor::deriveKeyPbkdf2(QCryptographicHash::Sha256, password.toUtf8(), salt,
                                                     rounds, keySize);
            // Queued, so that the quit waits as an event if the key is ready before the loop runs;
            // a direct call at that moment would have no effect.
            QMetaObject::invokeMethod(&loop, &QEventLoop::quit, Qt::QueuedConnection);
        });
        platform::waitForWork(loop);
    }
    return key;
}

QByteArray randomSalt()
{
    // Four words of 32 bits make a salt of 16 bytes.
    std::array<quint32, 4> words{};
    QRandomGenerator::system()->fillRange(words.data(), qsizetype(words.size()));
    return {reinterpret_cast<const char *>(words.data()), sizeof words};
}

} // namespace

QString hash(const QString &password)
{
    const QByteArray salt = randomSalt();
    const QByteArray key = deriveKey(password, salt, iterations);
    return marker.toString() + QString::number(iterations) + '$' + salt.toBase64() + '$' + key.toBase64();
}

bool isHashed(const QString &stored)
{
    return stored.startsWith(marker);
}

bool verify(const QString &stored, const QString &typed)
{
    if (!isHashed(stored))
        return stored == typed;
    const QByteArrayList fields = stored.sliced(marker.size()).toLatin1().split('$');
    const int rounds = fields.front().toInt();
    // A count that is no number reads as 0 and is refused here, before any key is derived. The
    // stored count is used, not `iterations`, so hashes made with another count still match.
    if (fields.size() != 3 || rounds < 1 || rounds > mostIterations)
        return false;
    return deriveKey(typed, QByteArray::fromBase64(fields[1]), rounds) == QByteArray::fromBase64(fields[2]);
}

Result<bool> matchesSetting(const QString &systemIni, const Setting &setting, const QString &typed)
{
    const Result<platform::IniFile> ini = platform::IniFile::load(systemIni);
    if (!ini)
        return failure(ini.error());
    QString stored = ini->readString(section, setting.key);
    if (stored.isEmpty())
        stored = setting.shipped;
    // Without this, an empty entry would equal an empty stored text in verify().
    if (stored.isEmpty())
        return false;
    if (!isHashed(stored)) {
        // Loaded anew: others may have written while the hash was made. If it can't be saved, the next use
        // tries again.
        const QString hashed = hash(stored);
        (void)platform::IniFile::load(systemIni).and_then([&](platform::IniFile current) {
            current.writeString(section, setting.key, hashed);
            return current.save(systemIni);
        });
    }
    // `stored` is still the plain text if it was so above, so the answer doesn't depend on whether
    // the hash could be saved.
    return verify(stored, typed);
}

} // namespace passwords
