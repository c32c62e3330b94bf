#pragma once

#include "chamber/core/chamber.h"
#include "chamber/drivers/mainlink/type22/settings.h"

#include <deque>
#include <numeric>

namespace chamber::type22 {

// Gives the temperature as it is read while the air goes to a new set point, and then its moving average, so
// that the compressor's cycles don't show.
class Smoothing
{
public:
    float take(float reading, float setPoint, bool isNewSetPoint, int samples, Clock::duration settleTime)
    {
        const auto now = Clock::now();
        if (isNewSetPoint)
            m_phase = setPoint > reading ? Phase::Rising : Phase::Falling;
        const bool hasArrived = (m_phase == Phase::Rising && setPoint <= reading)
                                || (m_phase == Phase::Falling && setPoint >= reading);
        if (hasArrived) {
            m_phase = Phase::Settling;
            m_settlesUntil = now + settleTime;
        } else if (m_phase == Phase::Settling && now >= m_settlesUntil) {
            m_phase = Phase::Steady;
            m_samples.assign(mostSamples, (reading + 2 * setPoint) / 3);
        } else if (m_phase == Phase::Steady) {
            m_samples.pop_front();
            m_samples.push_back(reading);
            return std::accumulate(m_samples.end() - samples, m_samples.end(), 0.0f) / float(samples);
        }
        return reading;
    }

private:
    enum class Phase { Rising, Falling, Settling, Steady };

    Phase m_phase = Phase::Settling;
    Clock::time_point m_settlesUntil;
    std::deque<float> m_samples;
};

} // namespace chamber::type22
