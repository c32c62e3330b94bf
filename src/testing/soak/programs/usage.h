#pragma once

#include "testing/soak/programs/programs.h"
#include "testing/soak/soak.h"

namespace soak {

// What each program has used in the course of the run.
class UsageRecord
{
public:
    void add(const Programs &programs);
    double latest() const { return m_samples.empty() ? 0 : m_samples.back().at; }

    // Infinite if the program ended, or hardly ran.
    Growth growthOf(Program program, double from, double to) const;

private:
    struct Sample {
        double at;
        std::array<Usage, allPrograms.size()> usage;
    };

    std::vector<Sample> m_samples;
};

} // namespace soak
