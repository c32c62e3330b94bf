#include "engine/start/channel/latetests.h"

#include "engine/base/events/guard.h"
#include "engine/base/recording/datapaths.h"
#include "engine/base/state/channelnumbers.h"
#include "engine/base/state/shared.h"
#include "engine/base/stores/procstore.h"
#include "engine/base/stores/runningsteps.h"
#include "engine/base/timing/clocks.h"
#include "engine/link/commands/shellstatus.h"
#include "engine/link/supervision/channelstate.h"
#include "engine/link/supervision/handover/unknownprocedures.h"
#include "engine/link/vocabulary.h"
#include "engine/start/channel/lostplace.h"
#include "engine/start/channel/takeup.h"
#include "engine/start/events.h"
#include "engine/start/files/storedprocedure.h"
#include "records/position.h"
#include "records/suspending.h"

namespace engine::start {
namespace {

using base::shared;
using enum records::ChannelState;

struct LateTest {
    records::FilePointer header;
    records::chInfoType published; // by the last run
    bool isLostByBoard = false;
};

struct LateTests {
    std::map<int, LateTest> tests; // by the channel
    quint64 lastLookMs = 0;
};

constinit UnitOf<LateTests> state;

bool lacksFile(int channel)
{
    const records::VBPositionData &position = shared().positions[channel];
    return position.HdrPtr != 0 && !isLineDue(position)
           && !link::isOneOf(position.Stat, Available, Selected, Completed, Reset)
           && base::ActiveDataFileMask(channel).isEmpty();
}

// A board that holds one step doesn't know its number, and its points come before the file is back.
void enterLastStep(int channel)
{
    const records::RunningStep &known = base::runningStep(channel);
    shared().status[channel].Step = known.givenStep > 0 ? quint8(known.givenStep - 1) : known.Step;
}

// Its board has told more of it than the file, but for the number of a step that it holds alone.
Result<void> takeUpLate(int channel, const records::chInfoType &published)
{
    records::VBchInfoType &status = shared().status[channel];
    const records::VBchInfoType told = status;
    if (boardsHoldOneStep())
        status = {}; // or the file would seem to tell nothing new
    const Result<void> taken = takeUpTest(channel, published);
    if (told.test_time != 0) {
        const records::VBchInfoType found = std::exchange(status, told);
        if (told.LastFlow == 0)
            status.LastFlow = found.LastFlow;
        if (boardsHoldOneStep() && taken) {
            status.Step = found.Step;
            status.GOTO_byte1 = found.GOTO_byte1; // the last run may have given it that step
        }
    } else if (link::isOneOf(shared().positions[channel].Stat, Suspended, ShutDown)) {
        status.RF1 = told.RF1; // its board has lost it, and drives no cell
    }
    return taken;
}

} // namespace

Unit &lateTestsUnit()
{
    return state;
}

void awaitLateTests()
{
    QStringList channels;
    for (int channel = 0; channel < base::channelCount(); ++channel) {
        if (!lacksFile(channel))
            continue;
        link::channelsWithoutProcedure().insert(channel);
        takeUpMode(channel);
        if (boardsHoldOneStep())
            enterLastStep(channel);
        state->tests[channel] = {shared().positions[channel].HdrPtr, link::sharedChannelStatus(channel)};
        channels << QString::number(base::shownNumber(channel));
    }
    if (!channels.isEmpty())
        base::reportFailure(
            Place::InitChanStatDLL,
            QString("The data files of these channels are out of reach: %1. Until they are back, "
                    "the program does not watch the ends of their steps. Check the data folder.")
                .arg(channels.join(", ")));
}

void noteLostByBoard(int channel)
{
    if (const auto late = state->tests.find(channel); late != state->tests.end())
        late->second.isLostByBoard = true;
}

void takeUpLateTests()
{
    constexpr quint64 intervalMs = 1000;
    const quint64 now = base::GetTickCount64ms();
    if (state->tests.empty() || now - state->lastLookMs < intervalMs)
        return;
    state->lastLookMs = now;
    std::erase_if(state->tests, [](const auto &each) {
        const auto &[channel, late] = each;
        const bool isOver = shared().positions[channel].HdrPtr != late.header // it has another test, or none
                            || !base::procRows(channel).text.empty();         // or has been loaded since
        if (!isOver && lacksFile(channel))
            return false;
        if (!isOver)
            base::guarded(Place::InitChanStatDLL, [&] {
                return (late.isLostByBoard ? recordLostPlace(channel, late.published) : Result<void>())
                    .and_then([&] { return takeUpLate(channel, late.published); });
            });
        link::channelsWithoutProcedure().erase(channel);
        return true;
    });
}

} // namespace engine::start
