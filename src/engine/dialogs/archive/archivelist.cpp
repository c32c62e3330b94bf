/*
 * Reads an archive folder into a list of entries, sorts such a list and deletes single files from
 * disk. ReadArchiveList works out the sort keys once per file, so SortFileData compares ready
 * values. The Channel kept in an entry also gives the name of the procedure copy that
 * deleteArchived removes after the file itself.
 */
#include "engine/dialogs/archive/archivelist.h"

#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/texts/numbers.h"

#include <algorithm>

namespace engine::dialogs {
namespace {

bool comesBefore(const TFileData &a, const TFileData &b, SortType key)
{
    switch (key) {
    case SortType::Channel:
        return a.Channel < b.Channel;
    case SortType::Time:
        return a.file.writtenMs < b.file.writtenMs;
    case SortType::Size:
        return a.file.size < b.file.size;
    case SortType::Name:
        break;
    }
    return a.UCaseName < b.UCaseName;
}

} // namespace

std::vector<TFileData> ReadArchiveList(const QString &archive)
{
    std::vector<TFileData> files;
    for (const platform::ListedFile &file : platform::listFiles(archive)) {
        const QString extension = platform::extensionOf(file.name);
        files.push_back({.file = file,
                         .Name = file.name.chopped(extension.size()),
                         .UCaseName = file.name.toUpper(),
                         .Extension = extension.mid(1),
                         .Channel = platform::parseInt(extension.mid(1)).value_or(-1)});
    }
    return files;
}

void SortFileData(std::vector<TFileData> &files, SortType key, bool ascending)
{
    std::ranges::stable_sort(files, [&](const TFileData &a, const TFileData &b) {
        // Swapping the arguments, rather than negating the result, keeps equal files equal, so the
        // stable sort preserves their order when descending too.
        return ascending ? comesBefore(a, b, key) : comesBefore(b, a, key);
    });
}

void deleteArchived(const QString &archive, const TFileData &data, std::optional<int> channelOffset)
{
    constexpr qint64 procedureExtensionBase = 500;
    // A name with a backslash would be taken for a path to another file.
    if (data.file.isReadOnly || data.file.name.contains(u'\\')
        || !platform::removeFile(archive + u'\\' + data.file.name) || !channelOffset)
        return;
    // With Channel 12 and an offset of 2 this is 500 + 12 - 2 = 510, so the copy is Name.510. A
    // Channel of -1 counts as 0.
    const qint64 extension = procedureExtensionBase + std::max(data.Channel, 0) - *channelOffset;
    std::ignore =
        platform::removeFile(archive + "\\TestPro\\" + data.Name + QString::asprintf(".%03lld", extension));
}

} // namespace engine::dialogs
