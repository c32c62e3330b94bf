#pragma once

#include "engine/base/state/checked.h"
#include "platform/file.h"

#include <functional>

// Files in the system's folder that are arrays of packed records. Other programs read them, and write parts
// of them, while the engine runs.
namespace engine::base {

// In place of a channel or a board.
inline constexpr int allRecords = -1;

struct RecordRange {
    int first = 0;
    int count = 0;
};

// One of `count` records or all of them; any other index throws.
RecordRange oneOrAll(int index, int count);

// The bytes of at most `count` records; none when the file is missing.
Result<QByteArray> readRecordBytes(QStringView name, qsizetype recordSize, int count);

using RecordUpdate = std::function<void(int index, std::span<char> record)>;
Result<void> updateRecordBytes(QStringView name, platform::File::Mode mode, qsizetype recordSize,
                               RecordRange range, const RecordUpdate &update);

// Calls `take(index, record)` for each record that the file has, at most `count`.
template<platform::Record T>
Result<void> readRecords(QStringView name, int count, const auto &take)
{
    constexpr qsizetype size = sizeof(T);
    return readRecordBytes(name, size, count).map([&](const QByteArray &bytes) {
        for (int index = 0; index < bytes.size() / size; ++index)
            take(index, platform::valueAt<T>(bytes, index * size));
    });
}

// Lets `update(index, record)` change the stored records, so that the bytes it doesn't know survive. Each
// changed record is one write in place, undone if it fails, and nobody waits for the disk. A power cut can
// leave a record part old and part new, but neither shifts nor harms the others.
template<platform::Record T>
Result<void> updateRecords(QStringView name, RecordRange range, const auto &update,
                           platform::File::Mode mode = platform::File::Mode::UpdateOrCreate)
{
    return updateRecordBytes(name, mode, sizeof(T), range, [&](int index, std::span<char> bytes) {
        T record = platform::valueAt<T>({bytes.data(), std::ssize(bytes)});
        update(index, record);
        std::ranges::copy(platform::bytesOf(record), bytes.begin());
    });
}

// The elements beyond a short or missing file stay as they are.
template<typename List, typename T = List::value_type>
Result<void> loadArray(QStringView name, List &list)
{
    return readRecords<T>(name, list.count(), [&](int index, const T &record) { list[index] = record; });
}

template<typename List, typename T = List::value_type>
Result<void> storeArray(QStringView name, const List &list)
{
    return updateRecords<T>(name, {0, list.count()}, [&](int index, T &record) { record = list[index]; });
}

} // namespace engine::base
