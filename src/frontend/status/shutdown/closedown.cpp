#include "frontend/status/shutdown/closedown.h"

#include "frontend/startup/engine/dll.h"
#include "frontend/startup/engine/events.h"
#include "frontend/startup/engine/mainloop.h"
#include "frontend/startup/engine/startdump.h"
#include "frontend/startup/remote/shelllink.h"
#include "frontend/startup/state/channelcells.h"
#include "platform/messages.h"

namespace frontend {
namespace {

constexpr int closeDownPlace = 720;
constexpr int closeFiles = 2;
enum Event { ProgramStopped = 29, SafetyMessageShown = 227, SafetyMessageClosed = 228 };

void closeShellLink()
{
    FlushShellMem();
    RaiseShellAlarm(ShellAlarm::ShuttingDown);
    CloseShellMem();
}

void tellOfSafetyShutdown()
{
    const bool tooManyEvents = state().EngineRequests & records::ShutDownAfterTooManyEvents;
    if (!tooManyEvents && !(state().EngineRequests & records::ShutDownAfterFatalError))
        return;
    const QString text =
        tooManyEvents
            ? QString("The system has been shut down for safety. More than  %1 events per hour have been "
                      "generated. Please consult your local Trevik agent for help.")
                  .arg(settings().EventsRateThreshold)
            : "The system has been shut down for safety due to a fatal error.  Please consult Trevik "
              "Customer Service for help.";
    reportEvent({.type = 0, .code = SafetyMessageShown});
    if (!mainLoop().endsForTheSystem)
        platform::ask({.text = text, .title = "WARNING!"});
    reportEvent({.type = 0, .code = SafetyMessageClosed, .p2 = tooManyEvents ? 0 : 1});
}

} // namespace

void closeDown()
{
    void (*const steps[])() = {
        [] { dll::CloseSMB4(); },
        [] { dll::CloseCAN(); },
        [] { dll::CloseTvkNet(); },
        [] { dll::StopFiringControl(); },
        closeShellLink,
        [] { reportEvent({.type = 1, .code = ProgramStopped}); },
        stopPolling,
        [] { dll::CloseLAN(); },
        [] { dll::FlushCloseDataFile(allChannels, closeFiles); },
        removeStartDump,
        [] { dll::CleanUpAddDetailFiles(); },
        [] { dll::MainTimerEnabled(0); },
        tellOfSafetyShutdown,
        endProgram,
    };
    for (const auto step : steps)
        guarded(closeDownPlace, step);
}

} // namespace frontend
