/*
 * Changes several files as one step by noting all new contents in a pending file first.
 * replaceTogether writes the note, replaces the files one by one and removes the note; if a file
 * fails, it puts the earlier ones back. A note that is still there means a change was cut short,
 * and finishReplacing carries it out from the beginning. So the note must be complete before the
 * first file changes and must go only when the files agree again.
 */
#include "formats/config/fileset.h"

#include "platform/files/files.h"

#include <QDataStream>
#include <QIODevice>

namespace formats {
namespace {

// Holds all the new contents until every file has its own.
constexpr char pendingName[] = "PendingChange.dat";

QString pathOf(const QString &folder, const QString &name)
{
    return folder + u'\\' + name;
}

QByteArray packed(const std::vector<NewContent> &files)
{
    QByteArray bytes;
    QDataStream stream(&bytes, QIODevice::WriteOnly);
    // The stream version is fixed here and in unpacked, so that programs built with different Qt
    // versions can read each other's note. Both must change together.
    stream.setVersion(QDataStream::Qt_6_0);
    stream << quint32(files.size());
    for (const NewContent &file : files)
        stream << file.name << file.bytes;
    return bytes;
}

Result<std::vector<NewContent>> unpacked(const QByteArray &bytes)
{
    QDataStream stream(bytes);
    stream.setVersion(QDataStream::Qt_6_0);
    quint32 count = 0;
    stream >> count;
    std::vector<NewContent> files;
    // The count isn't trusted for reserving memory: if it is too large, reading past the end sets
    // the status and stops the loop.
    while (files.size() < count && stream.status() == QDataStream::Ok) {
        NewContent &file = files.emplace_back();
        stream >> file.name >> file.bytes;
        // A name must stay a plain file name, because finishReplacing joins it to the folder and
        // writes there.
        if (file.name.contains(u'\\') || file.name.contains(u'/'))
            stream.setStatus(QDataStream::ReadCorruptData);
    }
    if (stream.status() != QDataStream::Ok)
        return failure("it is damaged");
    return files;
}

// The present content of each; nothing where there is no file.
Result<std::vector<std::optional<QByteArray>>> presentContents(const QString &folder,
                                                               const std::vector<NewContent> &files)
{
    std::vector<std::optional<QByteArray>> contents;
    for (const NewContent &file : files) {
        const QString path = pathOf(folder, file.name);
        // A missing file gets an empty entry, which tells the way back to remove the file rather
        // than to restore it. Each file has an entry, so both lists share their index.
        if (platform::isMissing(path)) {
            contents.emplace_back();
            continue;
        }
        const auto bytes = platform::readFile(path);
        if (!bytes)
            return failure(bytes.error());
        contents.emplace_back(*bytes);
    }
    return contents;
}

} // namespace

Result<void> replaceTogether(const QString &folder, const std::vector<NewContent> &files)
{
    const QString pending = pathOf(folder, pendingName);
    // Read before anything is written: if one file can't be read, there would be no way back, and
    // the change ends here with nothing touched.
    const auto before = presentContents(folder, files);
    if (!before)
        return failure(before.error());
    // From here on, a power cut can be made good, since the note holds every new content.
    if (const auto noted = platform::replaceFile(pending, packed(files)); !noted)
        return noted;
    for (std::size_t index = 0; index < files.size(); ++index) {
        const auto replaced = platform::replaceFile(pathOf(folder, files[index].name), files[index].bytes);
        if (replaced)
            continue;
        // Only the files before the failed one have changed. If the third of four fails, the first
        // two are put back.
        for (std::size_t changed = 0; changed < index; ++changed) {
            const QString path = pathOf(folder, files[changed].name);
            const auto &old = (*before)[changed];
            // When even this fails, the note stays, so that finishReplacing can complete the
            // change at a later start.
            if (!(old ? platform::replaceFile(path, *old) : platform::removeFile(path)))
                return failure(
                    replaced.error()
                    + " Some files are changed and others aren't. Mend this and start this program "
                      "again: it will finish the change.");
        }
        // The old state is back, so the note must go, or the next start would carry out the change
        // that has just been reported as failed. The caller gets the first error, unless removing
        // the note fails too.
        return platform::removeFile(pending).and_then([&] { return replaced; });
    }
    return platform::removeFile(pending);
}

Result<void> finishReplacing(const QString &folder)
{
    const QString pending = pathOf(folder, pendingName);
    if (platform::isMissing(pending))
        return {};
    return platform::readFile(pending)
        .and_then(unpacked)
        .and_then([&](const std::vector<NewContent> &files) -> Result<void> {
            // Files that already had their new content are simply written again. That does no
            // harm, as the note holds whole contents, and a second cut in here can be made good
            // the same way.
            for (const NewContent &file : files) {
                if (const auto replaced = platform::replaceFile(pathOf(folder, file.name), file.bytes);
                    !replaced)
                    return replaced;
            }
            return {};
        })
        .and_then([&] { return platform::removeFile(pending); })
        .map_error([&](const QString &reason) {
            return QString("A change of the configuration was cut short and can't be finished from %1: %2")
                .arg(pending, reason);
        });
}

} // namespace formats
