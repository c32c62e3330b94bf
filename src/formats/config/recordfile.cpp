/*
 * Changes packed records in place, one at a time, and reads a run of them from the start of a
 * file. For each index of the range the stored bytes are read, handed to the callback and written
 * back only if they differ. The templates in the header turn these bytes into typed records.
 */
#include "formats/config/recordfile.h"

#include "platform/files/files.h"

namespace formats {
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

    // A read that comes back short is filled up with zeros, so that `update` gets a whole record:
    // 50 stored bytes of 100 get 50 zeros.
    QByteArray record = stored->leftJustified(recordSize, '\0');
    update(index, {record.data(), std::size_t(recordSize)});
    // A short record differs from its filled-up copy even if `update` changes nothing, and is then
    // written at full length.
    if (record == *stored)
        return false;
    // Truncating first drops what a partial write has added behind the old end. Then the old bytes
    // go back in their old length.
    if (const auto written = file.writeAt(offset, record); !written) {
        (void)file.truncate(*size);
        (void)file.writeAt(offset, *stored);
        return failure(written.error());
    }
    return true;
}

} // namespace

Result<QByteArray> readRecordBytes(const QString &path, qsizetype recordSize, int count)
{
    if (platform::isMissing(path))
        return QByteArray();
    return File::open(path, File::Mode::Read).and_then([&](const File &file) {
        return file.readAt(0, count * recordSize);
    });
}

Result<void> updateRecordBytes(const QString &path, File::Mode mode, qsizetype recordSize, RecordRange range,
                               const RecordUpdate &update, const FileChanged &changed)
{
    auto file = File::open(path, mode);
    if (!file)
        return failure(file.error());
    bool anyChanged = false;
    for (int index = range.first; index < range.first + range.count; ++index) {
        const Result<bool> updated = updateRecord(*file, index, recordSize, update);
        if (!updated)
            return failure(updated.error());
        anyChanged |= *updated;
    }
    if (anyChanged && changed)
        changed(std::move(*file));
    return {};
}

} // namespace formats
