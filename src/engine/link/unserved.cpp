#include "engine/link/unserved.h"

#include "engine/base/events/guard.h"
#include "engine/base/events/safemessage.h"
#include "engine/base/state/shared.h"
#include "engine/link/wire/boardtable.h"

namespace engine::link {
namespace {

constexpr int pollingPlace = 830;

struct Reported {
    bool equipment = false;
};

constinit UnitOf<Reported> state;

bool anyBoardSensesPowerFailure()
{
    return std::ranges::any_of(base::shared().boards,
                               [](const auto &board) { return board.PowerFailFlag & SensesPowerFailure; });
}

// The limit of one direction that the channel's hardware can exceed and its board doesn't know of.
const char *unwatchedLimit(const records::CdParm &side, float largestVoltage)
{
    constexpr float rounding = 1.001f;
    if (side.Ilim * rounding < side.Imax)
        return "safe current";
    if (std::abs(side.Plim) * rounding < side.Imax * largestVoltage)
        return "safe power";
    if (base::settings().BrickPowerSafetyActive && side.Vps > 0 && side.PmaxBr > 0)
        return "brick power";
    return nullptr;
}

} // namespace

Unit &unservedUnit()
{
    return state;
}

Result<void> checkTesterIsServed()
{
    const records::TSystemRecord &system = base::settings();
    const std::pair<bool, const char *> equipment[] = {
        {system.SMB4_Boards, "smart-battery boards of the fourth generation"},
        {system.Environmental_Chamber, "environmental chambers"},
        {system.CAN_Channels, "CAN positions"},
        {system.Interlock_Smoke_detect, "interlock and smoke detection"},
        {anyBoardSensesPowerFailure(), "power failure sensing"},
        {system.ProblemSuspendsAll, "the suspension of all channels after a problem"},
    };
    QStringList present;
    for (const auto &[isPresent, name] : equipment) {
        if (isPresent)
            present << name;
    }
    if (present.isEmpty())
        return checkBoardCount();
    return failure("The configuration asks for " + present.join(", ")
                   + ", which this version of the tester neither reads nor watches.");
}

Result<void> checkLimitsAreWatched(int channel)
{
    const records::TVBChParm &parameters = base::shared().chParms[channel];
    const float largestVoltage = std::max(parameters.maxV, -parameters.minV);
    for (const records::CdParm &side : {parameters.chg, parameters.dis}) {
        if (const char *limit = unwatchedLimit(side, largestVoltage)) {
            return failure(QString("The channel's %1 limit is below what it can deliver, and this version of "
                                   "the tester does not watch that limit.")
                               .arg(limit));
        }
    }
    return {};
}

void reportUnservedEquipment()
{
    if (std::exchange(state->equipment, true))
        return;
    if (const auto served = checkTesterIsServed(); !served) {
        base::reportFailure(pollingPlace, served.error());
        base::ShowSafeMessage(served.error());
    }
}

} // namespace engine::link
