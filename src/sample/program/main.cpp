/*
 * Lays out a sample laboratory once, adds finished tests if it has devices, and reports the
 * outcome through the log and the exit code.
 */
#include "formats/rootconfig.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "sample/archive/finishedtests.h"
#include "sample/laboratory.h"

#include <QCoreApplication>

// Lays out the sample laboratory, or with --formation one for formation, unless there is an installation
// already.
int main(int argc, char **argv)
{
    const QCoreApplication application(argc, argv);
    // Either path is enough to leave everything alone, and that counts as success, so the program
    // may be run again.
    if (!platform::isMissing(formats::rootConfigPath) || !platform::isMissing(sample::sysPath))
        return EXIT_SUCCESS;

    sample::Laboratory laboratory{.smb4Boards = 1, .smartBatteries = true, .users = true, .devices = true};
    if (application.arguments().contains("--formation")) {
        laboratory = sample::formationLaboratory;
        laboratory.trays = true;
    }
    // and_then calls this only after the layout has succeeded.
    const auto addTests = [&] { return laboratory.devices ? sample::addFinishedTests() : Result<void>(); };
    if (const auto made = sample::layOut(laboratory).and_then(addTests); !made) {
        qCritical().noquote() << made.error();
        return EXIT_FAILURE;
    }
    qInfo().noquote() << "A sample laboratory now lies in" << platform::nativePath(sample::rootPath);
    return EXIT_SUCCESS;
}
