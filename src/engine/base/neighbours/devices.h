#pragma once

#include <QString>
#include <array>
#include <optional>

namespace engine::neighbours {

struct CanMessage {
    bool isExtended = false;
    quint32 identifier = 0;
    quint8 length = 0;
    std::array<quint8, 8> data{};
};

// What lower rooms ask of smart batteries, CAN, cell balancers and chambers.
struct Devices {
    std::array<quint8, 9> (*smb3PositionStatus)(int board, int position) = [](int, int) {
        return std::array<quint8, 9>{};
    };
    void (*ReleaseEVChamber)(int channel) = [](int) {};
    bool (*DelayResume)(int channel) = [](int) { return false; }; // for a smart battery's refresh
    int (*BoardsOnChan)(int channel) = [](int) { return 0; };     // cell balancer boards
    void (*CloseCellBalanceUDP)() = [] {};
    int (*GetBalancingStatus)(int channel) = [](int) { return -1; }; // -1: no balancer answers
    void (*StopAndClearBalancing)(int channel) = [](int) {};
    // CAN positions count from 0. -1: the position's profile has no such request.
    int (*FindCANDataReq)(int position, const QString &name) = [](int, const QString &) { return -1; };
    float (*GetCANDataReqValue)(int position, int request) = [](int, int) { return 0.0f; };
    void (*SendCANmessage)(int position, const CanMessage &message) = [](int, const CanMessage &) {};
    void (*FreeAuxBoardProgrammer)() = [] {};
    // Nothing without a configured sensor.
    std::optional<float> (*AuxThermistorTemp)(int board, int panel, int input, int raw) =
        [](int, int, int, int) -> std::optional<float> { return {}; };
};

Devices &devices();

} // namespace engine::neighbours
