#include "engine/start/files/setpoints.h"

#include "engine/base/state/shared.h"
#include "engine/base/stores/procstore.h"
#include "engine/base/stores/runningsteps.h"
#include "engine/start/request/startflags.h"
#include "platform/bytes.h"

namespace engine::start {
namespace {

using records::dlAlgParam;
using records::StepSetPoints;

constexpr qsizetype limitsOffset = offsetof(dlAlgParam, ILim);
static_assert(limitsOffset + sizeof(StepSetPoints::limits) == offsetof(dlAlgParam, EndPtr));

int levelOf(int channel)
{
    return base::shared().positions[channel].SubLvl;
}

auto &setPointsOf(int channel)
{
    return base::runningStep(channel).procedure.setPoints;
}

} // namespace

bool keepSetPoints(int channel, int step, const dlAlgParam &limits)
{
    auto &kept = setPointsOf(channel);
    const auto isOfStep = [&](const StepSetPoints &each) {
        return each.step == step + 1 && each.SubLvl == levelOf(channel);
    };
    auto place = std::ranges::find_if(kept, isOfStep);
    if (place == kept.end())
        place = std::ranges::find(kept, 0, &StepSetPoints::step);
    if (place == kept.end())
        return false;
    place->step = records::u8(step + 1);
    place->SubLvl = records::u8(levelOf(channel));
    std::ranges::copy(platform::bytesOf(limits).sliced(limitsOffset, sizeof place->limits),
                      place->limits.begin());
    base::storeRunningStep(channel);
    base::PutCompiledStep(channel, step, limits);
    return true;
}

void enterSetPoints(int channel, StoredProcedure &procedure)
{
    for (const StepSetPoints &each : setPointsOf(channel)) {
        if (each.step != 0 && each.SubLvl == levelOf(channel))
            procedure.stepTable.replace((stepTablePrefix + each.step - 1) * sizeof(dlAlgParam) + limitsOffset,
                                        sizeof each.limits, platform::bytesOf(each.limits));
    }
}

records::RunningStep::Procedure keptSetPoints(int channel, bool hasReturned)
{
    // An archived test may go on in a subroutine, on a channel that had another one.
    if (startFlagOf(base::shared().positions[channel]) == StartFlag::Advanced)
        return {};
    records::RunningStep::Procedure kept{.setPoints = setPointsOf(channel)};
    const int present = levelOf(channel);
    for (StepSetPoints &each : kept.setPoints) {
        if (each.SubLvl > present || (each.SubLvl == present && !hasReturned))
            each = {};
    }
    return kept;
}

} // namespace engine::start
