/*
 * Turns commands for channels into calls to the engine and keeps the flags and notes that belong
 * to them. Suspending and resuming first look up the driving channel and then use it throughout,
 * while StartTest and stopChannel act on exactly the channel they are given.
 */
#include "frontend/startup/engine/channelcommands.h"

#include "frontend/startup/engine/dll.h"
#include "frontend/startup/engine/events.h"
#include "frontend/startup/operator/alerts.h"
#include "frontend/startup/state/channelcells.h"
#include "platform/texts/text.h"
#include "records/holdstest.h"
#include "records/suspending.h"

namespace frontend {

void StartTest(const StartRequest &request)
{
    using records::i16, records::u8;
    // The casts narrow to 16 or 8 bits, so the request's numbers must already fit: 40000 would not
    // survive as an i16.
    records::TStartTestParams params{.subChNr = i16(request.subChNr),
                                     .StartOption = request.StartOption,
                                     .StartCycle = i16(request.StartCycle),
                                     .TotCycles = i16(request.TotCycles),
                                     .Crate = request.Crate,
                                     .Mass = request.Mass,
                                     .UseSpecCap = i16(request.UseSpecCap),
                                     .ChamberNum = i16(request.ChamberNum),
                                     .VGain = u8(request.VGain),
                                     .Lost2ndBoardsFlags = u8(request.Lost2ndBoardsFlags),
                                     .AbsTRepAlign = i16(request.AbsTRepAlign),
                                     .ParallelR = request.ParallelR,
                                     .VDivHiR = request.VDivHiR,
                                     .VDivLoR = request.VDivLoR,
                                     .CANpos = i16(request.CANpos)};
    platform::setField(params.subName, request.subName);
    platform::setField(params.TName, request.TName);
    platform::setField(params.PName, request.PName);
    platform::setField(params.RegimeName, request.RegimeName);
    platform::setField(params.RegimeProcName, request.RegimeProcName);
    platform::setField(params.CANprof, request.CANprof);
    platform::setField(params.TestComment, request.TestComment);
    dll::StartTestDLL(&params);
}

int drivingChannel(int channel)
{
    return records::drivingChannel(state().positions, channel);
}

// The caller passes the state it found. A channel in EDA is ended by a call of its own, all others
// by the general stop.
void stopChannel(int channel, ChannelState found)
{
    if (found == ChannelState::EDA)
        dll::SuspendFRAStep(channel);
    else
        dll::ChStopDLL(channel, records::wordTrue, 0);
}

void stopChannel(int channel)
{
    stopChannel(channel, stateOf(channel));
    reportSuspended(channel);
}

void suspendChannel(int channel)
{
    const int driving = drivingChannel(channel);
    stopChannel(driving);
    // A reference, so that the flag set below lands in the shared position.
    records::u8 &flags = state().positions[driving].PendingFlags;
    if (flags & records::suspendedAloneFlag)
        return;
    flags |= records::suspendedAloneFlag;
    // The engine gets just the channel number, so the flag must be in the position before this
    // call. If it was already set, the return above skips the call, though the stop has been
    // repeated.
    dll::SetPosStatusDLL(driving);
}

void suspendForOperator(int channel)
{
    const int driving = drivingChannel(channel);
    // Must be read before suspending, which changes the answer.
    const bool wentOn = goesOn(driving);
    suspendChannel(channel);
    // A test that was already suspended still stands, so the operator gets no message. One that is
    // completed doesn't count.
    const bool stands =
        records::holdsTest(state().positions[driving]) && stateOf(driving) != ChannelState::Completed;
    if (!wentOn && !stands)
        alert(QString("No test runs on channel %1.").arg(shownNumber(channel)));
}

void ResumeChannel(int channel)
{
    const int driving = drivingChannel(channel);
    // The note about the earlier suspension must not outlast it; erasing does nothing if there is
    // none.
    state().suspendedWithRange.erase(driving);
    dll::ResumePosDLL(driving, records::wordBool(state().BatchResume));
    UpdateMsGrd(driving);
}

void noteResumedByOthers()
{
    // Drops the notes of channels that the engine reports as going on, which covers those resumed
    // without ResumeChannel.
    std::erase_if(state().suspendedWithRange,
                  [](int channel) { return dll::GoesOnUnlessStopped(channel) != 0; });
}

bool needsReset(int channel)
{
    return records::needsReset(state().positions[channel], state().status[channel], settings().SystemType);
}

bool goesOn(int channel)
{
    // EDA is checked first, and the engine is asked only about channels in another state.
    return stateOf(channel) == ChannelState::EDA || dll::GoesOnUnlessStopped(channel);
}

void ClearAdvancedStartData()
{
    records::TAdvancedStartData &record = state().AdvancedStartRecord;
    // Fields not named here return to their defaults, while UseSMBRefresh is read before the
    // assignment and so survives. The record is overwritten in place, which keeps the address
    // given to the engine valid.
    record = {.AdvChannel = -1, .UseSMBRefresh = record.UseSMBRefresh, .Step = 1, .Range = 4};
}

} // namespace frontend
