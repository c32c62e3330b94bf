/*
 * Gathers what the shared state, the settings, the board table and the neighbours know of a
 * channel into the values that the compiler and the formulas work with. compileTarget takes the
 * rates from ratesOf, as does the header's ParseRateValue, so both value a rate alike. The
 * functions only read the shared state.
 */
#include "engine/start/preparation/channeltarget.h"

#include "engine/base/neighbours/devices.h"
#include "engine/base/state/arrays.h"
#include "engine/base/state/shared.h"
#include "engine/link/wire/boardtable.h"
#include "records/position.h"
#include "records/status.h"

namespace engine::start {

using base::shared;

Rates ratesOf(int channel)
{
    const records::VBPositionData &position = shared().positions[channel];
    return {.C = position.CrateVal,
            .E = position.Erate,
            .I = position.Irate,
            .P = position.Prate,
            .R = position.Rrate,
            .V = position.Vrate};
}

float enteredValue(int channel, formats::RateKind kind)
{
    const records::VBPositionData &p = shared().positions[channel];
    // The order of the array is that of formats::RateKind, whose value is the index. A kind that
    // is added or moved there must be added or moved here, too, or formulas get another quantity.
    return std::array{p.CrateVal, p.Vrate, p.Prate, p.Rrate, p.Mass, p.Volume, p.Area}[std::size_t(kind)];
}

CompileTarget compileTarget(int channel)
{
    CompileTarget target{.settings = base::settings(),
                         .channel = shared().chParms[channel],
                         .ext = shared().extParams[channel],
                         .board = link::boardOf(channel),
                         .rates = ratesOf(channel),
                         .isCombined = shared().combinedChannels[channel].NumBlocked != 0,
                         .isHighPowerBoard = link::IsHighPowerBoard(link::boardNumberOf(channel)),
                         .presentVoltage = shared().status[channel].voltage,
                         .SMBbrd = shared().positions[channel].SMBbrd,
                         .balancerBoards = neighbours::devices().BoardsOnChan(channel)};
    // The next channel's parameters are filled in only for a combined channel; otherwise
    // nextChannel keeps its default, and channel + 1 isn't touched.
    if (target.isCombined)
        target.nextChannel = shared().chParms[channel + 1];
    // The target's array sets the count, so NrInput must hold at least as many.
    std::copy_n(base::arrays().auxAssignments[channel].NrInput.begin(), target.auxInputs.size(),
                target.auxInputs.begin());
    return target;
}

} // namespace engine::start
