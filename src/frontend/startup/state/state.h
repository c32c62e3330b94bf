#pragma once

#include "frontend/startup/state/settings.h"
#include "platform/checked.h"
#include "records/channelstate.h"
#include "records/forward.h"
#include "records/initialdata.h"
#include "records/numbers.h"
#include "records/starttest.h"
#include "records/system.h"

#include <QHash>

#include <set>

namespace frontend {

using platform::Array;
using records::ChannelState;

struct QuickViewTrace {
    enum Excursion { InBand, BelowBand, AboveBand };

    std::array<qint32, 10> Samples{}; // raw voltages, a ring
    int NextSlot = 0;
    records::DateTime LastSampleTime = 0;
    qint32 ScaleRaw = 0, MaxRaw = 0, MinRaw = 0; // the fixed scales in this channel's raw units
    Excursion LockState = InBand;
};

// What the status grid shows for a channel.
struct ChannelCell {
    QString text;
    records::Color textColor = 0;
    records::Color backColor = 0xFFFFFF;

    bool operator==(const ChannelCell &) const = default;
};

using AutoDisplayData = std::array<quint8, 16>;
inline constexpr int autoDisplayBoards = 17;

// Everything that the front end knows of the tester. The engine works on the arrays and the shared variables
// in place, so none is resized once it is bound. On the UI thread only. A wrong index throws.
struct State {
    Paths paths;
    Settings settings{};
    records::TDebugSwitches debugSwitches{};
    QuickViewSettings quickView;

    // One element a channel
    Array<records::VBPositionData> positions;
    Array<records::VBPositionDataExt> positionExts;
    Array<records::VBchInfoType> status;
    Array<records::TVBChParm> chParms;
    Array<records::TVBExtParam> extParams;
    Array<records::TCombChan> combinedChannels;
    Array<records::TRegimeSlot> RemoteStartNames;
    Array<records::TVoltDivSpec> voltageDividers;
    Array<QuickViewTrace> QuickTraces;
    Array<ChannelCell> cells;

    Array<quint16> BoardPositionTable; // the channel of each position on each board
    Array<records::TVBBrdTypeStruct> boards;
    Array<records::VBAiBoardParam> auxBoards;
    Array<records::TRawAuxReadings> rawAuxReadings;
    Array<AutoDisplayData> AutoDisplayTable;            // by auxiliary board
    Array<records::TEVChamberStatus> EVChamberStatus;   // by chamber number
    Array<records::Type18ChamberRecord> type18Chambers; // by chamber number less one

    // Filled by the start dialog, read by the engine
    records::VBInitial2Data initial2Data{};
    records::VBInitial3Data initial3Data{};
    records::VBInitial5Data initial5Data{};
    records::VBInitial6Data initial6Data{};
    records::VBInitial7Data initial7Data{};
    records::VBInitial11Data initial11Data{};
    records::TAdvancedStartData AdvancedStartRecord{};

    // Shared with the engine
    records::TCommCounters LinkCounters{};
    quint16 WindowModeRequest = 0; // bit 0: minimise the frame, bit 1: hide the status window
    quint16 EngineRequests = 0;    // records::EngineRequest
    records::WordBool StartMsgPending = 0;
    records::DateTime EdaDownloadStart = 0;
    qint32 OperatorUserID = 0;
    qint32 downloadBoard = -1;
    qint16 auditSkipChannel = -1;
    qint16 powerFailBoard = 0;
    qint16 powerFailChannel = 0;

    QHash<QString, records::DateTime> undeletedRequests; // served files that stay, by their time of writing
    QHash<QString, QByteArray> unfinishedStarts;         // as the last pass found them, by their names
    // Old when the program started, by their time of writing.
    QHash<QString, records::DateTime> outdatedStarts;

    std::set<int> suspendedWithRange; // channels that were not resumed since

    int CurrentChannel = 0;      // the channel in focus
    bool BatchResume = false;    // resumed channels wait for the next NewSentStartMsg
    bool lacksExtParams = false; // Ext.cfg could not be read, and must not be written
    bool GridReady = false;
    bool StartupComplete = false;
};

State &state();

inline Settings &settings()
{
    return state().settings;
}

inline const Paths &paths()
{
    return state().paths;
}

inline int channelCount()
{
    return settings().Max_Channels;
}

// `name` in the system's folder.
QString systemFile(QStringView name);

// Channels count from 0 everywhere, except for the operator.
int shownNumber(int channel);
std::optional<int> channelOfShownNumber(qint64 number);

ChannelState stateOf(int channel);
const records::TVBBrdTypeStruct &boardOf(int channel);

// The channels that are marked for a start: how many, and the first one or -1.
int CountSelected();
int SelectedChan();

} // namespace frontend
