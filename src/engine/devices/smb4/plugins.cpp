#include "engine/devices/smb4/plugins.h"

#include "engine/base/events/safemessage.h"
#include "engine/base/state/shared.h"
#include "engine/devices/smb4/events.h"
#include "engine/devices/smb4/link/linkstate.h"
#include "engine/devices/smb4/setup/assignment.h"
#include "engine/exec/userlibs/scanlibraries.h"
#include "engine/watchdogs/events.h"
#include "platform/texts/text.h"
#include "records/smartbattery/smb4fields.h"

#include <QTimer>

namespace engine::devices::smb4 {
namespace {

constexpr int taskPlace = 1221;
constexpr int longestComment = 49;
enum LoadResult { Loaded = 0, NotYet = 1, LoadFailed = 2 };

void QSCITimerTimer();

struct Plugins {
    Plugins()
    {
        QSCITimer.setInterval(pluginTaskIntervalMs);
        QSCITimer.callOnTimeout([this] { guard.run(QSCITimerTimer); });
    }

    QTimer QSCITimer;
    watchdogs::TickGuard guard{taskPlace};
    std::deque<TDLLTask> tasks;
    std::map<Place, int> channelOfLibrary; // from when it is opened; the assignment may change meanwhile
};

constinit UnitOf<Plugins> state;

void unloadLibrary(Place place)
{
    if (const auto library = state->channelOfLibrary.extract(place))
        exec::QSCIOnUnLoad(library.mapped());
}

// The position keeps its plug-in: its list describes what that makes, and the battery's own values would pass
// for it. The event is the text of the one that tells why, if any was to be displayed.
void fail(Place place, const QString &event = {})
{
    changeSetup(place, [](PositionSetup &setup) {
        setup.plugin.QSCI_Loaded = false;
        setup.plugin.QSCI_NeedToLoad = true;
    });
    unloadLibrary(place);
    base::ShowSafeMessage(!event.isEmpty() ? event
                                           : QString("The QSCI DLL of SB Module %1 SB Position %2 has failed "
                                                     "and was unloaded. See the system events. The next start "
                                                     "of the program loads it again.")
                                                 .arg(place.board + 1)
                                                 .arg(place.position + 1));
}

void PrepareTask(const TDLLTask &task)
{
    const auto open = state->channelOfLibrary.find(task.place);
    if (open != state->channelOfLibrary.end() && open->second == *task.Chan)
        return;
    unloadLibrary(task.place);
    state->channelOfLibrary[task.place] = *task.Chan;
    const QString path = setupOf(task.place).plugin.QSCI_DLL_Path;
    exec::QSCIFolderAllocation(*task.Chan, path);
    if (exec::QSCICheckFile(*task.Chan, path) != 0)
        base::ShowSafeMessage("DLL is missing required functions");
}

// The result of the library, which has put an event among the displayed ones where it is above 0.
int takeListsOfLibrary(const TDLLTask &task)
{
    PositionSetup setup = setupOf(task.place);
    int result =
        exec::QSCIGetBatteryScanlist(*task.Chan, task.place.board, task.place.position, setup.batteryList);
    if (result == Loaded)
        result = exec::QSCIGetSoftwareScanlist(*task.Chan, setup.SMB4Setup);
    if (result != Loaded)
        return result;
    records::computeOffsets(setup.SMB4Setup);
    setup.plugin.QSCI_Loaded = true;
    setup.plugin.QSCI_NeedToLoad = false;
    changeSetup(task.place, [&](PositionSetup &stored) { stored = setup; });
    return Loaded;
}

void putToWork(TDLLTask &task)
{
    const auto [board, position] = task.place;
    Result<void> saved;
    if (task.draft) {
        task.draft->fields = rowsOf(setupOf(task.place).SMB4Setup, ListKind::Position);
        saved = SavePos(task.place, *task.draft);
    }
    if (!saved)
        base::ShowSafeMessage(saved.error());
    if (!task.draft || !saved) {
        StoreSMB4Setup(false);
        SendScanList(board, position, setupOf(task.place).moduleList());
    }
    StartScanning(board, position);
    if (task.loaded)
        task.loaded();
}

void HandleTaskResult(TDLLTask &task, int result)
{
    if (result != Loaded)
        watchdogs::reportForChannel(*task.Chan, {.SysEventType = base::EventType::Normal,
                                                 .SysEventID = Event::LibraryLoadError,
                                                 .P1 = LoadFailed,
                                                 .DisplayedEvent = true});
    const int outcome = result == Loaded ? takeListsOfLibrary(task) : LoadFailed;
    if (outcome == Loaded)
        putToWork(task);
    else
        fail(task.place, outcome > 0 ? base::newestSysEventText() : QString());
}

void QSCITimerTimer()
{
    if (state->tasks.empty()) {
        state->QSCITimer.stop();
        return base::ShowSafeMessage("All QSCI DLls loaded!");
    }
    TDLLTask task = std::move(state->tasks.front());
    state->tasks.pop_front();
    PrepareTask(task);
    changeSetup(task.place, [](PositionSetup &setup) {
        QString &comment = setup.plugin.QSCI_Comments;
        comment = platform::fromAnsi(platform::toAnsi(comment, longestComment));
    });
    const TQSCIPosSettings plugin = setupOf(task.place).plugin;
    if (const int result = exec::QSCIOnLoad(*task.Chan, plugin.QSCI_Comments, plugin.QSCI_DLL_Path);
        result == NotYet)
        state->tasks.push_back(std::move(task));
    else
        HandleTaskResult(task, result);
}

void forgetTaskOf(Place place)
{
    std::erase_if(state->tasks, [&](const TDLLTask &task) { return task.place == place; });
}

} // namespace

Unit &pluginsUnit()
{
    return state;
}

void QSCISetandLoadStartupTask(TDLLTask task)
{
    if (const std::vector<int> channels = channelsOn(task.place); !task.Chan && !channels.empty())
        task.Chan = channels.front();
    if (!task.Chan) // a library belongs to a channel
        return;
    forgetTaskOf(task.place);
    state->tasks.push_back(std::move(task));
    if (!state->QSCITimer.isActive())
        state->QSCITimer.start();
}

bool dropPlugin(Place place)
{
    const bool wasLoaded = setupOf(place).plugin.QSCI_Loaded;
    changeSetup(place, [](PositionSetup &setup) {
        setup.plugin.QSCI_Configured = setup.plugin.QSCI_Loaded = setup.plugin.QSCI_NeedToLoad = false;
    });
    forgetTaskOf(place);
    unloadLibrary(place);
    return wasLoaded;
}

void supervisePlugins()
{
    using Work = TSMB4PosStatus::PluginWork;
    for (int row = 0; row < std::ssize(linkState().boards) * positionsPerBoard; ++row) {
        const Place place = placeOfRow(row);
        const Work work = positionStatus(place)->takePluginWork();
        if (work == Work::Unload)
            fail(place);
        else if (work == Work::Load && setupOf(place).plugin.QSCI_NeedToLoad)
            QSCISetandLoadStartupTask({.place = place});
    }
}

void discardPluginTasks()
{
    state->QSCITimer.stop();
    state->tasks.clear();
}

} // namespace engine::devices::smb4
