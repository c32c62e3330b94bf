/*
 * Builds one unit with its driver for each analyzer in the settings, and maps the test channels to
 * the multiplexer inputs of those units. A timer then ticks the units, and a call about a channel
 * looks up its place and goes to the unit found there, or does nothing when it has none. The
 * places point into m_units and the drivers refer to m_settings, so places, units and settings
 * must be dropped in that order. Close keeps to it, and Init calls Close first, so it can be
 * repeated.
 */
#include "engine/instruments/scheduler/scheduler.h"

#include "engine/api/link.h"
#include "engine/base/events/guard.h"
#include "engine/base/events/safemessage.h"
#include "engine/base/state/availability.h"
#include "engine/base/state/shared.h"
#include "engine/link/supervision/handover/waitingsteps.h"
#include "engine/link/vocabulary.h"
#include "platform/oneof.h"
#include "platform/texts/text.h"
#include "records/vocabulary.h"

namespace engine::instruments {
namespace {

using namespace std::chrono_literals;

constinit UnitOf<TFRAForm> state;

void tell(const QString &sentence)
{
    base::reportFailure(schedulerPlace, sentence);
    base::ShowSafeMessage(sentence);
}

} // namespace

Unit &schedulerUnit()
{
    return state;
}

TFRAForm &scheduler()
{
    return *state;
}

TFRAForm::TFRAForm()
{
    Timer.callOnTimeout([this] { base::guarded(schedulerPlace, [this] { TimerTimer(); }); });
}

void TFRAForm::Init(const DriverMaker &makeDriver)
{
    Close();
    Result<FraSettings> loaded = loadFraSettings();
    if (!loaded)
        return tell(loaded.error() + " No FRA can be used.");
    m_settings = std::move(*loaded);
    for (int FRANum = 0; const TFRASettings &each : m_settings.FRASettings) {
        std::unique_ptr<FraDriver> driver;
        base::guarded(schedulerPlace, [&] { driver = makeDriver(m_settings, FRANum); });
        // A unit without a driver is added all the same, so that the numbers of the later units
        // still match their settings.
        m_units.emplace_back(FRANum++, each, std::move(driver));
    }
    loadWiring();
    if (MaxFRA() == 0)
        return;
    Timer.start(base::paced(1s));

    // The program may have ended in the middle of a measurement.
    for (int channel = 0; channel < base::channelCount(); ++channel) {
        if (!GetMuxChan(channel))
            continue;
        m_startUp.pause(1ms).then([this, channel] {
            // The place is looked up again because the wiring may have changed since this step was
            // queued. A channel whose entry has come into use meanwhile is left alone.
            if (const Place place = GetMuxChan(channel); !place || !place.unit->holds(place.MuxChan))
                SetIsoRelay(channel, records::wordTrue);
        });
    }
}

void TFRAForm::loadWiring()
{
    const Result<Assignment> loaded = loadAssignment(m_settings, base::channelCount());
    if (!loaded)
        return tell(loaded.error() + " No channel is assigned to an FRA.");
    assign(*loaded);
    base::guarded(schedulerPlace, [&] { return SaveFRAAssignment(*loaded); });
}

void TFRAForm::Close()
{
    // The timer and the queued start-up steps both call into this object, so they end before the
    // units go.
    Timer.stop();
    m_startUp.clear();
    m_places.clear();
    for (const FraUnit &each : m_units) {
        if (each.driver())
            base::guarded(schedulerPlace, [&] { each.driver()->CloseIt(); });
    }
    m_units.clear();
    m_settings = {};
}

void TFRAForm::TimerTimer()
{
    // Worked out once for the whole round: a unit that begins to hold the others back during its
    // own tick affects them from the next round on.
    const bool mayStart = std::ranges::none_of(
        m_units, [](const FraUnit &each) { return each.driver() && each.driver()->holdsBackAllUnits(); });
    for (FraUnit &each : m_units)
        each.tick(mayStart);
}

TFRAForm::Place TFRAForm::GetMuxChan(int Chan) const
{
    return Chan >= 0 && Chan < std::ssize(m_places) ? m_places[Chan] : Place();
}

Assignment TFRAForm::assignment() const
{
    Assignment assignment(m_units.size());
    for (const FraUnit &each : m_units) {
        // Unassigned entries are copied too, so that a position in the row remains the number of
        // the multiplexer input.
        for (const TFRAQueue &entry : each.queue())
            assignment[entry.FRANum].push_back(entry.TestChan);
    }
    return assignment;
}

// Of several places for one channel, the last unit's first counts.
void TFRAForm::assign(const Assignment &assignment)
{
    m_places.assign(base::channelCount(), {});
    for (int FRANum = 0; FRANum < MaxFRA(); ++FRANum) {
        FraUnit &each = m_units[FRANum];
        // Counting down lets the lowest input write its place last. With channel 5 at inputs 2 and
        // 6 of unit 0 and at 1 and 3 of unit 1, it ends at input 1 of unit 1.
        for (int MuxChan = each.settings().MUXChans - 1; MuxChan >= 0; --MuxChan) {
            each.assign(MuxChan, assignment.at(FRANum).at(MuxChan));
            // Read back from the queue, since an entry in use keeps its old channel and the place
            // must follow that one.
            if (const int channel = each.queue()[MuxChan].TestChan; channel != notAssigned)
                m_places.at(channel) = {&each, MuxChan};
        }
    }
}

void TFRAForm::SuspendOrStopFRA(int Chan, QueueStatus next)
{
    if (const Place place = GetMuxChan(Chan))
        place.unit->SuspendOrStopFRA(place.MuxChan, next);
}

void TFRAForm::ResumeFRA(int Chan)
{
    if (const Place place = GetMuxChan(Chan))
        place.unit->ResumeFRA(place.MuxChan, platform::trim(link::currentStepRow(Chan).Value));
}

void TFRAForm::IntializeSuspendStatus()
{
    for (int channel = 0; channel < base::channelCount(); ++channel) {
        const Place place = GetMuxChan(channel);
        if (!place || place.unit->holds(place.MuxChan))
            continue;
        // An entry not in use gets its status from the channel alone: one that stands at an FRA or
        // EDA step waits to be resumed.
        const bool standsAtStep =
            base::stateOf(channel) != records::ChannelState::Available
            && platform::isOneOf(platform::trim(link::currentStepRow(channel).SType), u"FRA", u"EDA");
        place.unit->restore(place.MuxChan, standsAtStep ? QueueStatus::Suspended : QueueStatus::Idle);
    }
}

void TFRAForm::followChannel(int Chan)
{
    const Place place = GetMuxChan(Chan);
    const records::Mode mode = records::modeOf(base::shared().status[Chan]);
    if (!place || (mode == records::Mode::NeedsPc && StepVisit::of(Chan) == place.entry().visit))
        return;
    // Stopping and forgetting don't happen in the same call: the visit is forgotten by a later one
    // that finds the entry idle.
    if (place.entry().Status != QueueStatus::Idle)
        SuspendOrStopFRA(Chan, QueueStatus::Idle);
    else if (link::runs(mode) || mode == records::Mode::EndOfProcedure) // and has not just been reset
        place.unit->forgetVisit(place.MuxChan);
}

} // namespace engine::instruments
