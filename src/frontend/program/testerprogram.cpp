/*
 * Brings the tester program up, runs its main loop and takes it down again. startUp() goes through
 * its steps in a fixed order, and the first four can end the start; later ones rely on the engine,
 * the locks, the settings and the shell memory that these set up. run() then puts the main loop
 * inside Qt's event loop, and the destructor releases window, engine and shell memory. The splash
 * window and the start dump follow the progress until the main window is shown.
 */
#include "frontend/program/testerprogram.h"

#include "controls/declarations.h"
#include "formats/rootconfig.h"
#include "frontend/maintenance/users/rights.h"
#include "frontend/startup/boards/autodisplay.h"
#include "frontend/startup/config/systemsetup.h"
#include "frontend/startup/engine/binding.h"
#include "frontend/startup/engine/callbacks.h"
#include "frontend/startup/engine/dll.h"
#include "frontend/startup/engine/events.h"
#include "frontend/startup/engine/mainloop.h"
#include "frontend/startup/engine/startdump.h"
#include "frontend/startup/operator/alerts.h"
#include "frontend/startup/remote/shelllink.h"
#include "frontend/startup/state/channelcells.h"
#include "frontend/status/shutdown/shutdown.h"
#include "frontend/status/window/mainstatus.h"
#include "frontend/status/window/splash.h"
#include "platform/files/files.h"
#include "platform/uithread.h"

#include <QApplication>

namespace frontend {
namespace {

using platform::InstanceLock;

constexpr int controlsVersion = 5;
constexpr int secondInstanceChannels = 8;
constexpr int startMark = 15; // the fourth number of the start's events

enum Event { AlreadyRunning = 1, ProgramStarted = 27, EngineStarted = 41 };

void checkControlsLibrary()
{
    // Another version is only reported; the start goes on.
    if (const int found = controls::DeclarationsX("DeclarationsX").TvkTest32XVersion();
        found != controlsVersion) {
        platform::notify(
            {QString("Wrong version of TvkTest32.OCX.\n\rVersion %1 required. TvkTest32.OCX is version %2")
                 .arg(controlsVersion)
                 .arg(found)});
    }
}

// False when another program holds it, which the operator is told. `subject` is what both would work on.
bool take(std::optional<InstanceLock> &held, const Result<std::optional<InstanceLock>> &lock,
          const QString &subject)
{
    // The lock could not be tried, which is not the same as being held elsewhere: that comes as a
    // success with an empty optional. Here `held` stays as it was, and the start goes on without a
    // lock.
    if (!lock) { // not every network drive has locks
        qWarning().noquote() << lock.error();
        return true;
    }
    held = *lock;
    if (!held)
        tell(QString("Another tester program, or Setup and Calibration, works on the %1. End that one first.")
                 .arg(subject));
    return held.has_value();
}

// Needs open shell memory. claimInstance() opens it just for this, while connectEngine() finds it
// open from loadConfiguration().
void reportSecondInstance()
{
    RaiseShellAlarm(ShellAlarm::SecondInstance);
    reportEvent({.type = 0, .code = AlreadyRunning});
}

// Qt calls exit() when the screen is lost, as at a log-out. That ends what belongs to this thread first,
// while the static objects that a stop may need are still there.
struct StopAtExit {
    ~StopAtExit()
    {
        // exit() does not unwind the stack, so ~TesterProgram does not run and GridReady is still
        // set. After a normal end the destructor has cleared it, and nothing is stopped twice.
        if (state().GridReady && !mainLoop().shuttingDown)
            stopWithoutEvents();
    }
};

} // namespace

// The splash is made here because progress() uses it from the first step on.
TesterProgram::TesterProgram(platform::ProgramVersion version)
    : m_version(version), m_splash(std::make_unique<Splash>())
{}

TesterProgram::~TesterProgram()
{
    // Polling ends and GridReady is cleared while the window still exists, and the engine is
    // detached only once the window is gone. After a failed start m_window is empty, and reset()
    // does nothing.
    stopPolling();
    state().GridReady = false;
    m_window.reset();
    dll::detach();
    CloseShellMem();
}

bool TesterProgram::startUp()
{
    // The order matters: the instance is claimed before the configuration is loaded, and
    // connectEngine() needs the adapter name from the settings. The first step that fails skips
    // the others.
    if (!loadEngine() || !claimInstance() || !loadConfiguration() || !connectEngine())
        return false;
    restoreChannels();
    openMainWindow();
    finishStart();
    return true;
}

void TesterProgram::run()
{
    // Closing a window must not end Qt's loop by itself; the main loop ends it once the main
    // window is no longer visible.
    QApplication::setQuitOnLastWindowClosed(false);
    // Posted, so that it runs inside exec(). QApplication::exit() has no effect before the event
    // loop has started.
    platform::postToUi([this] {
        runMainLoop([this] { return !m_window->isVisible(); });
        QApplication::exit();
    });
    QApplication::exec();
}

bool TesterProgram::loadEngine()
{
    progress(5, "5% Starting");
    if (!platform::orComplain(dll::attach()))
        return false;
    // Only after the engine has been attached, since the callbacks are registered with it.
    RegisterEngineCallbacks();
    progress(10, "10% Windows verified");
    return true;
}

// A tester with another home may work on the same system. Where the system is missing, its configuration will
// tell.
bool TesterProgram::lockSystem()
{
    const auto root = formats::readRootConfig();
    if (!root || !platform::folderExists(root->systemFolder()))
        return true;
    return take(m_system, InstanceLock::tryAcquireFile(root->systemLock()),
                QString("system folder \"%1\"").arg(root->systemFolder()));
}

bool TesterProgram::claimInstance()
{
    const auto lock = InstanceLock::tryAcquire("TvkTest32");
    if (!platform::orComplain(lock))
        return false;
    m_instance = *lock;
    // If another instance runs, the system folder is not tried at all.
    if (!m_instance || !lockSystem()) {
        // The configuration is not loaded yet, so channelCount() cannot give the size; a fixed one
        // serves for the report.
        OpenShellMem(secondInstanceChannels);
        reportSecondInstance();
        CloseShellMem();
        return false;
    }
    progress(15, "15% Check for other instances completed");
    return true;
}

bool TesterProgram::loadConfiguration()
{
    const auto initializing = [this](int percent) {
        progress(percent, QString::number(percent) + "% Initializing system");
    };
    if (!platform::fileExists(formats::rootConfigPath)) {
        tell(noSystemFound);
        return false;
    }
    progress(20, "20% Duvezav.cfg checked");
    initializing(21);
    m_splash->showMaximized();
    initializing(22);
    // Lets the splash appear before the set-up, which keeps this thread busy.
    platform::processPendingEvents();
    initializing(23);

    if (!platform::orComplain(InitSystemSetup()))
        return false;
    // After InitSystemSetup(), which the number of channels depends on, and before the alarm,
    // which needs the memory.
    OpenShellMem(channelCount());
    RaiseShellAlarm(ShellAlarm::Started);
    LoadUserData();
    initializing(24);
    progress(25, "25% System initialized");
    handArraysToAutoTestLibrary();
    progress(30, "30% Memory allocated");
    progress(30, "30.1% Init Var B complete");
    return true;
}

bool TesterProgram::connectEngine()
{
    const NetworkOutcome network = openNetworkAdapter();
    if (network == NetworkOutcome::Failed)
        return false;
    // A tester with another home may drive these boards.
    const QString &adapter = settings().Net_Adapter_Name;
    // Before bindEngine(), so that a start refused here has not bound the engine to boards in use
    // elsewhere.
    if (!take(m_adapter, InstanceLock::tryAcquireAdapter(adapter), QString("adapter \"%1\"").arg(adapter))) {
        reportSecondInstance();
        return false;
    }
    progress(30, "30.2% Init network complete");
    if (network == NetworkOutcome::OpenWithTwoDrivers)
        platform::notify({"Both NPCap and WinPCap appears to be installed. Please remove one of them."});
    bindEngine();
    progress(30, "30.3% Init Var D complete");

    const QString initialized = "32% Variables initialized";
    // Not progress(): the line goes to the start dump only after both version checks have
    // returned.
    m_splash->showStep(32, initialized);
    dll::CheckFileVersion(records::wordTrue, records::wordTrue);
    checkControlsLibrary();
    AppendStartDump(initialized);
    return true;
}

void TesterProgram::restoreChannels()
{
    // Kept for finishStart(), which tells the operator once the start is complete.
    m_lostPower = dll::LoadPosXX() != 0;
    dll::InitChanStatDLL();
    progress(35, "35% Chan stat in DLL initialized");
    progress(40, "40% LAN adapter initialized");
    platform::processPendingEvents();
    progress(50, "50% Half way");
}

void TesterProgram::openMainWindow()
{
    m_window = std::make_unique<MainStatus>();
    m_window->setWindowTitle("TREVIK    " + paths().SystemID);
    // Set once the window exists; from here on the grid can be updated, as the next line does.
    state().GridReady = true;
    UpdateMsGrd(allChannels);
    RepairCombinedChannels();

    progress(95, "95 % Almost done");
    dll::ScreenSaverOff();
    state().StartupComplete = true;
    state().LinkCounters = {};
    state().EdaDownloadStart = 0;
    progress(100, "100% Start up completed.");
    m_window->show();
    // progress() must not be called after this, since it uses the splash; the last line therefore
    // goes straight to the start dump.
    m_splash.reset();
    AppendStartDump("Unload logo");
}

void TesterProgram::finishStart()
{
    // Both events carry the same program version and differ in code and time stamp.
    const auto reportStart = [this](Event code, double stamp) {
        reportEvent({.type = 1,
                     .code = code,
                     .value = stamp,
                     .p1 = m_version.major,
                     .p2 = m_version.minor,
                     .p3 = m_version.build,
                     .p4 = startMark});
    };
    // Made when control comes here, with the window open and GridReady set; a start that failed
    // earlier has nothing to stop at exit.
    thread_local const StopAtExit stopAtExit;
    dll::CheckBinVersions();
    reportStart(ProgramStarted, dll::TvkTest32ExeDT_DLL());
    reportStart(EngineStarted, dll::TvkTest32DLLDT_DLL());
    enterMainLoop();
    dll::VBInitComplete(); // it may wait for smart battery boards
    // Not before: other channels may be running, and nobody may be there to answer.
    if (m_lostPower)
        postAlert("Power fail timeout too long for AutoRestart! Channels must be manually resumed.");
}

void TesterProgram::progress(int percent, const QString &caption)
{
    m_splash->showStep(percent, caption);
    AppendStartDump(caption);
}

} // namespace frontend
