#pragma once

#include "engine/base/statelook.h"
#include "engine/base/unit.h"
#include "platform/result.h"
#include "records/boardmessage.h"
#include "records/position.h"
#include "records/readings.h"
#include "records/status.h"

#include <array>

namespace engine::base {

// What came of the PC's part in a channel's step.
struct StepPass {
    bool replacesLastPoint = false; // the data point repeats the one before it
    bool transferredData = false;   // a waveform, smart-battery data or outputs were sent, which takes time
};

// Every call from a lower subsystem of the engine to a higher one. library/units.cpp lets each subsystem
// enter its functions; a default gives the true answer of a tester that lacks that subsystem or device.
struct Neighbours {
    // Board link
    using Reading = double (*)(int channel, const records::VBchInfoType &status);
    Reading ChannelVoltage = [](int, const records::VBchInfoType &) { return 0.0; };
    Reading ChannelCurrent = [](int, const records::VBchInfoType &) { return 0.0; };
    records::chInfoType (*GetLastReplyBlock)() = [] { return records::chInfoType{.Tag = '4'}; };
    QString (*specialFirmwareNames)() = [] { return QString(); };
    Result<void> (*StartEngineServices)() = []() -> Result<void> { return {}; };

    // The board link's names and conversions, for the screens
    StateLook (*stateLook)(records::ChannelState state) = [](records::ChannelState) { return StateLook{}; };
    records::ChannelMeasurements (*measureChannel)(int channel, const records::VBchInfoType &status) =
        [](int, const records::VBchInfoType &) { return records::ChannelMeasurements{}; };
    float (*StatusValueScale)(int channel, int range, const records::VBchInfoType &status) =
        [](int, int, const records::VBchInfoType &) { return 0.0f; };
    int (*ChannelAuxCount)(int channel) = [](int) { return 0; };
    QString (*AuxInputName)(int channel, int index) = [](int, int) { return QString(); };
    float (*GetAuxValueRel)(int channel, int index) = [](int, int) { return 0.0f; };

    // Test start
    void (*SetPosStatusDLL)(qint32 channel) = [](qint32) {};

    // Step execution
    bool (*isInWaveformStep)(int channel) = [](int) { return false; };
    void (*InitProcDataArray)() = [] {};
    StepPass (*ExecuteChan)(int channel, bool isDataPoint) = [](int, bool) { return StepPass{}; };
    void (*ExecuteAll)() = [] {};
    quint32 (*variableFlags)(int channel) = [](int) { return 0u; };
    void (*ClearProcData)(int channel) = [](int) {};
    // Above 0: the procedure's user library refuses the start.
    int (*TestStartEvent)(int channel, int step, int kind, qint64 testTime) = [](int, int, int, qint64) {
        return 0;
    };
    bool (*isInMultiLevelPulse)(int channel) = [](int) { return false; };
    void (*TestSuspendEvent)(int channel, int step, qint64 testTime, int source) = [](int, int, qint64, int) {
    };

    // Smart batteries, CAN, cell balancers and chambers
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

    // Instruments
    int (*FRATestChanStat)(int channel) = [](int) { return -1; }; // -1: not on the multiplexer
    void (*InitIPLAN)() = [] {};
    void (*CloseIPLAN)() = [] {};
    bool (*HasIP)() = [] { return false; };
    void (*CloseFRA)() = [] {};

    // Remote control
    void (*ClearDirectMode)(int channel) = [](int) {};

    // Dialogs and customer screens
    void (*AddCommStatsMessage)(const records::MsgType &request, bool noPing,
                                quint16 outcome) = [](const records::MsgType &, bool, quint16) {};
    void (*CheckPowerFailFlag)(int channel) = [](int) {};
    void (*AuditRaiseFalseDataCount)(int channel) = [](int) {};
    void (*UpdatePelmarData)(int channel) = [](int) {};
    bool (*ChanShown)(int channel) = [](int) { return false; }; // in the initial-data window
    void (*LoadPelmarData)(int channel) = [](int) {};
};

Unit &neighboursUnit();
Neighbours &neighbours();

} // namespace engine::base
