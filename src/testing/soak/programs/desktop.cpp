/*
 * Sets up a private X screen with a window manager and plays the operator on it through xdotool.
 * The screen starts first, since its display number goes into the environment that the later
 * processes get. operate() starts one move at a time in the single m_hand process and returns
 * without waiting for it, so it has to be called again and again. The tester also gets a preloaded
 * library and the name of the file into which shiftClock() writes.
 */
#include "testing/soak/programs/desktop.h"

#include "platform/bytes.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "sample/laboratory.h"
#include "testing/soak/diary.h"
#include "testing/soak/laboratory/workload.h"

#include <QStandardPaths>

namespace soak {
namespace {

// A hand that was ended in the middle of a move has left them pressed.
const QStringList releasedKeys{"keyup", "--window", "0", "ctrl", "keyup", "--window", "0", "alt"};

const char *windowOf(Program viewer)
{
    return viewer == Program::EventViewer  ? "^System events$"
           : viewer == Program::DataViewer ? "Data ?Scope"
                                           : "^KVEL client";
}

} // namespace

Desktop::Desktop() : m_clockShift(platform::nativePath("C:\\ClockShift"))
{
    m_clockShift.open(QFile::WriteOnly | QFile::Unbuffered);
    // The file holds a shift of zero before a tester is told its name.
    shiftClock(0);

    // Without a socket file it is seen only in the private network.
    startChild(m_screen, "Xvfb", {"-displayfd", "1", "-screen", "0", "1600x1000x24", "-nolisten", "unix"});
    // With -displayfd Xvfb picks a free display and writes its number once it accepts connections,
    // so this output is both the signal and the name: "5" and a line end become ":5".
    if (!m_screen.waitForReadyRead())
        throw std::runtime_error("Xvfb did not start.");
    m_environment.insert("DISPLAY", u':' + QString(m_screen.readAll().trimmed()));
    m_environment.insert("QT_QPA_PLATFORM", "xcb");
    for (QProcess *each : {&m_windowManager, &m_hand})
        each->setProcessEnvironment(m_environment);
    m_windowManager.setStandardErrorFile(QProcess::nullDevice());
    startChild(m_windowManager, "openbox", {});
}

Desktop::~Desktop()
{
    // Ended here because the destructor of the member would run only after the screen is gone.
    for (const Program program : allPrograms)
        programs.kill(program);
    for (QProcess *process : {&m_hand, &m_windowManager, &m_screen})
        endChild(*process);
}

void Desktop::startTester()
{
    QProcessEnvironment environment = m_environment;
    environment.insert("LD_PRELOAD", PROGRAM_FOLDER "/libClockShift.so");
    environment.insert("CLOCK_SHIFT_FILE", m_clockShift.fileName());
    environment.insert("ASAN_OPTIONS", "verify_asan_link_order=0:" + environment.value("ASAN_OPTIONS"));
    programs.start(Program::Tester, {}, environment);
    agreeToNotifier();
}

// The tester asks for that while it starts. A key that comes too early goes nowhere.
void Desktop::agreeToNotifier()
{
    constexpr double patience = 60;
    constexpr char question[] = "^TvkTest32$";
    bool hasAsked = false;
    // Done when the question has been seen and is gone again. Return is pressed at each look that
    // finds it, as an earlier press may have been too soon. After 60 s this returns without an
    // error, whether or not it was seen.
    for (const double end = now() + patience; now() < end; pause(0.2)) {
        finishMove();
        startChild(m_hand, "xdotool", {"search", "--onlyvisible", "--name", question});
        m_hand.waitForFinished();
        const bool asks = m_hand.exitCode() == 0;
        if (hasAsked && !asks)
            return;
        hasAsked |= asks;
        if (asks)
            pressNow(question, {"Return"});
    }
}

void Desktop::shiftClock(qint64 seconds)
{
    // Written over the old value, without a buffer, so the file holds the new shift when this
    // returns.
    m_clockShift.seek(0);
    m_clockShift.write(platform::bytesOf(seconds).toByteArray());
}

void Desktop::operate()
{
    static const QStringList moves[] = {
        {"alt+v", "d"}, {"alt+v", "i"}, {"alt+h", "a"},           {"alt+t", "e"}, {"ctrl+Tab"},
        {"alt+t", "c"}, {"ctrl+Tab"},   {"alt+t", "f", "Return"}, {"ctrl+Tab"},   {"alt+t", "s"},
    };
    static constexpr std::array viewers{Program::EventViewer, Program::DataViewer, Program::Charts};
    constexpr int longestMove = 7; // in calls
    // Doesn't wait, but lets QProcess notice that the hand has ended; state() may lag behind
    // otherwise.
    m_hand.waitForFinished(0);
    // A move that still runs is left alone for six calls and ended at the seventh.
    if (m_hand.state() != QProcess::NotRunning && ++m_callsInMove < longestMove)
        return;
    endChild(m_hand);
    m_callsInMove = 0;
    // m_moves is raised before the remainder is taken. Move 3 is thus round 1, case 0, and looks
    // into viewers[1]; move 4 presses moves[1], and move 5 closes what these have opened.
    switch (const int round = ++m_moves / 3; m_moves % 3) {
    case 0:
        return lookInto(viewers[round % viewers.size()]);
    case 1:
        return press("^TREVIK", moves[round % std::size(moves)]);
    default:
        return closeWhatIsOpen();
    }
}

// Also a message.
void Desktop::closeWhatIsOpen()
{
    startChild(m_hand, "xdotool",
               releasedKeys + QStringList{"key", "Escape", "sleep", "0.1", "key", "Escape"});
}

void Desktop::press(const QString &window, const QStringList &keys)
{
    // The modifiers are released first, since a Ctrl still held would turn F5 into another key.
    // With window 0 xdotool types for the window in focus, not for the one that the search found,
    // so that one has to be active by then; --sync waits for it.
    startChild(m_hand, "xdotool",
               QStringList{"search", "--onlyvisible", "--name", window, "windowactivate", "--sync"}
                   + releasedKeys + QStringList{"key", "--window", "0", "--delay", "150"} + keys);
}

void Desktop::lookInto(Program viewer)
{
    if (programs.idOf(viewer) != 0)
        return press(windowOf(viewer), {"F5"});
    if (viewer == Program::EventViewer)
        return programs.start(viewer, {sample::sysPath + "\\SysEvent.log"}, m_environment);
    const QString active = sample::sysPath + "\\Active\\";
    // As long as no such file exists, nothing is opened, and the viewer waits for its next turn.
    if (const QStringList names = platform::findFiles(active, lastingFiles); !names.isEmpty()) {
        m_followedFile = active + names.front();
        const QStringList charts = viewer == Program::Charts ? QStringList(chartTemplate) : QStringList();
        programs.start(viewer, QStringList(m_followedFile) + charts, m_environment);
    }
}

void Desktop::savePicture(const QString &path)
{
    if (QStandardPaths::findExecutable("import").isEmpty())
        return tell("there is no picture of the screen: ImageMagick is not installed");
    QProcess camera;
    camera.setProcessEnvironment(m_environment);
    startChild(camera, "import", {"-window", "root", path});
    camera.waitForFinished();
}

} // namespace soak
