#include "engine/base/stores/recordfiles.h"

#include "engine/base/stores/disksync.h"
#include "platform/files/files.h"
#include "platform/time/clock.h"

namespace engine::base {

RecordRange oneOrAll(int index, int count)
{
    if (index == allRecords)
        return {0, count};
    if (index < 0 || index >= count)
        throwBadIndex(index, count);
    return {index, 1};
}

void syncChangedFile(platform::File file)
{
    syncLater(std::make_shared<platform::File>(std::move(file)));
}

Result<void> UnreadFiles::copy()
{
    Result<void> outcome;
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

} // namespace engine::base
