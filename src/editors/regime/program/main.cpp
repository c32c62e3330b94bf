#include "editors/regime/windows/mainform.h"
#include "platform/messages.h"
#include "platform/processes/instancelock.h"
#include "widgets/program.h"

#include <QApplication>

TREVIK_PROGRAM_VERSION(1, 0, 0, 1);

int main(int argc, char **argv)
{
    return widgets::runProgram(argc, argv, {"Regime editor", ownVersion, "view-list-details"}, [] {
        const auto lock = platform::InstanceLock::tryAcquire("TREVIK_REGIME_EDITOR");
        if (!lock) {
            platform::ask({.text = lock.error(), .severity = platform::Severity::Error});
            return EXIT_FAILURE;
        }
        if (!*lock)
            return EXIT_SUCCESS;
        const std::optional<regime::Folders> folders = regime::findFolders();
        if (!folders) {
            platform::ask({.text = "Can not start.", .severity = platform::Severity::Error});
            return EXIT_FAILURE;
        }
        regime::Tb window(*folders);
        window.show();
        return QApplication::exec();
    });
}
