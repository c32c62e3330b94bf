#include "engine/base/stores/recordfiles.h"

#include "engine/base/state/shared.h"
#include "engine/base/stores/disksync.h"
#include "platform/files.h"

namespace engine::base {
namespace {

using platform::File;

// Whether the file has changed.
Result<bool> updateRecord(File &file, int index, qsizetype recordSize, const RecordUpdate &update)
{
    const qint64 offset = index * recordSize;
    const auto size = file.size();
    const auto stored = size.and_then([&](qint64) { return file.readAt(offset, recordSize); });
    if (!stored)
        return failure(stored.error());

    QByteArray record = stored->leftJustified(recordSize, '\0');
    update(index, {record.data(), std::size_t(recordSize)});
    if (record == *stored)
        return false;
    if (const auto written = file.writeAt(offset, record); !written) {
        (void)file.truncate(*size);
        (void)file.writeAt(offset, *stored);
        return failure(written.error());
    }
    return true;
}

} // namespace

RecordRange oneOrAll(int index, int count)
{
    if (index == allRecords)
        return {0, count};
    if (index < 0 || index >= count)
        throwBadIndex(index, count);
    return {index, 1};
}

Result<QByteArray> readRecordBytes(QStringView name, qsizetype recordSize, int count)
{
    const QString path = systemFile(name);
    if (platform::isMissing(path))
        return QByteArray();
    return File::open(path, File::Mode::Read).and_then([&](const File &file) {
        return file.readAt(0, count * recordSize);
    });
}

Result<void> updateRecordBytes(QStringView name, File::Mode mode, qsizetype recordSize, RecordRange range,
                               const RecordUpdate &update)
{
    auto file = File::open(systemFile(name), mode);
    if (!file)
        return failure(file.error());
    bool anyChanged = false;
    for (int index = range.first; index < range.first + range.count; ++index) {
        const Result<bool> changed = updateRecord(*file, index, recordSize, update);
        if (!changed)
            return failure(changed.error());
        anyChanged |= *changed;
    }
    if (anyChanged)
        syncLater(std::make_shared<File>(std::move(*file)));
    return {};
}

} // namespace engine::base
