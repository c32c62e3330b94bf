#include "chamber/drivers/mainlink/type22/fanwatch.h"

namespace chamber::type22 {

using namespace std::chrono_literals;

void FanWatch::reset()
{
    m_troubleSince.reset();
    m_isStuck = false;
}

void FanWatch::measure(const Host &host, float celsius, bool isNewSetPoint)
{
    const Sample now{celsius, Clock::now()};
    if (!m_sample || isNewSetPoint) {
        m_rate.reset();
        reset();
        m_sample = now;
    } else if (now.at - m_sample->at >= host.hurried(1min)) {
        const std::chrono::duration<double, std::ratio<60>> minutes = (now.at - m_sample->at) * host.haste;
        m_rate = (now.celsius - m_sample->celsius) / minutes.count();
        m_sample = now;
    }
}

void FanWatch::judge(const Host &host, const Settings &settings, double missing)
{
    const auto now = Clock::now();
    if (m_isStuck || now < m_suspendedUntil)
        return;
    const bool heats = missing > settings.heating.degrees, cools = missing < -settings.cooling.degrees;
    if (!heats && !cools)
        m_troubleSince.reset();
    if ((!heats && !cools) || !m_rate)
        return;
    const FanLimits &limits = heats ? settings.heating : settings.cooling;
    if ((heats ? *m_rate : -*m_rate) >= limits.degreesPerMinute)
        return;
    if (!m_troubleSince)
        m_troubleSince = now;
    m_isStuck = now - *m_troubleSince > host.hurried(limits.delay);
}

} // namespace chamber::type22
