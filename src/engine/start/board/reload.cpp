#include "engine/start/board/reload.h"

#include "engine/base/neighbours/exec.h"
#include "engine/base/state/arrays.h"
#include "engine/base/state/shared.h"
#include "engine/base/stores/debugsettings.h"
#include "engine/base/stores/procstore.h"
#include "engine/link/commands/memory.h"
#include "engine/link/polling/waiting.h"
#include "engine/start/board/boardmemory.h"
#include "engine/start/board/calibration.h"
#include "engine/start/board/verification.h"
#include "engine/start/events.h"
#include "platform/bytes.h"

namespace engine::start {
namespace {

using namespace records;
using base::shared;

Result<void> downloadStartingPoint(int channel, const chInfoType &point)
{
    const VBPositionData &position = shared().positions[channel];
    if (position.Stat == ChannelState::Starting && point.Step == 0 && position.SubLvl == 0)
        neighbours::exec().ClearProcData(channel);

    // The board would go on from the step and the counters of the test before.
    if (const Result<void> sent = downloadStatusPoint(channel, point); !sent)
        return sent;

    VBPositionDataExt &extension = shared().positionExts[channel];
    extension.ParallelR_amp_ticks = extension.ParallelR_watt_ticks = 0;
    extension.ParallelR_LastT = extension.ParallelR_LastV = 0;
    return {};
}

} // namespace

Result<void> ReloadChannelProcedure(int channel)
{
    const Result<StoredProcedure> procedure = readStoredProcedure(channel);
    if (!procedure)
        return failure(procedure.error());
    base::arrays().safety[channel] = {};
    shared().positions[channel].PendingEScode = 0;
    storeCompiledProcedure(channel, *procedure);

    return base::LoadProcFromActiveFile(channel)
        .and_then([&] { return downloadTables(channel, *procedure); })
        .and_then([&] { return downloadStartingPoint(channel, procedure->lastStatus); })
        .and_then([&] { return sendSafetyValues(channel); });
}

} // namespace engine::start
