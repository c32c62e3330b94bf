/*
 * Finds, reads, replaces, copies and moves whole files by path. Replacing goes through one route:
 * the new content fills a temporary file beside the target, which then takes the target's name, so
 * that readers see the old content or the new but no mixture. The helpers leave the reason of a
 * failure in errno, and the public functions turn it into a message, so nothing that changes errno
 * may come between. Appending and linking have routes of their own, and listings leave the
 * temporary files out.
 */
#include "platform/files/files.h"

#include "platform/files/longfile.h"
#include "platform/files/paths.h"
#include "platform/posix.h"
#include "platform/texts/text.h"
#include "platform/time/datetime.h"

#include <QDateTime>
#include <QDir>
#include <QStandardPaths>

#include <fcntl.h>
#include <sys/stat.h>
#include <sys/statvfs.h>
#include <unistd.h>

#include <cstdio>

namespace platform {

using posix::cannot;
using posix::Descriptor;
using posix::encodedPath;
using posix::retry;
using posix::temporaryPrefix;

namespace {

using Status = struct stat;

constexpr qsizetype chunkSize = 64 * 1024;

std::optional<Status> statusOf(const QByteArray &native)
{
    Status status;
    return ::stat(native.constData(), &status) == 0 ? std::optional(status) : std::nullopt;
}

Descriptor openNative(const QByteArray &native, int flags)
{
    return Descriptor(retry([&] { return ::open(native.constData(), flags | O_CLOEXEC, posix::fileMode); }));
}

// True only when the end was reached. A read error and a refusal by the consumer both give false.
// The buffer is used again for each chunk, so the view is valid only during the call.
template<typename Consumer>
bool readChunks(int descriptor, Consumer consume)
{
    QByteArray chunk(chunkSize, Qt::Uninitialized);
    for (;;) {
        const auto count = retry([&] { return ::read(descriptor, chunk.data(), chunkSize); });
        if (count <= 0)
            return count == 0;
        if (!consume(QByteArrayView(chunk).first(count)))
            return false;
    }
}

bool matches(QStringView name, QStringView mask)
{
    // Each star first takes nothing; at a mismatch the latest star takes one more character and
    // the comparison resumes behind it. With mask "a*c" and name "abac", the star grows to "ba"
    // before the "c" fits.
    qsizetype inName = 0, inMask = 0, afterStar = -1, takenByStar = 0;
    while (inName < name.size()) {
        // Behind the end of the mask a null character stands in, so a name that is longer falls
        // back to the latest star or fails.
        const QChar wanted = inMask < mask.size() ? mask[inMask] : QChar();
        if (wanted == u'*') {
            afterStar = ++inMask;
            takenByStar = inName;
        } else if (wanted == u'?' || wanted.toCaseFolded() == name[inName].toCaseFolded()) {
            ++inMask;
            ++inName;
        } else if (afterStar >= 0) {
            inMask = afterStar;
            inName = ++takenByStar;
        } else {
            return false;
        }
    }
    // What is left of the mask may only be stars: "ab" fits "ab**" but not "ab?".
    const QStringView rest = mask.sliced(inMask);
    return rest.count(u'*') == rest.size();
}

// "*.008" gives "008", and "*.*" gives nothing, which lets every name pass. ASCII digits are
// single bytes in UTF-8 and have no letter case, so they can be compared before decoding.
QByteArray digitsAtEndOf(const QString &mask)
{
    qsizetype start = mask.size();
    while (start > 0 && mask[start - 1] >= u'0' && mask[start - 1] <= u'9')
        --start;
    return mask.sliced(start).toLatin1();
}

QStringList findEntries(const QString &folder, const QString &mask, bool folders)
{
    const QByteArray native = encodedPath(folder), digits = digitsAtEndOf(mask);
    QStringList names;
    posix::forEachEntry(native, [&](const char *entry) {
        if (!QByteArrayView(entry).endsWith(digits)) // saves most names of a large folder the way to a text
            return;
        const QString name = QString::fromUtf8(entry);
        // A mask ending in ".*" also accepts names without an extension: "*.*" finds "README"
        // because "*" does.
        const bool wanted = matches(name, mask) || (mask.endsWith(u".*") && matches(name, mask.chopped(2)));
        if (!wanted || name.startsWith(QLatin1String(temporaryPrefix)))
            return;
        // Left to the end because it costs a system call for each name. An entry that vanished in
        // the meantime has no status and is dropped.
        if (const auto status = statusOf(native + '/' + entry); status && S_ISDIR(status->st_mode) == folders)
            names << name;
    });
    // The second comparison settles names that differ only in letter case, so the order doesn't
    // depend on how the folder lists them.
    std::ranges::sort(names, [](const QString &a, const QString &b) {
        const int order = a.compare(b, Qt::CaseInsensitive);
        return order != 0 ? order < 0 : a < b;
    });
    return names;
}

// Makes a new name in the folder outlast a power cut, where the file system can.
void syncFolderOf(const QByteArray &native)
{
    if (const Descriptor folder = openNative(posix::parentOf(native), O_RDONLY | O_DIRECTORY))
        ::fsync(folder.get());
}

int renameToFreeName(const char *from, const char *to)
{
    const int result = ::renameat2(AT_FDCWD, from, AT_FDCWD, to, RENAME_NOREPLACE);
    // Success and real failures, such as a name already taken, go straight back; only a missing
    // feature leads on to the substitute below.
    if (result == 0 || (errno != EINVAL && errno != ENOSYS))
        return result;
    // Some network file systems don't know the flag.
    if (::access(to, F_OK) != 0)
        return ::rename(from, to);
    // access() succeeded and left no error, so the reason has to be set for the caller.
    errno = EEXIST;
    return -1;
}

// Fills a temporary file beside the target and then gives it the target's name. Leaves the reason in errno.
bool writeWhole(const QByteArray &target, const std::function<bool(int descriptor)> &fill,
                const std::function<int(const char *, const char *)> &giveName, bool synced = true)
{
    // In the target's own folder, because a rename works only within one file system.
    const QByteArray temporary = posix::parentOf(target) + '/' + temporaryPrefix + posix::uniqueName();
    const Descriptor file = openNative(temporary, O_WRONLY | O_CREAT | O_EXCL);
    if (!file)
        return false;
    // The order matters: the content is on the disk before the name points to it. Otherwise a
    // power cut could leave the target's name on an incomplete file.
    if (fill(file.get()) && (!synced || ::fsync(file.get()) == 0)
        && giveName(temporary.constData(), target.constData()) == 0) {
        if (synced)
            syncFolderOf(target);
        return true;
    }
    // unlink() may overwrite errno, so the reason is kept across it.
    const int error = errno;
    ::unlink(temporary.constData());
    errno = error;
    return false;
}

Result<void> replaceWith(const QString &path, const std::function<bool(int descriptor)> &fill,
                         bool synced = true,
                         const std::function<int(const char *, const char *)> &giveName = ::rename)
{
    QByteArray target = encodedPath(path);
    // Resolves symbolic links, so that the file behind a link is replaced and the link stays. For
    // a file that doesn't exist yet this fails, and the path is used as it is.
    if (char behindLinks[PATH_MAX]; ::realpath(target.constData(), behindLinks))
        target = behindLinks;
    const auto old = statusOf(target);
    // A rename needs rights on the folder only, so it would replace a read-only file without
    // complaint. The mode bits are looked at as well because access() grants root nearly
    // everything.
    if (old && (!(old->st_mode & (S_IWUSR | S_IWGRP | S_IWOTH)) || ::access(target.constData(), W_OK) != 0))
        return failure(QString("Cannot write \"%1\": the file is read-only.").arg(path));
    const auto fillLikeOld = [&](int descriptor) {
        // Set before the content is written, so the new file has the permissions of the old one
        // from its first byte.
        if (old)
            ::fchmod(descriptor, old->st_mode & ACCESSPERMS);
        return fill(descriptor);
    };
    if (!writeWhole(target, fillLikeOld, giveName, synced))
        return cannot("write", path);
    return {};
}

bool copyContent(int from, int to)
{
    Status status;
    if (::fstat(from, &status) != 0
        || !readChunks(from, [&](QByteArrayView chunk) { return posix::writeAll(to, chunk); }))
        return false;
    // Copied last, because every write sets a new modification time. They were read before the
    // content was, so the access time is the earlier one. A failure here doesn't fail the copy.
    const timespec times[] = {status.st_atim, status.st_mtim};
    ::futimens(to, times);
    return true;
}

bool moveAcrossFileSystems(const QByteArray &from, const QByteArray &to)
{
    const Descriptor source = openNative(from, O_RDONLY);
    // The copy takes its name only if that is free, and the source is left alone until the copy is
    // complete.
    if (!source || !writeWhole(to, std::bind_front(copyContent, source.get()), renameToFreeName))
        return false;
    // A source that somebody else has deleted meanwhile counts as moved.
    if (::unlink(from.constData()) == 0 || errno == ENOENT)
        return true;
    // The source can't be removed, so the copy goes again and the file doesn't end up in both
    // places.
    const int error = errno;
    ::unlink(to.constData());
    errno = error;
    return false;
}

} // namespace

bool fileExists(const QString &path)
{
    const auto status = statusOf(encodedPath(path));
    // Whatever is not a folder counts as a file, devices and pipes included.
    return status && !S_ISDIR(status->st_mode);
}

bool folderExists(const QString &path)
{
    const auto status = statusOf(encodedPath(path));
    return status && S_ISDIR(status->st_mode);
}

bool isMissing(const QString &path)
{
    // errno is read right after the failed call. A path that can't be reached for another reason,
    // such as missing rights, is not reported as missing.
    return !statusOf(encodedPath(path)) && (errno == ENOENT || errno == ENOTDIR);
}

Result<qint64> fileSize(const QString &path)
{
    if (const auto status = statusOf(encodedPath(path)))
        return status->st_size;
    return cannot("find the size of", path);
}

Result<DateTime> fileTime(const QString &path)
{
    const auto status = statusOf(encodedPath(path));
    if (!status)
        return cannot("find the date of", path);
    const timespec written = status->st_mtim;
    // Nanoseconds are cut to milliseconds: 5 s and 250,000,000 ns become 5250.
    return fromQDateTime(QDateTime::fromMSecsSinceEpoch(written.tv_sec * 1000 + written.tv_nsec / 1'000'000));
}

QStringList findFiles(const QString &folder, const QString &mask)
{
    return findEntries(folder, mask, false);
}

QStringList findFolders(const QString &folder, const QString &mask)
{
    return findEntries(folder, mask, true);
}

Result<QByteArray> readFile(const QString &path)
{
    const Descriptor file = openNative(encodedPath(path), O_RDONLY);
    if (!file)
        return cannot("open", path);
    QByteArray content;
    Status status;
    // Only saves the buffer from growing step by step; the reading goes on to the real end,
    // whatever the size says.
    if (::fstat(file.get(), &status) == 0 && S_ISREG(status.st_mode))
        content.reserve(status.st_size); // 0 for what the kernel writes on demand
    const auto collect = [&](QByteArrayView chunk) {
        content.append(chunk);
        return true;
    };
    if (!readChunks(file.get(), collect))
        return cannot("read", path);
    return content;
}

bool fileHolds(const QString &path, QByteArrayView content)
{
    const Descriptor file = openNative(encodedPath(path), O_RDONLY);
    const auto isNext = [&](QByteArrayView chunk) {
        // `content` shrinks by each chunk that fits. For "abc", a file "abcd" fails here, and a
        // file "ab" leaves "c" over and fails at the end.
        if (!content.startsWith(chunk))
            return false;
        content = content.sliced(chunk.size());
        return true;
    };
    return file && readChunks(file.get(), isNext) && content.isEmpty();
}

Result<QStringList> readLines(const QString &path)
{
    return readFile(path).map(decodeLines);
}

Result<void> replaceFile(const QString &path, QByteArrayView content)
{
    return replaceWith(path, [&](int descriptor) { return posix::writeAll(descriptor, content); });
}

// Other processes still see the old content or the new, but after a power cut the new content may
// be lost or incomplete.
Result<void> replaceFileUnsynced(const QString &path, QByteArrayView content)
{
    return replaceWith(path, std::bind(posix::writeAll, std::placeholders::_1, content), false);
}

Result<void> replaceUnchangedFile(const QString &path, QByteArrayView known,
                                  std::initializer_list<QByteArrayView> pieces)
{
    bool isChanged = false;
    // Takes the place of the plain rename, so the comparison comes after the slow writing and
    // syncing, right before the name changes hands. A file that can't be read counts as changed.
    const auto renameIfUnchanged = [&](const char *from, const char *to) {
        isChanged = !fileHolds(path, known);
        return isChanged ? -1 : ::rename(from, to);
    };
    const auto write = [&](int descriptor) {
        return std::ranges::all_of(pieces, std::bind_front(posix::writeAll, descriptor));
    };
    const Result<void> written = replaceWith(path, write, true, renameIfUnchanged);
    // When the comparison failed no system call need have set errno, so the message in `written`
    // would be meaningless and is dropped.
    return isChanged ? failure(QString("\"%1\" has been changed by somebody else.").arg(path)) : written;
}

Result<void> replaceFileInPieces(const QString &path, const std::function<Result<QByteArray>()> &nextPiece)
{
    // Kept outside the lambda, so the error of a failed piece survives the writing and can be
    // returned in place of the general one.
    Result<QByteArray> piece;
    const Result<void> written = replaceWith(path, [&](int descriptor) {
        while ((piece = nextPiece()) && !piece->isEmpty()) {
            if (!posix::writeAll(descriptor, *piece))
                return false;
        }
        // An empty piece ends the file; a failed one gives false here, which discards the
        // temporary file and leaves the target as it was.
        return piece.has_value();
    });
    return piece ? written : failure(piece.error());
}

Result<void> replaceTextInPieces(const QString &path, const std::function<Result<QString>()> &nextPiece)
{
    std::optional<TextEncoding> encoding;
    return replaceFileInPieces(path, [&] {
        return nextPiece().map([&](QString piece) {
            // The first piece settles the encoding for the whole file, and a byte order mark goes
            // in front of that piece alone.
            if (!encoding) {
                encoding = fitsAnsi(piece) ? TextEncoding::Ansi : TextEncoding::Utf8;
                if (encoding == TextEncoding::Utf8)
                    piece.prepend(QChar::ByteOrderMark);
            }
            return encoding == TextEncoding::Ansi ? toAnsi(piece) : piece.toUtf8();
        });
    });
}

Result<void> replaceLines(const QString &path, const QStringList &lines)
{
    return replaceFile(path, encodeLines(lines));
}

Result<void> saveLines(const QString &path, const QStringList &lines)
{
    // A single line that doesn't fit turns the whole file into UTF-8.
    const bool isAnsi = std::ranges::all_of(lines, fitsAnsi);
    return replaceFile(path, encodeLines(lines, isAnsi ? TextEncoding::Ansi : TextEncoding::Utf8));
}

Result<void> appendToFile(const QString &path, QByteArrayView content)
{
    const Descriptor file = openNative(encodedPath(path), O_WRONLY | O_CREAT | O_APPEND);
    if (!file)
        return cannot("open", path);
    // The file has been created by now if it was missing, so appending nothing still leaves an
    // empty file.
    if (content.isEmpty())
        return {};
    // Handed over in one call, since O_APPEND puts each single write at the end of the file as it
    // is at that moment.
    const auto first = retry([&] { return ::write(file.get(), content.data(), size_t(content.size())); });
    if (first < 0)
        return cannot("write", path);
    if (first == content.size())
        return {};

    // Only now is it known where our bytes began: others may have appended since the file was opened.
    const off_t start = ::lseek(file.get(), 0, SEEK_CUR) - first;
    // If the file had 100 bytes and 10 of 30 were written, the position is 110 and `start` is 100.
    // The other 20 follow here; if they fail, the file is cut back to 100.
    if (posix::writeAll(file.get(), content.sliced(first)))
        return {};
    const int error = errno;
    retry([&] { return ::ftruncate(file.get(), start); });
    return cannot("write", path, error);
}

Result<void> linkFile(const QString &from, const QString &to)
{
    const QByteArray target = encodedPath(to);
    const QByteArray temporary = posix::parentOf(target) + '/' + temporaryPrefix + posix::uniqueName();
    // linkat() refuses a name that exists, so the link is made under a temporary name and then
    // renamed over the target. The flag links the file behind a symbolic link, not the link
    // itself.
    if (::linkat(AT_FDCWD, encodedPath(from).constData(), AT_FDCWD, temporary.constData(), AT_SYMLINK_FOLLOW)
        != 0)
        return cannot("link", from);
    const int error = ::rename(temporary.constData(), target.constData()) == 0 ? 0 : errno;
    ::unlink(temporary.constData()); // a rename to another name of the same file leaves both
    if (error != 0)
        return cannot("write", to, error);
    syncFolderOf(target);
    return {};
}

Result<void> copyFile(const QString &from, const QString &to)
{
    // Opened before the target is touched, so a missing source leaves an existing target as it
    // was.
    const Descriptor source = openNative(encodedPath(from), O_RDONLY);
    if (!source)
        return cannot("open", from);
    return replaceWith(to, std::bind_front(copyContent, source.get()));
}

Result<void> moveFile(const QString &from, const QString &to)
{
    const QByteArray source = encodedPath(from);
    QByteArray target = encodedPath(to);
    // Both paths came out as the same bytes, so the last name is taken once more from `to`,
    // exactly as it was typed.
    if (target == source) // only the letter case is to change
        target = posix::parentOf(target) + '/' + fileNameOf(to).toUtf8();
    // EXDEV means that the two names lie on different file systems, where only copying and
    // deleting can help. A target that exists is not overwritten on either route.
    if (renameToFreeName(source.constData(), target.constData()) == 0
        || (errno == EXDEV && moveAcrossFileSystems(source, target)))
        return {};
    const QString why = posix::reason(errno);
    return failure(QString("Cannot move \"%1\" to \"%2\": %3.").arg(from, to, why));
}

Result<void> removeFile(const QString &path)
{
    // A file that is already gone counts as deleted.
    if (::unlink(encodedPath(path).constData()) != 0 && errno != ENOENT)
        return cannot("delete", path);
    return {};
}

Result<void> moveToTrash(const QString &path)
{
    // Without this folder the toolkit would move the file into the current one.
    const QDir data(QStandardPaths::writableLocation(QStandardPaths::GenericDataLocation));
    const QString trash = data.filePath("Trash");
    constexpr auto ownerOnly = QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner;
    // mkpath() makes the data folder and its parents if needed; the trash folder itself is made
    // separately, to be open to its owner only.
    if (!QFileInfo(trash).isDir() && !(data.mkpath(".") && data.mkdir("Trash", ownerOnly)))
        return failure(
            QString("Cannot move \"%1\" to the trash: the folder \"%2\" cannot be made.").arg(path, trash));
    if (QFile file(nativePath(path)); !file.moveToTrash())
        return failure(QString("Cannot move \"%1\" to the trash: %2.").arg(path, file.errorString()));
    return {};
}

Result<void> makeFolders(const QString &path)
{
    if (!posix::makeFolders(encodedPath(path)))
        return cannot("create the folder", path);
    return {};
}

Result<DiskSpace> diskSpace(const QString &path)
{
    struct statvfs disk;
    if (::statvfs(encodedPath(path).constData(), &disk) != 0)
        return cannot("find the free space of", path);
    // The first figure leaves out the blocks reserved for root, which the second includes. All
    // three are counted in units of f_frsize: 1000 blocks of 4096 bytes are 4,096,000 bytes.
    return DiskSpace{disk.f_bavail * disk.f_frsize, disk.f_bfree * disk.f_frsize,
                     disk.f_blocks * disk.f_frsize};
}

} // namespace platform
