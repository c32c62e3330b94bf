#pragma once

#include "platform/files/paths.h"
#include "testing/bench/tester.h"

#include <QDeadlineTimer>

#include <filesystem>

namespace test {

// Kills the tester program in the midst of its work. What the disk held then is all that the next run knows.
class ProgramKiller
{
public:
    struct Ways {
        std::function<void(bool reachable)> plugDevices;
        std::function<void()> run; // the new program
    };

    ProgramKiller(Tester &tester, Ways ways) : m_tester(tester), m_ways(std::move(ways)) {}

    bool isKilled() const { return m_isKilled; }
    void strikeAfter(int places) { m_placesLeft = places; }
    void spare() { m_placesLeft = 0; }

    // A place is where a channel is redrawn. Throws once the program is killed, so that it gets no further.
    void passPlace()
    {
        if (m_placesLeft > 0 && --m_placesLeft == 0)
            kill();
        if (m_isKilled)
            throw std::runtime_error("killed");
    }

    void runAgainIfKilled()
    {
        if (!m_isKilled)
            return;
        m_tester.engine->MainTimerEnabled(0);
        m_tester.engine->CloseLAN();
        m_tester.engine.reset();
        std::filesystem::remove_all(m_system);
        std::filesystem::rename(m_saved, m_system);
        m_ways.plugDevices(true);
        m_isKilled = false;
        m_tester.startProgramAnew();
        m_ways.run();
    }

    void pause(int ms)
    {
        for (const QDeadlineTimer end(ms); !end.hasExpired(); runAgainIfKilled())
            processEventsFor(std::chrono::milliseconds(5));
    }

private:
    void kill()
    {
        m_ways.plugDevices(false);
        std::error_code failed;
        do { // while a thread replaces a file
            std::filesystem::remove_all(m_saved);
            std::filesystem::copy(m_system, m_saved, std::filesystem::copy_options::recursive, failed);
        } while (failed);
        m_tester.onMainTimer = nullptr;
        m_isKilled = true;
    }

    Tester &m_tester;
    const Ways m_ways;
    const std::filesystem::path m_system = platform::nativePath(Tester::sysPath).toStdString();
    const std::filesystem::path m_saved = m_system.string() + ".saved";
    int m_placesLeft = 0;
    bool m_isKilled = false;
};

} // namespace test
