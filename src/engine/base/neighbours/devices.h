#pragma once

#include "records/smartbattery/scans.h"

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

// A position of a smart-battery module: what it is asked for, and what it has last read.
struct SMB4Scan {
    records::TSMB4PosSettings settings{};
    records::TSMB4ScanData data{};
};

// What lower rooms ask of smart batteries, CAN, cell balancers and chambers.
struct Devices {
    std::array<quint8, 9> (*smb3PositionStatus)(int board, int position) = [](int, int) {
        return std::array<quint8, 9>{};
    };
    void (*ReleaseEVChamber)(int channel) = [](int) {};
    bool (*DelayResume)(int channel) = [](int) { return false; }; // for a smart battery's refresh
    int (*BoardsOnChan)(int channel) = [](int) { return 0; };     // cell balancer boards
    void (*loadRefreshSettings)(int channel) = [](int) {};        // from the channel's data file
    void (*stopRefresh)(int channel) = [](int) {};
    // The settings as a data file keeps them; zeros for channel -1.
    QByteArray (*refreshSettingsForFile)(int channel) = [](int) { return QByteArray(133, 0); };
    // Loads a profile from the CAN folder; with a channel that is not negative from its data file, into its
    // own position.
    void (*LoadCANProfile)(int position, int channel, const QString &name) = [](int, int, const QString &) {};
    // The record that a CAN chamber shares with its controller: a test takes it, a resume lifts its shutdown.
    void (*claimCANChamber)(int chamber) = [](int) {};
    void (*reviveCANChamber)(int chamber) = [](int) {};
    void (*CloseCellBalanceUDP)() = [] {};
    int (*GetBalancingStatus)(int channel) = [](int) { return -1; }; // -1: no balancer answers
    void (*StopAndClearBalancing)(int channel) = [](int) {};
    // CAN positions count from 0. -1: the position's profile has no such request.
    int (*FindCANDataReq)(int position, const QString &name) = [](int, const QString &) { return -1; };
    // Nothing until the signal was heard.
    std::optional<float> (*GetCANDataReqValue)(int position, int request) =
        [](int, int) -> std::optional<float> { return {}; };
    void (*forgetSleepingPack)(int channel) = [](int) {}; // what its CAN bus told before it fell silent
    bool (*SendCANmessage)(int position, const CanMessage &message) = [](int, const CanMessage &) {
        return false;
    };
    void (*FreeAuxBoardProgrammer)() = [] {};
    // Nothing without a configured sensor.
    std::optional<float> (*AuxThermistorTemp)(int board, int panel, int input, int raw) =
        [](int, int, int, int) -> std::optional<float> { return {}; };

    void (*InitEVChambers)() = [] {};
    void (*RefreshEVChamber)(int chamber) = [](int) {};
    void (*ExchangeEVChamber)(int chamber) = [](int) {};
    bool (*chamberReportsFault)(int chamber) = [](int) { return false; };
    void (*shutDownChamber)(int chamber) = [](int) {};

    void (*setPowerFailActive)(bool active) = [](bool) {};
    void (*SetChmbrPfTemp)() = [] {};

    // The audit's look at the links that running tests depend on.
    void (*CheckSmbCommunication)() = [] {};
    void (*CheckCanPositions)() = [] {};

    void (*InitSMB4Link)() = [] {};
    void (*SMB4Timer100msTick)() = [] {};
    records::TSMB4Setup (*SMB4Setup)(int board, int position) = [](int, int) {
        return records::TSMB4Setup{};
    };
    records::TSMB4Setup (*SMB4HeaderSetup)(int board, int position) = [](int, int) {
        return records::TSMB4Setup{};
    };
    SMB4Scan (*GetPosStatus)(int board, int position) = [](int, int) { return SMB4Scan{}; };
    SMB4Scan (*GetPosHdrStatus)(int board, int position) = [](int, int) { return SMB4Scan{}; };

    void (*InitCellBalance)() = [] {};
    // Whether one of its balancers works alone or leads a group, and has not finished.
    bool (*leadsBalancing)(int channel) = [](int) { return false; };
    void (*ForceStopBalancing)(int channel) = [](int) {};

    void (*LoadCANSetStat)() = [] {};
    void (*StartCAN)() = [] {};
    void (*ProgramAuxBoards)() = [] {};
    bool (*areAuxBoardsBeingProgrammed)() = [] { return false; };
    using CanData = std::array<quint8, 8>; // zeros for what was never heard
    CanData (*GetTCANRegData)(int canPosition, quint32 identifier) = [](int, quint32) { return CanData{}; };
    CanData (*GetCANShareData)(int channel) = [](int) { return CanData{}; };
    // The scan of a fourth-generation position, as long as its setup says, unless it is in the file already.
    std::optional<QByteArray> (*NewDataSinceLastFileWrite)(int smb4Board, int position) = [](int, int) {
        return std::optional<QByteArray>();
    };
};

Devices &devices();

} // namespace engine::neighbours
