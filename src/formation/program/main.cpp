#include "formation/windows/main/mainform.h"
#include "formats/rootconfig.h"
#include "platform/files/files.h"
#include "platform/messages.h"
#include "platform/processes/instancelock.h"
#include "platform/processes/programs.h"
#include "platform/texts/text.h"
#include "widgets/program.h"
#include "widgets/windows/logout.h"

#include <QApplication>
#include <QPointer>

TREVIK_PROGRAM_VERSION(2, 0, 0, 1);

namespace {

// The tester sets a new system up; the file names the folder in which it was installed.
void askForSetup()
{
    platform::complain("This system is not setup yet. Please configure TvktTest32.exe first.");
    const auto lines = platform::readLines("C:\\DUVEZAV.NEW");
    if (!lines || lines->isEmpty())
        return;
    QString folder = platform::trim(lines->first());
    folder.remove(u'"');
    if (const auto started = platform::startProgram(folder + "\\TvkTest32.exe"); !started)
        platform::complain(started.error());
}

int run()
{
    const auto lock = platform::InstanceLock::tryAcquire("FORMATION_DESK_MUTEX");
    if (!lock || !*lock) {
        platform::complain(lock ? "Zevozidar odeve already running" : lock.error());
        return EXIT_FAILURE;
    }
    if (platform::isMissing(formats::rootConfigPath)) {
        askForSetup();
        return EXIT_FAILURE;
    }
    const auto installation = formats::readRootConfig();
    if (!installation) {
        platform::complain(installation.error());
        return EXIT_FAILURE;
    }
    // From now on the tester leaves log-outs to the shell, except behind its own alarm, which covers that. An
    // open message answers until there is a main window.
    QPointer<formation::TMainForm> mainForm;
    QObject listener;
    widgets::answerLogouts(
        listener, [] { return !platform::InstanceLock::isHeld("TPowerFailForm"); },
        [&] {
            if (mainForm)
                mainForm->answerLogout();
        });
    const auto start = formation::prepareShell(*installation, platform::complain);
    if (!start)
        return EXIT_FAILURE;
    const auto shell = formation::Shell::open(*start);
    if (!shell) {
        platform::complain(shell.error());
        return EXIT_FAILURE;
    }
    int outcome = 0;
    {
        formation::TMainForm window(**shell);
        mainForm = &window;
        window.start();
        outcome = QApplication::exec();
    }
    (*shell)->AddToLog("Zevozidar odeve shut down");
    return outcome;
}

} // namespace

int main(int argc, char **argv)
{
    return widgets::runProgram(argc, argv, {"Formation Desk", ownVersion, "view-grid"}, run);
}
