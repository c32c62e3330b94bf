#pragma once

#include <QtGlobal>
#include <array>
#include <optional>

namespace engine::neighbours {

// What lower rooms ask of smart batteries, CAN, cell balancers and chambers.
struct Devices {
    std::array<quint8, 9> (*smb3PositionStatus)(int board, int position) = [](int, int) {
        return std::array<quint8, 9>{};
    };
    void (*ReleaseEVChamber)(int channel) = [](int) {};
    bool (*DelayResume)(int channel) = [](int) { return false; }; // for a smart battery's refresh
    void (*CloseCellBalanceUDP)() = [] {};
    void (*FreeAuxBoardProgrammer)() = [] {};
    // Nothing without a configured sensor.
    std::optional<float> (*AuxThermistorTemp)(int board, int panel, int input, int raw) =
        [](int, int, int, int) -> std::optional<float> { return {}; };
};

Devices &devices();

} // namespace engine::neighbours
