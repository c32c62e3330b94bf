#include "engine/base/timing/maintimer.h"

#include "engine/base/state/callbacks.h"

#include "platform/messages.h"
#include "platform/time/ticker.h"

namespace engine::base {
namespace {

Q_LOGGING_CATEGORY(lcMainTimer, "trevik.engine.maintimer")

constexpr std::chrono::milliseconds dueTime(100);
constexpr std::chrono::milliseconds period(25);

struct MainTimer {
    std::optional<platform::Ticker> ticker;
    bool running = false;
    int holds = 0;
    bool hasStarted = false;
    bool showingFailure = false;
};

constinit UnitOf<MainTimer> mainTimer;

// One box at a time: the next tick will most likely fail in the same way.
void showFailure(const QString &text)
{
    if (!mainTimer.isLoaded() || std::exchange(mainTimer->showingFailure, true))
        return;
    qCWarning(lcMainTimer).noquote() << "A tick failed:" << text;
    platform::notify({.text = text, .severity = platform::Severity::Error}, [] {
        if (mainTimer.isLoaded())
            mainTimer->showingFailure = false;
    });
}

void MainTimerTimer()
{
    if (mainTimer->running || MainTimerHold())
        return;
    mainTimer->running = true;
    try {
        frontEnd().MainTimerVB();
    } catch (const std::exception &error) {
        showFailure(QString::fromUtf8(error.what()));
    } catch (...) {
        showFailure("Unknown exception.");
    }
    if (mainTimer.isLoaded()) // the front end may have shut down within the tick
        mainTimer->running = false;
}

} // namespace

Unit &mainTimerUnit()
{
    return mainTimer;
}

bool MainTimerHold()
{
    return mainTimer->holds > 0;
}

bool hasMainTimerStarted()
{
    return mainTimer->hasStarted;
}

HeldMainTimer::HeldMainTimer()
{
    ++mainTimer->holds;
}

HeldMainTimer::~HeldMainTimer()
{
    if (mainTimer.isLoaded())
        --mainTimer->holds;
}

extern "C" void MainTimerEnabled(qint16 enabled)
{
    if (!mainTimer.isLoaded() || (enabled != 0) == mainTimer->ticker.has_value())
        return;
    if (enabled == 0) {
        mainTimer->ticker.reset();
        return;
    }
    try {
        mainTimer->ticker.emplace(dueTime, period, MainTimerTimer);
        mainTimer->hasStarted = true;
    } catch (const std::exception &error) {
        qCCritical(lcMainTimer) << "The main timer could not be started:" << error.what();
    }
}

} // namespace engine::base
