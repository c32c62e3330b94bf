// Prints the events that it handles as letters, and a dash wherever there was time between them. Then how the
// C library writes numbers. It ends like a program that loses its screen.
#include "platform/uithread.h"
#include "widgets/program.h"

#include <QAbstractEventDispatcher>
#include <QCoreApplication>

#include <clocale>
#include <cstdio>
#include <cstdlib>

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

        std::atexit([] {
            QEvent late(QEvent::User);
            QCoreApplication::sendEvent(qApp, &late);
        });
        QObject::connect(QAbstractEventDispatcher::instance(), &QAbstractEventDispatcher::awake,
                         [] { std::exit(EXIT_SUCCESS); });
        widgets::processEvents([] { std::puts("Not even the end ends this."); });
        return EXIT_FAILURE;
    });
}
