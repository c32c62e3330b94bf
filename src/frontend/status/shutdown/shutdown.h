#pragma once

#include <QString>

#include <functional>
#include <set>

namespace frontend {

// Stops every test, waits for the boards, closes the links and the data files, and ends the program.
class Shutdown
{
public:
    struct Display {
        std::function<void(int pass, int passes)> showWaiting;
        std::function<void()> endWaiting;
    };

    // The boards get `passes` of 10 ms to come to rest.
    explicit Shutdown(Display display, int passes = 1024) : m_display(std::move(display)), m_passes(passes) {}

    // With its questions. Does nothing while a shutdown is under way.
    void shutdown_click();
    // Without any; it doesn't wait for the answer to one that is open.
    void shutDownUnattended();

    // From the first stop until the program ends or the operator cancels.
    bool holdsStarts() const { return m_holdsStarts; }
    // It sends the stops, or waits for the boards.
    bool isStopping() const { return m_phase == Phase::Stopping; }

private:
    enum class Phase { None, Asking, Stopping, Ended };

    void run();
    bool askUnlessUnattended(bool (*confirm)(const QString &), const QString &question);
    void holdStarts(bool held);
    void stopTests();
    void waitForBoards();
    void stopLatecomers();
    QString stillRunning() const;
    bool settlePowerFailures();

    Display m_display;
    int m_passes;
    Phase m_phase = Phase::None;
    bool m_unattended = false;
    bool m_holdsStarts = false;
    std::set<int> m_stopped;
};

// For the program's exit, in which no event may run: stops every test, and waits for the boards as a shutdown
// does.
void stopWithoutEvents();

} // namespace frontend
