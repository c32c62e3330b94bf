#pragma once

#include "platform/files/file.h"

#include <functional>

// Files that are arrays of packed records. Several programs read them and write parts of them.
namespace formats {

struct RecordRange {
    int first = 0;
    int count = 0;
};

// The bytes of at most `count` records; none when the file is missing.
Result<QByteArray> readRecordBytes(const QString &path, qsizetype recordSize, int count);

using FileChanged = std::function<void(platform::File)>;
using RecordUpdate = std::function<void(int index, std::span<char> record)>;
Result<void> updateRecordBytes(const QString &path, platform::File::Mode mode, qsizetype recordSize,
                               RecordRange range, const RecordUpdate &update, const FileChanged &changed);

// Calls `take(index, record)` for each record that the file has, at most `count`.
template<platform::Record T>
Result<void> readRecords(const QString &path, int count, const auto &take)
{
    constexpr qsizetype size = sizeof(T);
    return readRecordBytes(path, size, count).map([&](const QByteArray &bytes) {
        for (int index = 0; index < bytes.size() / size; ++index)
            take(index, platform::valueAt<T>(bytes, index * size));
    });
}

// Lets `update(index, record)` change the stored records, so that the bytes it doesn't know survive. Each
// changed record is one write in place, undone if it fails. A power cut can leave a record part old and part
// new, but neither shifts nor harms the others. A file that has changed goes to `changed`, to be synced.
template<platform::Record T>
Result<void> updateRecords(const QString &path, RecordRange range, const auto &update,
                           const FileChanged &changed = {},
                           platform::File::Mode mode = platform::File::Mode::UpdateOrCreate)
{
    return updateRecordBytes(
        path, mode, sizeof(T), range,
        [&](int index, std::span<char> bytes) {
            T record = platform::valueAt<T>({bytes.data(), std::ssize(bytes)});
            update(index, record);
            std::ranges::copy(platform::bytesOf(record), bytes.begin());
        },
        changed);
}

} // namespace formats
