#include "engine/customer/vesk/screen.h"

#include "engine/base/events/safemessage.h"
#include "engine/base/state/shared.h"
#include "engine/customer/places.h"
#include "engine/customer/vesk/login.h"
#include "engine/customer/vesk/measuring.h"
#include "engine/customer/vesk/outputs.h"
#include "engine/customer/vesk/stores.h"
#include "engine/customer/vesk/testconfig.h"
#include "engine/customer/vesk/windows/veskform.h"
#include "engine/watchdogs/events.h"
#include "records/system.h"
#include "records/vocabulary.h"

namespace engine::customer::vesk {
namespace {

constexpr quint16 showMainWindows = 0, hideMainWindows = 3;

struct Screen {
    Screen() { Timer.callOnTimeout(screenTick); }

    Station station;
    QTimer Timer;
    watchdogs::TickGuard guard{Place::VeskTick};
    bool hasReadFiles = false;
    bool BlinkON = false;
    widgets::WindowSlot window;
};

constinit UnitOf<Screen> state;

bool isVesk()
{
    return base::settings().Special_GUI == records::VeskGui;
}

// Each is written back with all its keys.
void readFiles(Station &station)
{
    const Result<void> outcomes[] = {LoadTestSetup().and_then([&](std::vector<TTestConfig> entries) {
                                         station.TestConfig = std::move(entries);
                                         return StoreTestSetup(station.TestConfig);
                                     }),
                                     LoadSetup(station.SetupData).and_then([&] {
                                         hashOlderPasswords(station.SetupData);
                                         return StoreSetup(station.SetupData);
                                     }),
                                     LoadStatus(station).and_then([&] { return StoreStatus(station); })};
    for (const Result<void> &outcome : outcomes) {
        if (!outcome)
            base::ShowSafeMessage(outcome.error());
    }
}

bool showsFrontEnd(const Station &station)
{
    return station.AdminMode == Mode::Administrator
           || (station.AdminMode == Mode::Engineering && station.SetupData.EngAccess);
}

void tick()
{
    Station &station = state->station;
    station.PendingStop = std::max(station.PendingStop - 1, 0);
    state->BlinkON = !state->BlinkON;
    if (!isVesk()) {
        state->Timer.stop();
        state->window.close();
        *base::shared().windowRequest = showMainWindows;
        return;
    }
    if (!std::exchange(state->hasReadFiles, true)) {
        readFiles(station);
        for (int channel = 0; channel < std::min(channelCount, base::channelCount()); ++channel)
            takeUpOutputs(station, channel);
    }
    *base::shared().windowRequest = showsFrontEnd(station) ? showMainWindows : hideMainWindows;
    if (!state->window.isVisible())
        state->window.open([&] { return new TVESKForm(station); }, Qt::NonModal);
    if (auto *window = state->window.window<TVESKForm>())
        window->tick(state->BlinkON);
    if (base::channelCount() >= channelCount) {
        updatePassSignals(station);
        SendGroupOutputs(station, state->BlinkON ? 0 : channelsPerGroup);
    }
}

} // namespace

Unit &screenUnit()
{
    return state;
}

Station &station()
{
    return state->station;
}

void startScreen()
{
    state->Timer.start(std::chrono::seconds(1));
}

void screenTick()
{
    state->guard.run(tick);
}

void ProcessChanStat(int Chan, bool IsDP)
{
    if (IsDP && Chan < channelCount && isVesk())
        followDataPoint(state->station, Chan, records::VBchInfoType(base::shared().status[Chan]));
}

} // namespace engine::customer::vesk
