#include "platform/messages.h"
#include "platform/processes/instancelock.h"
#include "utilities/dhcp/windows/dhcpform.h"
#include "widgets/program.h"

#include <QApplication>

TREVIK_PROGRAM_VERSION(2, 0, 0, 1);

namespace {

int run()
{
    const auto lock = platform::InstanceLock::tryAcquire(records::ipServerLockName);
    if (!lock) {
        platform::ask({.text = lock.error(), .severity = platform::Severity::Error});
        return EXIT_FAILURE;
    }
    if (!*lock)
        return EXIT_SUCCESS;
    QApplication::setQuitOnLastWindowClosed(false); // it serves while its window is hidden
    bool goesOn = true;
    dhcp::TTrevikDHCPForm window;
    window.closed = [&] {
        goesOn = false;
        QApplication::quit();
    };
    window.start();
    return goesOn ? QApplication::exec() : EXIT_SUCCESS;
}

} // namespace

int main(int argc, char **argv)
{
    return widgets::runProgram(argc, argv, {"Trevik DHCP Server", ownVersion, "network-wired"}, run);
}
