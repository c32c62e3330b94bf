/*
 * Gives the soak run a screen of its own, runs the tester and a viewer on it and presses keys
 * there with xdotool. The constructor starts the screen first, because its display number goes
 * into the environment that launch() hands to the later programs; the destructor ends it last.
 * Whether the tester and the viewer ought to be running is noted apart from their processes, and
 * takeCrashes() reports where the two differ. The tester's wall clock follows a small file that
 * shiftClock() rewrites.
 */
#include "testing/soak/desktop.h"

#include "platform/bytes.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "sample/laboratory.h"
#include "testing/soak/diary.h"

#include <QRegularExpression>
#include <QSet>
#include <QStandardPaths>

#include <csignal>
#include <filesystem>
#include <sys/prctl.h>

namespace soak {
namespace {

const QString programFolder = qEnvironmentVariable("TREVIK_SOAK_PROGRAMS", PROGRAM_FOLDER) + u'/';

// Without the data files of the running tests, each of which is kept open once
int openFilesIn(const QString &folder)
{
    static const QRegularExpression dataFile("/Active/[^/]*\\.\\d{3,}$",
                                             QRegularExpression::CaseInsensitiveOption);
    int count = 0;
    QSet<QString> dataFiles;
    std::error_code error;
    for (const auto &each : std::filesystem::directory_iterator(folder.toStdString(), error)) {
        ++count;
        const QString target = QString::fromStdString(std::filesystem::read_symlink(each, error).string());
        if (dataFile.match(target).hasMatch())
            dataFiles.insert(target);
    }
    // With 40 entries, three of them on two data files, this is 38: a data file that is open twice
    // still adds one, so a forgotten handle shows. A folder that can't be opened gives 0.
    return count - int(dataFiles.size());
}

void end(QProcess &process)
{
    process.kill();
    process.waitForFinished();
}

} // namespace

Desktop::Desktop() : m_clockShift(platform::nativePath("C:\\ClockShift"))
{
    m_clockShift.open(QFile::WriteOnly | QFile::Unbuffered);
    // Fills the file before the tester maps it, as reading from the mapping of an empty file ends
    // a program with SIGBUS.
    shiftClock(0);

    // Without a socket file it is seen only in the private network.
    launch(m_screen, "Xvfb", {"-displayfd", "1", "-screen", "0", "1600x1000x24", "-nolisten", "unix"});
    // Xvfb picks a free display and writes its number once it is ready, so this waits for both;
    // "99" becomes ":99".
    if (!m_screen.waitForReadyRead())
        throw std::runtime_error("Xvfb did not start.");
    m_environment.insert("DISPLAY", u':' + QString(m_screen.readAll().trimmed()));
    m_environment.insert("QT_QPA_PLATFORM", "xcb");
    m_windowManager.setStandardErrorFile(QProcess::nullDevice());
    launch(m_windowManager, "openbox");
}

Desktop::~Desktop()
{
    for (QProcess *process : {&m_hand, &m_viewer, &m_tester, &m_windowManager, &m_screen})
        end(*process);
}

void Desktop::launch(QProcess &process, const QString &program, const QStringList &arguments)
{
    QProcessEnvironment environment = m_environment;
    if (&process == &m_tester) {
        environment.insert("LD_PRELOAD", PROGRAM_FOLDER "/libClockShift.so");
        environment.insert("CLOCK_SHIFT_FILE", m_clockShift.fileName());
        // The preloaded library comes ahead of the sanitizer's runtime, which would otherwise
        // refuse to start. Options from outside follow, so that they win over these.
        environment.insert("ASAN_OPTIONS", "verify_asan_link_order=0:" + environment.value("ASAN_OPTIONS"));
        environment.insert("TSAN_OPTIONS", "die_after_fork=0:detect_deadlocks=0:suppressions=" SUPPRESSIONS
                                           ":" + environment.value("TSAN_OPTIONS"));
    }
    // The output of other programs stays with their QProcess, from which the constructor reads the
    // display number.
    if (program.startsWith(programFolder))
        process.setProcessChannelMode(QProcess::ForwardedChannels);
    process.setProcessEnvironment(environment);
    // The kernel sends this when the thread that started the program ends, so that a crash here
    // leaves nothing running. The calling thread therefore has to last as long as the programs.
    process.setChildProcessModifier([] { prctl(PR_SET_PDEATHSIG, SIGKILL); });
    process.start(program, arguments);
    if (!process.waitForStarted())
        throw std::runtime_error((program + " can't be started.").toStdString());
}

void Desktop::startTester()
{
    launch(m_tester, programFolder + "TvkTest32");
    m_testerId = m_tester.processId();
    m_expectsTester = true;
}

void Desktop::killTester()
{
    m_testerId = 0;
    end(m_tester);
    // Or else takeCrashes() would report this kill.
    m_expectsTester = false;
}

Desktop::Usage Desktop::usage() const
{
    // Counted from 0 between single spaces, which holds as long as the program's name has none. At
    // 100 ticks per second, 1500 and 500 ticks make 20 s; 25000 pages of 4096 bytes make 102.4 MB.
    // Without the process the fields are missing and count as 0.
    constexpr int userTimeAt = 13, systemTimeAt = 14, residentPagesAt = 23;
    const QString folder = QString("/proc/%1/").arg(m_tester.processId());
    QFile file(folder + "stat");
    const QByteArrayList fields = file.open(QFile::ReadOnly) ? file.readAll().split(' ') : QByteArrayList();
    const auto field = [&](int index) { return fields.value(index).toDouble(); };
    return {(field(userTimeAt) + field(systemTimeAt)) / double(sysconf(_SC_CLK_TCK)),
            field(residentPagesAt) * getpagesize() / 1e6, openFilesIn(folder + "fd")};
}

QStringList Desktop::takeCrashes()
{
    QStringList crashes;
    for (const auto &[process, expected] :
         {std::pair(&m_tester, &m_expectsTester), {&m_viewer, &m_expectsViewer}}) {
        // Doesn't wait, but lets QProcess notice an end without an event loop. Clearing the flag
        // reports each end once, and lets followAFile() open another viewer.
        process->waitForFinished(0);
        if (process->state() == QProcess::NotRunning && std::exchange(*expected, false))
            crashes << QString("%1 ended with %2 at %3 s")
                           .arg(process->program())
                           .arg(process->exitCode())
                           .arg(now());
    }
    return crashes;
}

void Desktop::shiftClock(qint64 seconds)
{
    m_clockShift.seek(0);
    m_clockShift.write(platform::bytesOf(seconds).toByteArray());
}

void Desktop::operate()
{
    static const QStringList moves[] = {
        {"alt+v", "d"}, {"alt+v", "i"}, {"alt+h", "a"},           {"alt+t", "e"}, {"ctrl+Tab"},
        {"alt+t", "c"}, {"ctrl+Tab"},   {"alt+t", "f", "Return"}, {"ctrl+Tab"},   {"alt+t", "s"},
    };
    m_hand.waitForFinished(0);
    // A hand that is still busy costs this call: it is killed, and the next call makes the next
    // move.
    if (m_hand.state() != QProcess::NotRunning)
        return end(m_hand);
    // Move 1 presses the first keys of the table, 2 Escape, 3 turns to the viewer, 4 presses the
    // second keys; the ten entries are through after 30 moves.
    switch (++m_moves % 3) {
    case 0:
        return followAFile();
    case 1:
        return press("^TREVIK", moves[m_moves / 3 % std::size(moves)]);
    default: // whatever has opened, also a message
        return launch(m_hand, "xdotool", {"key", "Escape", "sleep", "0.1", "key", "Escape"});
    }
}

void Desktop::press(const QString &window, const QStringList &keys)
{
    // After a search, xdotool would send the keys to the window found as synthetic events, which
    // programs may ignore. Window 0 types them into the active window as a keyboard does.
    launch(m_hand, "xdotool",
           QStringList{"search", "--onlyvisible", "--name", window, "windowactivate", "sleep", "0.2", "key",
                       "--window", "0", "--delay", "150"}
               + keys);
}

void Desktop::followAFile()
{
    // A viewer that is already open gets a key instead of a second one being started.
    if (m_expectsViewer)
        return press("Data ?Scope", {"F5"});
    const QString active = sample::sysPath + "\\Active";
    if (const QStringList names = platform::findFiles(active, "*.001"); !names.isEmpty()) {
        launch(m_viewer, programFolder + "DataScope2", {active + u'\\' + names.front()});
        m_expectsViewer = true;
    }
}

void Desktop::savePicture(const QString &path)
{
    if (QStandardPaths::findExecutable("import").isEmpty())
        return tell("there is no picture of the screen: ImageMagick is not installed");
    QProcess camera;
    launch(camera, "import", {"-window", "root", path});
    // The picture is to be complete when this returns.
    camera.waitForFinished();
}

} // namespace soak
