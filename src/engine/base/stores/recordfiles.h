#pragma once

#include "engine/base/state/shared.h"
#include "engine/base/unit.h"
#include "formats/config/recordfile.h"

// Files in the system's folder that are arrays of packed records. Other programs read them, and write parts
// of them, while the engine runs.
namespace engine::base {

// In place of a channel or a board.
inline constexpr int allRecords = -1;

using formats::RecordRange;

// One of `count` records or all of them; any other index throws.
RecordRange oneOrAll(int index, int count);

void syncChangedFile(platform::File file);

// A file with what somebody has set, and that could not be read, stays as it is until the next start: what is
// in memory lacks its content.
Unit &unreadSettingsUnit();
Result<void> noteRead(QStringView name, Result<void> loaded); // returns `loaded`
Result<void> checkWasRead(QStringView name);
tl::unexpected<QString> leftUnread(QStringView name);

template<platform::Record T>
Result<void> readRecords(QStringView name, int count, const auto &take)
{
    return formats::readRecords<T>(systemFile(name), count, take);
}

// Nobody waits for the disk.
template<platform::Record T>
Result<void> updateRecords(QStringView name, RecordRange range, const auto &update,
                           platform::File::Mode mode = platform::File::Mode::UpdateOrCreate)
{
    return formats::updateRecords<T>(systemFile(name), range, update, syncChangedFile, mode);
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

// Files that could not be loaded hold what the records in memory lack.
class UnreadFiles
{
public:
    UnreadFiles(QList<QStringView> names = {}) : m_names(std::move(names)) {}

    // Beside each of them, once. No store may go ahead before this has worked.
    Result<void> copy();

private:
    QList<QStringView> m_names;
};

} // namespace engine::base
