/*
 * Takes channels for maintenance, drives them and brings them back to rest. takeChannel checks the
 * channel, notes its driver in holds and enters it in underMaintenance, which the rest of the code
 * here asks to tell a taken channel from others. A run then queues prepareChannel, calls
 * driveChannel or holdAtZero and asks checkStillDriven in between. haltChannel sends the stop at
 * once and leaves the remaining steps to the channel's own halting sequence, whose last step is
 * the release.
 */
#include "engine/calibration/channel/maintenance.h"

#include "engine/api/start.h"
#include "engine/base/recording/datafiles.h"
#include "engine/base/state/arrays.h"
#include "engine/base/state/availability.h"
#include "engine/base/state/channelnumbers.h"
#include "engine/base/state/shared.h"
#include "engine/link/commands/commands.h"
#include "engine/link/commands/standstill.h"
#include "engine/link/vocabulary.h"
#include "platform/bytes.h"

#include <QDeadlineTimer>

namespace engine::calibration {
namespace {

using namespace std::chrono_literals;
using base::shared;
using base::stateOf;
using records::ChannelState;

// The driver counts only while the channel is under maintenance or being halted. The defaults
// describe an idle channel, so an entry made by merely looking one up does no harm.
struct Hold {
    Driver driver = Driver::Hand;
    Sequence halting;
};

struct State {
    // A channel that is still driven when the engine ends gets at least its stop.
    ~State()
    {
        // Only the stop goes out here, because the queued rest and terminate steps are destroyed
        // together with holds.
        for (const int channel : base::arrays().underMaintenance)
            link::stopChannel(channel, link::Until::NextStart);
    }

    std::map<int, Hold> holds; // an entry outlives its use, which ends inside its own sequence
};
constinit UnitOf<State> state;

tl::unexpected<QString> refusal(const char *sentence, int channel)
{
    return failure(QString(sentence).arg(base::shownNumber(channel)));
}

// Shared by the halt and the preparation of a run. The pause keeps the terminate half a second
// behind the rest, and the steps end only when the channel is idle or the wait runs out.
void restAndTerminate(platform::Sequence &steps, int channel)
{
    steps.then([channel] { link::SendMaintRest(channel); }).pause(500ms);
    steps.then([channel] { link::terminateTest(channel, link::Afterwards::Available); });
    awaitIdle(steps, channel);
}

// Both sides must be by hand: the one who asks and the one whose drive is being halted.
bool mayCutHaltShort(int channel, Driver driver)
{
    return driver == Driver::Hand && state->holds[channel].driver == Driver::Hand;
}

} // namespace

Unit &maintenanceUnit()
{
    return state;
}

Result<void> checkHoldsNoTest(int channel)
{
    using enum ChannelState;
    // In a state such as PowerFail it would be driven without becoming Active, and so without the audit.
    const bool isOwn =
        base::isUnderMaintenance(channel) && link::isOneOf(stateOf(channel), Active, Suspended, Problem);
    // An active data file refuses the channel in any state, even one that is under maintenance.
    if (base::hasActiveDataFile(channel) || (stateOf(channel) != Available && !isOwn))
        return refusal("Channel %1 is not Available. Choose another channel.", channel);
    return {};
}

Result<void> checkCanTake(int channel, Driver driver)
{
    if (base::arrays().startsAreHeld)
        return refusal("Channel %1 cannot be run while the tester is shutting down.", channel);
    // Comes before the question of who drives it, since a channel stays under maintenance until
    // its halt is over and would otherwise be reported as run from another window.
    if (isBeingHalted(channel) && !mayCutHaltShort(channel, driver))
        return refusal("Channel %1 is still being stopped. Try again in a moment.", channel);
    // A channel driven by hand passes, for either kind of driver; one driven by a run does not.
    if (base::isUnderMaintenance(channel) && state->holds[channel].driver != Driver::Hand)
        return refusal("Channel %1 is being run from another window.", channel);
    return checkHoldsNoTest(channel);
}

Result<void> takeChannel(int channel, Driver driver)
{
    return checkCanTake(channel, driver).map([&] {
        // Steps left from a halt would rest, terminate and release the channel under its new
        // driver.
        state->holds[channel].halting.clear();
        state->holds[channel].driver = driver;
        base::arrays().underMaintenance.insert(channel);
        link::letRun(channel);
    });
}

void releaseChannel(int channel)
{
    base::arrays().underMaintenance.erase(channel);
}

void haltChannel(int channel)
{
    // A second call during a halt must not queue the same steps again.
    if (!base::isUnderMaintenance(channel) || isBeingHalted(channel))
        return;
    link::stopChannel(channel, link::Until::NextStart);
    Sequence &steps = state->holds[channel].halting;
    restAndTerminate(steps.pause(1s), channel);
    // Released last, so that checkCanTake goes on refusing a run until the channel has come to
    // rest.
    steps.then([channel] { releaseChannel(channel); });
}

bool isBeingHalted(int channel)
{
    return !state->holds[channel].halting.isIdle();
}

void prepareChannel(platform::Sequence &steps, int channel)
{
    steps.then([channel] { SendFWPowerSafetyDLL(channel); }).pause(20ms);
    restAndTerminate(steps, channel);
}

// A status from before a terminate makes the channel Active again for a moment.
void awaitIdle(platform::Sequence &steps, int channel)
{
    // Shared, because the steps run after this function has returned. The 2 seconds are set inside
    // a step, so they begin when the steps before it are done and not when this is queued.
    const auto limit = std::make_shared<QDeadlineTimer>();
    steps.then([limit] { limit->setRemainingTime(2s); }).until([channel, limit] {
        return limit->hasExpired()
               || (link::modeOf(shared().status[channel]) == link::Mode::Idle
                   && stateOf(channel) == ChannelState::Available);
    });
}

void driveChannel(int channel, int range, Direction direction, Control control, quint16 word)
{
    ChMaint_GO(channel, range, records::wordBool(direction == Direction::Charge), int(control), word);
}

void holdAtZero(int channel, int range, Direction direction)
{
    // On this system type the direction passed in is ignored and the channel is driven as Charge.
    if (base::settings().SystemType == 7)
        driveChannel(channel, range, Direction::Charge, Control::VoltageInput, 0);
    else
        driveChannel(channel, range, direction, Control::ConstantOutput, 0);
}

Result<void> checkStillDriven(int channel)
{
    if (base::arrays().startsAreHeld)
        return failure("The tester is shutting down.");
    // Available passes as well, since a channel just taken is not Active yet. Suspended and
    // Problem, which checkHoldsNoTest accepts for a channel under maintenance, end a run here.
    if (link::isOneOf(stateOf(channel), ChannelState::Available, ChannelState::Active))
        return {};
    return failure(QString("Channel %1 has left the run: %2.")
                       .arg(base::shownNumber(channel))
                       .arg(link::stateLook(stateOf(channel)).name.trimmed()));
}

RawWords rawWordsOf(int channel)
{
    // Reads the bytes from test_time on as three 16-bit words, so the order of the members of
    // RawWords decides which is which.
    return platform::valueAt<RawWords>(platform::bytesOf(shared().status[channel]),
                                       offsetof(records::VBchInfoType, test_time));
}

} // namespace engine::calibration
