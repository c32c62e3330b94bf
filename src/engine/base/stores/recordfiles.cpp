/*
 * Gives the record stores their common helpers: turning an index into a range, handing written
 * files over for a later sync, and remembering which files could not be read. Such a file is
 * either blocked, through noteRead and checkWasRead, or copied aside by UnreadFiles before a store
 * changes it.
 */
#include "engine/base/stores/recordfiles.h"

#include "engine/base/stores/disksync.h"
#include "platform/files/files.h"
#include "platform/time/clock.h"
#include "platform/time/datetime.h"

#include <set>

namespace engine::base {
namespace {

constinit UnitOf<std::set<QString>> unreadSettings;

} // namespace

RecordRange oneOrAll(int index, int count)
{
    // With a count of 8, allRecords gives {0, 8}, index 3 gives {3, 1}, and index 8 throws.
    if (index == allRecords)
        return {0, count};
    if (index < 0 || index >= count)
        throwBadIndex(index, count);
    return {index, 1};
}

void syncChangedFile(platform::File file)
{
    // Shared ownership keeps the file open after this call has returned.
    syncLater(std::make_shared<platform::File>(std::move(file)));
}

Result<void> UnreadFiles::copy()
{
    Result<void> outcome;
    // A missing or copied file leaves the list. One whose copy fails stays for the next call, and
    // the last failure is returned.
    m_names.removeIf([&](QStringView name) {
        const QString path = systemFile(name);
        if (platform::isMissing(path))
            return true;
        const QString time = platform::formatDateTime(u"yyyy-MM-dd hh-mm-ss_zzz", platform::now());
        const auto copied = platform::copyFile(path, QString("%1 %2.unread").arg(path, time));
        if (!copied)
            outcome = copied;
        return copied.has_value();
    });
    return outcome;
}

Unit &unreadSettingsUnit()
{
    return unreadSettings;
}

Result<void> noteRead(QStringView name, Result<void> loaded)
{
    // A later load that works lifts the block again.
    if (loaded)
        unreadSettings->erase(name.toString());
    else
        unreadSettings->insert(name.toString());
    return loaded;
}

Result<void> checkWasRead(QStringView name)
{
    if (unreadSettings->contains(name.toString()))
        return leftUnread(name);
    return {};
}

tl::unexpected<QString> leftUnread(QStringView name)
{
    return failure(QString("%1 could not be read when the program started, so it was left as it is. "
                           "Shut the program down, and start it again when the file can be read.")
                       .arg(name));
}

} // namespace engine::base
