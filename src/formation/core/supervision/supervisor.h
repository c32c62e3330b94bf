#pragma once

#include "formation/core/files/trayfiles.h"
#include "formation/core/formationsystem.h"
#include "formation/core/supervision/checks.h"
#include "formation/core/supervision/launches.h"
#include "formation/core/supervision/outputs.h"
#include "formation/core/supervision/testerlink.h"
#include "formats/formation/formationfile.h"
#include "records/channelstate.h"

#include <chrono>
#include <list>
#include <set>

namespace formation {

// The supervision's way to the others. No call waits.
struct SupervisionPorts {
    std::function<void(const SystemState &)> publish;
    std::function<void(const QString &)> log;
    std::function<void(TrayPlace, int seconds)> contactsMove;
    std::function<void(int board, BoardOutput)> outputSent;
    using Work = std::function<void()>;
    std::function<void(Work)> toFiles; // runs on the file thread, in order
    std::function<void(Work)> toSupervision;
};

// Watches the cells and carries out the commands. Owns the state of all trays; used by one thread.
class Supervisor
{
public:
    using Clock = std::chrono::steady_clock;

    // `state` has the layout's trays with what was found of their runs.
    Supervisor(TesterLink tester, SupervisionPorts ports, const TShellSettings &settings,
               std::vector<ChannelConfig> configs, SystemState state);

    void tick(Clock::time_point now); // several times a second
    void UpdateStatus();              // one look at every cell

    void setSettings(const TShellSettings &settings);
    void setTester(const TShellSettings &read, std::vector<ChannelConfig> configs); // after its restart
    // First the layout is accepted; no tray starts from then on until it is set, or given up.
    Result<void> acceptLayout(const formats::TSystemLayout &layout);
    void setLayout(const formats::TSystemLayout &layout, std::vector<ChannelConfig> configs,
                   const std::vector<ActiveTray> &active = {});
    void keepLayout() { m_isLayoutChanging = false; }

    void suspend(const Target &target); // by somebody
    void resume(const Target &target, bool all);
    void stop(const Target &target);

    bool prepareStart(TrayPlace place);
    void start(TrayPlace place, const TrayStart &start, const std::function<void(StartOutcome)> &done);

    // Watches trays that ran before. What a shell that ended too early has left to start waits for a resume.
    void takeRuns(const std::vector<ActiveTray> &active);

    void mark(const std::vector<FormationSystem::Mark> &marks);
    void clearFaults(const std::vector<int> &channels);

    void SetDigOut(int board, BoardOutput output);
    void raise(memshare::Flag flag) { m_tester.raise(flag); }

private:
    static constexpr std::chrono::seconds timeToRest{10}, timeToAnswer{30};

    // A tray whose contacts move, and what waits for them.
    struct TrayWork {
        std::optional<Clock::time_point> closesBy; // once the board's other trays are known
        std::optional<Clock::time_point> contactsReady;
        bool opens = false;         // once its cells rest
        bool hasNewCurrent = false; // in a cell that the tester didn't show as running before
        Clock::time_point patience{};
        Clock::time_point resumesBy{}; // the latest
        std::vector<int> toResume;     // once they are closed
        std::vector<CellStart> toStart;
        std::set<int> toRest;    // of those, suspended meanwhile
        bool isStarting = false; // its formation file is being written
        bool isHeld = false;     // suspended before its cells could start
        bool isStopped = false;  // the same, stopped
        bool isCleared = false;  // though the tester may still show its cells as completed
    };
    enum class Faults { Kept, Cleared }; // until their tray is stopped
    // A stop whose data are not all copied yet.
    struct Stop {
        std::vector<int> channels; // in ascending order
        std::vector<int> running;  // to be copied once they rest
        int copying = 0;           // tasks of the file thread
        bool hasFailed = false;
        Clock::time_point patience;
        Clock::time_point answersBy; // a tester that has just started
        std::vector<TrayPlace> trays;
        Faults faults;
    };

    std::vector<int> channelsOf(const Target &target) const { return m_state.channelsOf(target); }
    std::vector<size_t> traysOf(const Target &target) const; // none for a single channel
    std::optional<size_t> indexOf(TrayPlace place) const;
    Cell &cell(int channel) { return m_state.cells[size_t(channel)]; }
    bool canRun(int channel) const;
    bool canGoOn(int channel) const;

    void beat();
    void lookAt(size_t tray, bool powerFail);
    void findContacts();
    void restoreContacts(size_t tray, bool hasNewCurrent);
    void readSwitch(Tray &tray) const;
    void SafetySuspend(size_t tray, const std::vector<int> &beyondLimits,
                       const std::vector<int> &endedByFault);

    void suspendTrays(const Target &target);
    void markAsAlone(const Target &target);
    void forgetResumed();
    void suspendChannels(const std::vector<int> &channels);
    void resumeChannels(const std::vector<int> &channels);
    void stopChannels(const std::vector<int> &channels, std::vector<TrayPlace> trays, Faults faults);
    bool areClosed(size_t tray) const;
    void runWithContacts(size_t tray);
    void closeContacts(size_t tray);
    std::chrono::seconds timeToMove() const;
    void waitForContacts(size_t tray);
    bool awaitsContacts(size_t tray) const;
    bool isOutputKnown(size_t tray) const;
    bool isLaunching(size_t tray) const;
    bool isResuming(size_t tray);
    bool mustStayClosed(size_t tray);
    bool hasCell(size_t tray, ChannelState state) const;
    void actOnReadyContacts(size_t tray);
    void run(size_t tray);
    void startCells(size_t tray);
    void started(TrayPlace place, TrayRun run, std::vector<CellStart> cells);
    void hold(TrayPlace place, std::vector<CellStart> cells);

    void copyStopped();
    void copied(Stop &stop, int channel, const Result<void> &copy);
    void endStop(const Stop &stop);
    bool isUnknown(int channel) const;
    bool isBeingStopped(TrayPlace place) const;
    bool isBeingStopped(int channel) const;
    void FinalizeFormFile(size_t tray);

    void askForUnformed();

    TrayOutputs outputsOf(const Tray &tray) const;
    void keepSharedContacts(size_t tray);
    void sendIf(bool hasChanged, int board);
    void SetFormStatus(size_t tray);
    std::vector<formats::TFormCellStatus> cellStatusOf(const Tray &tray) const;
    void storeChannels(const QString &file, bool Cell::*mark);
    void storeMarks();
    void publish() { m_ports.publish(m_state); }

    TesterLink m_tester;
    SupervisionPorts m_ports;
    TShellSettings m_settings;
    std::vector<ChannelConfig> m_configs;
    std::vector<CellLimits> m_limits; // by channel
    SystemState m_state;
    bool m_isLayoutChanging = false;
    std::vector<TrayWork> m_work; // by tray, as in m_state
    std::list<Stop> m_stops;
    Launches m_launches;
    Clock::time_point m_now{};
    Clock::time_point m_restBy{}; // those that were suspended by themselves
    Clock::time_point m_nextPass{}, m_nextBeat{}, m_nextStartCheck{};
};

} // namespace formation
