/*
 * Wraps POSIX calls on descriptors, folders and paths, so that callers needn't deal with partial
 * writes, missing parent folders or bare error numbers.
 */
#include "platform/posix.h"

#include "platform/files/paths.h"
#include "platform/time/clock.h"

#include <dirent.h>
#include <poll.h>
#include <sys/stat.h>
#include <unistd.h>

#include <system_error>

namespace platform::posix {

Descriptor::~Descriptor()
{
    if (m_descriptor < 0)
        return;
    // close may change errno, which the code that is leaving the scope may not have read yet.
    const int error = errno;
    ::close(m_descriptor);
    errno = error;
}

QString reason(int error)
{
    return QString::fromStdString(std::generic_category().message(error));
}

tl::unexpected<QString> cannot(const char *action, const QString &subject, int error)
{
    return failure(QString("Cannot %1 \"%2\": %3.").arg(QLatin1String(action), subject, reason(error)));
}

QByteArray encodedPath(const QString &path)
{
    return nativePath(path).toUtf8();
}

// Tries the folder itself and goes up to the parent only on ENOENT. For /a/b/c where only /a
// exists, c fails, b is made, and then c succeeds.
bool makeFolders(const QByteArray &folder)
{
    const auto make = [&] { return ::mkdir(folder.constData(), folderMode) == 0 || errno == EEXIST; };
    if (!make()
        && !(errno == ENOENT && folder.lastIndexOf('/') > 0 && makeFolders(parentOf(folder)) && make()))
        return false;
    struct stat status;
    // EEXIST comes for a plain file too. With the slash at the end, stat succeeds only on a
    // folder.
    return ::stat((folder + '/').constData(), &status) == 0;
}

bool writeAll(int descriptor, QByteArrayView bytes)
{
    while (!bytes.isEmpty()) {
        const auto written = retry([&] { return ::write(descriptor, bytes.data(), size_t(bytes.size())); });
        // Some of the bytes may have been written by then.
        if (written < 0)
            return false;
        bytes = bytes.sliced(written);
    }
    return true;
}

void forEachEntry(const QByteArray &folder, const std::function<void(const char *name)> &visit)
{
    DIR *entries = ::opendir(folder.constData());
    // A folder that can't be opened looks to the caller like an empty one.
    if (!entries)
        return;
    // The name is only valid until the next entry is read, so `visit` has to copy what it keeps.
    while (const dirent *entry = ::readdir(entries)) {
        if (qstrcmp(entry->d_name, ".") != 0 && qstrcmp(entry->d_name, "..") != 0)
            visit(entry->d_name);
    }
    ::closedir(entries);
}

QByteArray meetingPlace(const char *kind, const QString &name)
{
    // Slashes are encoded, and dots too, so a name can't lead to another folder: "../A" becomes
    // "%2E%2E%2Fa".
    return homeFolder().toUtf8() + "/run/" + kind + '/' + name.toLower().toUtf8().toPercentEncoding({}, ".");
}

QByteArray parentOf(const QByteArray &path)
{
    const qsizetype separator = path.lastIndexOf('/');
    // "a" gives ".", "/a" gives "/" and "/a/b" gives "/a".
    return separator < 0 ? QByteArray(".") : path.left(std::max<qsizetype>(separator, 1));
}

QByteArray uniqueName()
{
    // The thread number keeps two threads apart that read the same counter value.
    return QByteArray::number(::gettid()) + '-' + QByteArray::number(counter());
}

// False when the time is up and on failure alike.
bool waitFor(int descriptor, short events, std::chrono::microseconds wait)
{
    constexpr qint64 usPerSecond = 1'000'000;
    const qint64 start = counterUs();
    pollfd request{descriptor, events, 0};
    return retry([&] {
               // Worked out inside the lambda, so that a repeated call waits only for the rest of
               // the time.
               const qint64 left = std::max<qint64>(wait.count() - (counterUs() - start), 0);
               // 1500000 us become 1 s and 500000000 ns.
               const timespec limit{left / usPerSecond, left % usPerSecond * 1000};
               return ::ppoll(&request, 1, &limit, nullptr);
           })
           > 0;
}

} // namespace platform::posix
