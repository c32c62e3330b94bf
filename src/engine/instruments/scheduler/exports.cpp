/*
 * Leads calls from the rest of the engine and from C callers to the scheduler.
 * enterSchedulerCalls() fills a table of functions for the engine, and some of its entries go
 * through the extern "C" functions below. A channel number is first looked up as a Place, its unit
 * and mux channel; without one, queries answer with a neutral value and queue calls do nothing.
 */
#include "engine/api/instruments.h"
#include "engine/base/state/availability.h"
#include "records/channelstate.h"
#include "records/system.h"

#include "engine/base/events/guard.h"
#include "engine/base/neighbours/instruments.h"
#include "engine/base/state/shared.h"
#include "engine/instruments/scheduler/scheduler.h"
#include "engine/link/commands/commands.h"
#include "engine/link/commands/standstill.h"
#include "engine/start/preparation/analyzersteps.h"
#include "platform/texts/text.h"
#include "records/vocabulary.h"

namespace engine::instruments {
namespace {

using Place = TFRAForm::Place;

constexpr int withoutMuxChannel = -1, noChannel = -1;
constexpr int systemWithoutAnalyzers = 1;

Place placeOf(int channel)
{
    return scheduler().GetMuxChan(channel);
}

// Empty when there is nothing to explain: the channel is on no unit, or its unit has a driver.
QString whyNoAnalyzer(int channel)
{
    const Place place = placeOf(channel);
    if (!place || place.unit->driver())
        return {};
    return QString("The channel is assigned to FRA unit %1 (\"%2\"), which this tester cannot drive.")
        .arg(place.entry().FRANum)
        .arg(descriptionOf(place.unit->settings().FRAType));
}

} // namespace

// The lambdas that call the scheduler directly add no base::guarded() of their own, unlike the
// exported functions.
void enterSchedulerCalls()
{
    neighbours::Instruments &calls = neighbours::instruments();
    calls.MaxFRA = [] { return scheduler().MaxFRA(); };
    calls.whyNoAnalyzer = whyNoAnalyzer;
    calls.FRATestChanStat = [](int channel) -> int { return FRATestChanStat(channel); };
    calls.FRATestChanProblem = [](int channel) -> int { return FRATestChanProblem(channel); };
    calls.SuspendFRAStep = SuspendFRAStep;
    calls.ResumeFRA = [](int channel) { scheduler().ResumeFRA(channel); };
    calls.isAnalyzerOutOfReach = [](int channel) {
        const Place place = placeOf(channel);
        return place && place.unit->driver() && place.unit->driver()->isOutOfReach();
    };
    calls.stopFRA = [](int channel) { scheduler().SuspendOrStopFRA(channel, QueueStatus::Idle); };
    calls.IntializeSuspendStatus = [] { scheduler().IntializeSuspendStatus(); };
    calls.followFRAChannel = [](int channel) { scheduler().followChannel(channel); };
    calls.FRAAddToQueue = [](int channel, const QString &name) {
        if (const Place place = placeOf(channel))
            place.unit->AddToQueue(place.MuxChan, name);
    };
    calls.FRAClearQueue = [](int channel) {
        if (const Place place = placeOf(channel))
            place.unit->ClearQueue(place.MuxChan);
    };
    // An entry keeps its visit when it is cleared, so this also works for an idle one. The same
    // step in another loop counts as another visit.
    calls.isAtAnotherFRAStep = [](int channel) {
        const Place place = placeOf(channel);
        return place && place.entry().visit != StepVisit::of(channel);
    };
    // Stays true after a failure and while the cell is being let go, until the unit has closed the
    // channel's relay and waited for it.
    calls.analyzerHasCell = [](int channel) {
        const Place place = placeOf(channel);
        return place && place.unit->holds(place.MuxChan);
    };
}

extern "C" qint16 FRACount()
{
    return base::guarded<qint16>(schedulerPlace, 0, [] { return qint16(scheduler().MaxFRA()); });
}

extern "C" void ShowFRAForms()
{
    base::guarded(schedulerPlace, [] {
        for (int FRANum = 0; FRANum < scheduler().MaxFRA(); ++FRANum) {
            if (FraDriver *driver = scheduler().unit(FRANum).driver())
                driver->Show();
        }
    });
}

// Gives the first selected channel that is on no unit, provided the procedure has an analyzer
// step, otherwise -1. The procedure is examined only once such a channel is found, and only once,
// because the loop returns with that answer.
extern "C" qint16 HasUnassignedFRA(const char *const *ProcName)
{
    return base::guarded<qint16>(schedulerPlace, noChannel, [&]() -> Result<qint16> {
        if (base::settings().SystemType == systemWithoutAnalyzers)
            return noChannel;
        for (qint16 channel = 0; channel < base::channelCount(); ++channel) {
            if (base::stateOf(channel) == records::ChannelState::Selected && !placeOf(channel))
                return start::hasAnalyzerStep(platform::trim(platform::fromAnsi(base::required(ProcName))))
                    .map([&](bool has) { return has ? channel : qint16(noChannel); });
        }
        return noChannel;
    });
}

// The number is that of QueueStatus, so 3 is a suspended entry; -1 means that the channel is on no
// unit.
extern "C" qint16 FRATestChanStat(qint32 Chan)
{
    return base::guarded<qint16>(schedulerPlace, withoutMuxChannel, [&] {
        const Place place = placeOf(qint16(Chan));
        return qint16(place ? int(place.entry().Status) : withoutMuxChannel);
    });
}

extern "C" qint16 FRATestChanProblem(qint32 Chan)
{
    return base::guarded<qint16>(schedulerPlace, withoutMuxChannel, [&] {
        const Place place = placeOf(Chan);
        return qint16(place ? int(place.entry().Problem) : withoutMuxChannel);
    });
}

extern "C" const char *FRATestChanProblemTxt(qint32 Chan)
{
    // The bytes are kept in the scheduler because the caller gets a bare pointer; the next call
    // replaces them. A channel on no unit has the code -1 and so the text "Unknown -1".
    return base::guarded<const char *>(schedulerPlace, "", [&] {
        return (scheduler().exportedText = platform::toAnsi(problemText(FRATestChanProblem(Chan))))
            .constData();
    });
}

// The entry becomes Left, so a later ClearQueue() remembers that this visit is over and
// AddToQueue() won't measure it again.
extern "C" void LeaveFRAStep(qint32 Chan)
{
    base::guarded(schedulerPlace, [&] {
        if (base::shared().positions.has(Chan))
            link::letRun(Chan);
        scheduler().SuspendOrStopFRA(Chan, QueueStatus::Left);
    });
}

// The entry is suspended first, which stops the analyzer if it has the cell. The stop command to
// the channel follows only when its mode is no longer NeedsPc; during the step itself no such
// command is sent.
extern "C" void SuspendFRAStep(qint32 Chan)
{
    base::guarded(schedulerPlace, [&] {
        if (base::shared().positions.has(Chan)) // the queue forgets it when the board is reset
            link::keepStanding(Chan);
        scheduler().SuspendOrStopFRA(Chan, QueueStatus::Suspended);
        // The channel's state shows the step for a moment after its end.
        if (base::shared().status.has(Chan)
            && records::modeOf(base::shared().status[Chan]) != records::Mode::NeedsPc)
            link::stopChannel(Chan, link::Until::Resumed);
    });
}

} // namespace engine::instruments
