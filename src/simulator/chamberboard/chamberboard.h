#pragma once

#include "simulator/common/host.h"

#include <functional>

namespace simulator {

// A controller board whose eight analog outputs are the set points of chambers. They span 0 to 10 V, and
// like real ones want calibrating: they are 4 % too strong and 0.1 V off.
class ChamberBoard final : public Device
{
public:
    using Device::Device;

    void reset() override;
    double volts(int position) const;

    std::function<void(int position, double volts)> changed;

private:
    Frames poll() override;
    Frames carryOut(QByteArrayView frame) override;

    std::array<quint16, 8> m_words{};
};

using SimulatedChamberBoard = Hosted<ChamberBoard>;

} // namespace simulator
