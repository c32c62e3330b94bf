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

constexpr int downloadAttempts = 4;

struct RetryEvents {
    int failed;
    int passed;
    bool logsPass = true;
};

// `attempt` sends and says whether the board holds what was sent. Only the repeats are logged.
bool repeatUntilVerified(int channel, RetryEvents events, const std::function<bool()> &attempt)
{
    if (attempt())
        return true;
    for (int number = 2; number <= downloadAttempts; ++number) {
        const bool passed = attempt();
        if (!passed || events.logsPass)
            reportChannelEvent(channel, passed ? events.passed : events.failed, number);
        if (passed)
            return true;
    }
    return false;
}

Result<void> downloadTables(int channel, const StoredProcedure &procedure)
{
    const bool verified = repeatUntilVerified(channel, {.failed = 149, .passed = 150}, [&] {
        link::SleepSeconds(0.051f);
        // In this order: the step table reaches into the end area.
        return writeBoardMemory(channel, stepTableAddress, procedure.stepTable)
               && writeBoardMemory(channel, endAreaAddress, procedure.endArea)
               && VerifyProcedureDownload(channel, procedure);
    });
    if (!verified)
        return failure(QString("The procedure of channel %1 did not reach its board.").arg(channel + 1));
    return {};
}

Result<void> downloadStatusPoint(int channel, const chInfoType &point)
{
    const VBPositionData &position = shared().positions[channel];
    if (position.Stat == ChannelState::Starting && point.Step == 0 && position.SubLvl == 0)
        neighbours::exec().ClearProcData(channel);

    const RetryEvents events{.failed = 151, .passed = 152, .logsPass = base::debugSettings().LogAllEvents};
    const bool verified = repeatUntilVerified(channel, events, [&] {
        return writeBoardMemory(channel, link::statusPointAddress, platform::bytesOf(point))
               && VerifyStatusPoint(channel, point);
    });
    // The board would go on from the step and the counters of the test before.
    if (!verified)
        return failure(QString("The starting point of channel %1 did not reach its board.").arg(channel + 1));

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
        .and_then([&] { return downloadStatusPoint(channel, procedure->lastStatus); })
        .and_then([&] { return sendSafetyValues(channel); });
}

} // namespace engine::start
