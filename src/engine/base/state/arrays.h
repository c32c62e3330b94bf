#pragma once

#include "engine/base/state/checked.h"
#include "engine/base/unit.h"
#include "formats/canprofile.h"
#include "platform/network/udpsocket.h"
#include "records/devices/panelkind.h"
#include "records/forward.h"

#include <QString>

#include <map>
#include <set>

// The arrays that the engine owns and its subsystems share. What only one subsystem uses lies with it.
namespace engine::base {

struct TBoardComms {
    static constexpr quint8 udp = 1;

    quint8 CommType = 0; // anything but `udp` is raw Ethernet
    QString IPaddr;
    quint16 Port = 0;
    platform::Endpoint ControllerSockAddr;
    quint16 PingTimeOut = 0; // ms
    quint8 BoardType = 0;    // 0 channels, 1 auxiliary inputs, 2 and 4 smart batteries, 3 EDA
    quint8 BoardGen = 0;
    quint8 SMBtype = 0;
    quint8 Failed = 0;
    qint64 NextPing = 0; // in counts of platform::counter()
    qint64 NextPingIncr = 0;
    qint64 ReplyCount = 0; // how long its last poll took
};

struct TAuxAssignment {
    std::array<quint16, records::panelKinds> NrInput{}; // by records::PanelKind, from Voltage on
    std::vector<quint16> AbsAuxPos;                     // board × 128 + panel × 16 + input + 1
};

struct ChInfoType2 {
    float ACimp = 0;
    std::optional<quint8> DigIN;         // of a board that has such inputs
    // Whoever reads them; empty where the channel has none. As last told: they are old while its impedance is
    // measured, or the auxiliary board that reads them is lost.
    std::optional<quint8> digitalInputs;
    quint8 DigOUT = 0;
};

struct TSafetyStatus {
    bool BelowVhi = false;
    bool AboveVlo = false;
    quint64 ProblemBM = 0;
};

struct TSetSingleStepBuffer {
    qint32 ToStep = -1;
    quint32 SetTime = 0;
};

struct TT5DownloadStatus {
    qint32 ErasePageCount = 0, VerRowCount = 0, ProgRowCount = 0, PAC = 0;
    std::array<quint8, 4> ActualPicVersions{};
};

struct TBrickSettings {
    qint32 FanNum = 0;
    qint32 ChansOnBrick = 0;
    quint16 RatedPower = 0;
    bool UseChanMaxPower = false;
    QString Channels;
    std::vector<qint32> ChannelsList;
};

struct TFanSettings {
    qint32 Addr = 0, ControllerType = 0, MinFlowPct = 0, SlowDownDelay = 0;
};

struct TCANProfile {
    QString ProfileName;
    std::vector<quint32> IDList;
};

struct TCANSetStat {
    QString ProfileName;
    QString Comment;
    std::vector<quint32> IDlist;
    bool WriteDataActive = false;
    std::vector<formats::TCANDataReq> DataReq;
    std::map<qint32, TCANProfile> ChanMap;
};

struct EngineArrays {
    // One element a channel
    Array<ChInfoType2> channelInfo;
    Array<TSafetyStatus> safety;
    Array<TAuxAssignment> auxAssignments;
    Array<std::vector<quint16>> extendedAuxReadings; // those beyond the 48 of aux_data
    Array<records::TInitialDataUnit> initialData;
    Array<records::TAuxBlockData> auxBlocks;
    Array<TT5DownloadStatus> downloadStatus;
    Array<records::TSWDigXref> digitalLines; // only with software digital boards
    Array<TSetSingleStepBuffer> singleSteps; // only on system type 1

    Array<TBoardComms> boardComms;          // one a board of any kind; the board link sets them up
    Array<records::TBinFooter> binFooters;  // of the firmware last sent to each board
    Array<records::TAIBuf> auxBuffers;      // one an auxiliary input board
    Array<records::TMaintDigIO> maintDigIO; // one a software digital output board
    Array<TCANSetStat> canPositions;
    Array<TBrickSettings> bricks;
    Array<TFanSettings> fans;

    // One element a smart-battery board of the first three generations
    Array<records::TSMBsetup> smbSetup;
    Array<records::TSMBsetup> smbHeaderSetup;
    Array<records::TSMBrawData> smbRawData;
    Array<records::TSMBstatus> smbStatus;

    quint32 globalFlags = 0;
    bool startsAreHeld = false;     // see HoldStarts
    std::set<int> underMaintenance; // channels that a technician drives; no test starts on them
};

Unit &arraysUnit();
EngineArrays &arrays();

inline bool isUnderMaintenance(int channel)
{
    return arrays().underMaintenance.contains(channel);
}

// Gives the arrays the lengths that the settings record asks for, all elements cleared.
void sizeEngineArrays();

// The number of snapshots that auxiliary readings are averaged over: AiThermoFilter, as far as TAIBuf
// reaches.
int auxFilterLength();
// Whether the board has sent any since the program started. Until then its inputs have no value.
bool hasAuxReadings(int auxBoard);

} // namespace engine::base
