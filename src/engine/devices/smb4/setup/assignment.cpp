/*
 * Carries an edited position into the tables, then to the module, then to the files. A failed step
 * ends the chain, so nothing is sent or stored after it.
 */
#include "engine/devices/smb4/setup/assignment.h"

#include "engine/devices/smb4/smb4link.h"

namespace engine::devices::smb4 {

void sendModuleList(Place place)
{
    SendScanList(place.board, place.position, setupOf(place).moduleList());
}

Result<void> applyPosition(Place place, const PositionDraft &draft)
{
    // changeSetup silently skips a place that doesn't exist, so `applied` would keep this result.
    Result<void> applied = checkIsFree(place);
    if (applied)
        changeSetup(place, [&](PositionSetup &setup) { applied = applyDraft(draft, setup); });
    return applied.map([&] { sendModuleList(place); });
}

Result<void> SavePos(Place place, const PositionDraft &draft)
{
    return applyPosition(place, draft).map([] { StoreSMB4Setup(true); });
}

} // namespace engine::devices::smb4
