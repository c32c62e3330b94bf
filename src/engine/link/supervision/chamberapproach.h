#pragma once

#include "records/forward.h"

#include <QString>

#include <limits>

namespace engine::link {

// How a chamber gets on with the set point that its channels wait for.
class ChamberApproach
{
public:
    // To be called with each look at the chamber, one every ten seconds. Returns what keeps the channels
    // waiting, or nothing while the chamber comes closer.
    QString look(int number, const records::TEVChamberStatus &chamber);

private:
    float m_nearest = std::numeric_limits<float>::infinity();
    int m_looks = 0; // since it was last nearer
};

} // namespace engine::link
