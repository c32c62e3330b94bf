#pragma once

#include "simulator/common/host.h"

namespace simulator {

// An auxiliary input board, with the digital modules behind it.
class AuxBoard final : public Device
{
public:
    using Device::Device;

    // Panel 3 measures these volts, and the thermistors of panel 4 lie in a bath of 10 degrees C for each.
    void connectSource(double volts);

    std::array<quint16, 128> inputs{};
    std::array<quint8, 16> digitalBlock{};
    std::array<quint8, 60> moduleInputs{};

    std::array<quint8, 60> moduleOutputs{};
    std::array<std::array<quint8, 4>, 256> groupOutputs{}; // by group, from 1

    std::array<bool, 8> panelsOn{};

private:
    Frames poll() override;
    Frames carryOut(QByteArrayView frame) override;
};

using SimulatedAuxBoard = Hosted<AuxBoard>;

// With type K thermocouples at 24 to 27 degrees C, read in microvolts.
std::unique_ptr<AuxBoard> thermocoupleBoard(int number);

} // namespace simulator
