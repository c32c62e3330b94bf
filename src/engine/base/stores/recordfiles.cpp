#include "engine/base/stores/recordfiles.h"

#include "engine/base/stores/disksync.h"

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

} // namespace engine::base
