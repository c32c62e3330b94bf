#pragma once

#include <QByteArray>

#include <algorithm>
#include <chrono>

namespace simulator {

// The air in a chamber: it goes to its set point while the chamber runs, and back to the room's otherwise.
class Climate
{
public:
    struct Air {
        double celsius = 22, humidity = 40;
    };

    double degreesPerSecond = 1000; // tests don't wait for the weather

    void set(Air wanted) { m_wanted = wanted; }
    const Air &wanted() const { return m_wanted; }
    void setRunning(bool runs) { m_runs = runs; }
    bool isRunning() const { return m_runs; }

    Air now()
    {
        const auto time = std::chrono::steady_clock::now();
        const double most =
            degreesPerSecond * std::chrono::duration<double>(time - std::exchange(m_at, time)).count();
        const Air goal = m_runs ? m_wanted : Air();
        m_air.celsius = std::clamp(goal.celsius, m_air.celsius - most, m_air.celsius + most);
        m_air.humidity = std::clamp(goal.humidity, m_air.humidity - most, m_air.humidity + most);
        return m_air;
    }

private:
    Air m_air, m_wanted;
    bool m_runs = true;
    std::chrono::steady_clock::time_point m_at = std::chrono::steady_clock::now();
};

} // namespace simulator
