/*
 * Holds a record for each channel and resets it to different depths. ClearProcData empties the
 * part about the loaded step, noteChannelReloaded forgets what was sent to the board, and
 * noteChannelReset notes when a test was reset. Callers reach the records through procData, which
 * creates them if need be.
 */
#include "engine/exec/supervision/procdata.h"

#include "engine/base/events/guard.h"
#include "engine/base/neighbours/batteries.h"
#include "engine/base/state/shared.h"
#include "engine/base/timing/clocks.h"
#include "engine/exec/supervision/ends.h"
#include "engine/exec/userlibs/hooks.h"
#include "engine/exec/userlibs/scanlibraries.h"
#include "engine/link/readings/conversions.h"
#include "engine/link/vocabulary.h"
#include "engine/start/compiler/kinds.h"
#include "formats/expression/firstpass.h"

namespace engine::exec {
namespace {

constexpr int clearPlace = 380;

constinit UnitOf<base::Array<THandleProcData>> channels;

void sizeChannels()
{
    THandleProcData fresh;
    // 0 would be the first step, so an entry without a step needs a number of its own.
    fresh.Step = noStepLoaded;
    channels->assign(std::size_t(base::channelCount()), fresh);
}

} // namespace

Unit &procDataUnit()
{
    return channels;
}

THandleProcData &procData(int channel)
{
    // An unreadable store ends InitializeVars early, and the front end may poll all the same.
    if (channels->empty()) [[unlikely]]
        sizeChannels();
    return (*channels)[channel];
}

void InitProcDataArray()
{
    sizeChannels();
    InitDLL();
    QSCIListInit();
    neighbours::batteries().InitializeSmbRefresh();
}

void ClearProcData(int channel)
{
    // Assigning through the base type clears that part alone: LastdlAlg, SetPoints and
    // LastChanStat survive.
    base::guarded(clearPlace, [&] { static_cast<TLoadedStep &>(procData(channel)) = {}; });
}

void awaitFirstSetPoint(THandleProcData &data)
{
    constexpr int turnsToWait = 2; // a battery's wishes may be misread in the first
    const bool hasFunction = !data.StepFormula.isEmpty() && data.ActiveStep.StepType != start::StepKind::Rest;
    // A rest counts as having no function here, even if it has a formula.
    data.firstSetPoint = hasFunction ? FirstSetPoint::Due : FirstSetPoint::Given;
    data.SetPoints.SMBChgTurnsToWait = start::awaitsBattery(data.TestStep) ? turnsToWait : 0;
}

void noteChannelReloaded(int channel)
{
    THandleProcData &data = procData(channel);
    awaitFirstSetPoint(data);
    // Without a last sent record, LimitWords takes the next word it stores for a change, even if
    // its value is the same.
    data.LastdlAlg.reset();
    data.isHeld = data.keepsSetPoints = data.ranOutOfReach = false;
    forgetEndHistories(channel);
    data.T5CurrentAdjust.LastIadjust = 0;
}

void noteChannelReset(int channel)
{
    const records::VBchInfoType &status = base::shared().status[channel];
    THandleProcData &data = procData(channel);
    // The board's test time and the PC's clock are both noted, as the start of the time in which
    // user libraries hear nothing.
    data.hasHadSetPoints = false;
    TDLLStepExitInfo &exit = data.DLLStepExitInfo;
    exit.TestResetFlag = true;
    exit.Step = status.Step;
    exit.Test_Time_Curr = status.test_time;
    exit.MilliSecCount = base::PerfCounterMs();
}

bool isLibraryStep(const THandleProcData &data)
{
    const int type = data.ActiveStep.StepType;
    // A rest belongs here only if its whole formula is the external word.
    return link::isOneOf(type, start::StepKind::ChargeFunction, start::StepKind::DischargeFunction)
           || (type == start::StepKind::Rest && data.StepFormula.text() == formats::externalWord);
}

float ChannelTicksToSeconds(int channel, qint64 ticks)
{
    // Multiplied in double and narrowed last, since a float holds whole tick counts exactly only
    // up to 16777216.
    return float(double(ticks) * link::ChannelTickSeconds(channel));
}

} // namespace engine::exec
