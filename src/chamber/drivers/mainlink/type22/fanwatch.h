#pragma once

#include "chamber/core/host.h"
#include "chamber/drivers/mainlink/type22/settings.h"

namespace chamber::type22 {

// Finds out from the air alone that the fan is stuck: far from the set point it has to move.
class FanWatch
{
public:
    void measure(const Host &host, float celsius, bool isNewSetPoint);
    // `missing` is how far the air is below its set point.
    void judge(const Host &host, const Settings &settings, double missing);
    void suspend(Clock::time_point until) { m_suspendedUntil = until; }
    void reset();
    bool isStuck() const { return m_isStuck; }

private:
    struct Sample {
        float celsius = 0;
        Clock::time_point at;
    };

    std::optional<Sample> m_sample;
    std::optional<double> m_rate; // °C a minute, once it was measured at this set point
    std::optional<Clock::time_point> m_troubleSince;
    Clock::time_point m_suspendedUntil;
    bool m_isStuck = false;
};

} // namespace chamber::type22
