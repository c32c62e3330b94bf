#pragma once

#include <QtGlobal>

namespace frontend {

// What the auto-test library can ask of the tester. A library that starts no tests lacks these entries.
struct AutoTestRequests {
    // Fills 257 bytes with a test's name and its procedure's, each ended by a tab or a zero.
    void (*StartAutoTest)(char *names) = nullptr;
    // The next command; none is left when it is below 1.
    void (*AutoCommand)(qint16 *channel, qint16 *command) = nullptr;

    static AutoTestRequests ofLibrary();
};

void serveAutoTestCommands(const AutoTestRequests &library);

} // namespace frontend
