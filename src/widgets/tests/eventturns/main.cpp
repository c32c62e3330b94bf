// Prints the events that it handles as letters, and a dash wherever there was time between them. Then how the
// C library writes numbers.
#include "platform/uithread.h"
#include "widgets/program.h"

#include <clocale>
#include <cstdio>

int main(int argc, char **argv)
{
    return widgets::runProgram(argc, argv, {"event_turns"}, [] {
        std::string log;
        const auto addDash = [&] {
            if (!log.ends_with('-')) // Qt has events of its own
                log += '-';
        };
        platform::postToUi([&] {
            platform::postToUi([&] { log += 'a'; });
            platform::processPendingEvents();
            log += 'b';
        });
        widgets::processEvents(addDash);
        platform::postToUi([&] { log += 'c'; });
        platform::postToUi([&] { log += 'd'; });
        widgets::processEvents(addDash);
        std::puts(log.c_str());
        std::puts(std::setlocale(LC_NUMERIC, nullptr));
        return 0;
    });
}
