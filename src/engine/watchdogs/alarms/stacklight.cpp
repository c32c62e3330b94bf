/*
 * Looks at the channels once a second and turns their troubles into lamps, a horn and a list on
 * the screen. A tick begins with all lights well, lets each troubled channel switch its board's
 * light to alarm, sends the result to both auxiliary boards and then brings the window up to date.
 * The window's button calls back into muteStackLight, which only notes the time; the next tick
 * acts on it.
 */
#include "engine/watchdogs/alarms/stacklight.h"

#include "engine/base/state/availability.h"
#include "engine/base/state/channelnumbers.h"
#include "engine/base/state/shared.h"
#include "engine/base/timing/clocks.h"
#include "engine/link/commands/outputs.h"
#include "engine/link/wire/boardtable.h"
#include "engine/watchdogs/alarms/windows.h"
#include "engine/watchdogs/events.h"
#include "records/channelstate.h"
#include "records/vocabulary.h"
#include "widgets/windows/windowslot.h"

#include <QTimer>

namespace engine::watchdogs {
namespace {

using base::settings;
using enum records::SpecialGui;

constexpr int stackLightPlace = 882;
constexpr quint64 muteMs = 600'000;
constexpr int outputGroup = 1;

enum Output : quint8 { AllWell = 1, Alarm = 2, Horn = 4 };
using TOutBytes = std::array<quint8, 2>; // of the auxiliary boards 0 and 1

struct StackLight {
    StackLight() { timer.callOnTimeout(stackLightTick); }

    QTimer timer;
    TickGuard guard{stackLightPlace};
    std::optional<quint64> MuteTime;
    widgets::WindowSlot window;
};

constinit UnitOf<StackLight> state;

const char *troubleOf(int channel)
{
    switch (base::stateOf(channel)) {
    case records::ChannelState::Problem:
        return "Problem";
    case records::ChannelState::PowerFail:
        return "Power fail";
    case records::ChannelState::NoController:
        return "No controller";
    default:
        return nullptr;
    }
}

// With a light per two boards, boards 0 and 1 share light 0, and 2 and 3 share light 1. Board 4
// would get light 2, which has no output: its channels are still listed, but switch no lamp.
std::size_t lightOf(int board)
{
    return settings().Special_GUI == OneLight            ? 0
           : settings().Special_GUI == LightPerTwoBoards ? board / 2
                                                         : board;
}

void tick()
{
    TOutBytes outputs{AllWell, AllWell};
    QStringList lines;
    for (int board = 0; board < settings().Channel_Controller_Boards; ++board) {
        for (const int channel : link::channelsOf(board)) {
            const char *trouble = troubleOf(channel);
            if (!trouble)
                continue;
            lines << QString("Channel %1: %2").arg(base::shownNumber(channel)).arg(trouble);
            if (lightOf(board) < outputs.size())
                outputs[lightOf(board)] = Alarm | Horn;
        }
    }

    // Once all lights are well the muting ends, so that the next trouble is heard even within the
    // ten minutes. Trouble that joins an existing one stays muted.
    if (outputs == TOutBytes{AllWell, AllWell})
        state->MuteTime.reset();
    // Muting takes away the horn alone: Alarm | Horn is 6 and goes out as 2, so the lamp stays on.
    const bool muted = state->MuteTime && base::GetTickCount64ms() - *state->MuteTime < muteMs;
    for (int board = 0; board < int(outputs.size()); ++board)
        link::SendAuxDigitalOutputs(board, outputGroup,
                                    {quint8(outputs[board] & ~(muted ? Horn : 0)), 0, 0, 0});

    if (!lines.isEmpty() && !state->window.isVisible())
        state->window.open([] { return new TDravmotForm(muteStackLight); }, Qt::NonModal);
    // Also runs with an empty list, which is what lets the operator close the window.
    if (auto *window = state->window.window<TDravmotForm>())
        window->showProblems(lines);
}

} // namespace

Unit &stackLightUnit()
{
    return state;
}

void InitStackLight()
{
    // Relies on the light settings having consecutive values from LightPerBoard to OneLight.
    if (settings().Special_GUI >= LightPerBoard && settings().Special_GUI <= OneLight)
        state->timer.start(std::chrono::seconds(1));
}

void stackLightTick()
{
    state->guard.run(tick);
}

void muteStackLight()
{
    state->MuteTime = base::GetTickCount64ms();
}

} // namespace engine::watchdogs
