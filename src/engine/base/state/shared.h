#pragma once

#include "engine/base/state/checked.h"
#include "engine/base/unit.h"
#include "platform/time/moment.h"
#include "records/forward.h"
#include "records/numbers.h"

#include <QString>

namespace engine::base {

struct TSystemSettings1 {
    QString SystemID;
    QString TrevikPath; // the installation's root
    QString SysPath;    // this system's folder
    QString ProcPath;
};

// What the front end owns and InitializeVars binds. The engine works on it in place, on the UI thread only.
struct Shared {
    TSystemSettings1 paths;
    Bound<records::TSystemRecord> settings;
    QString chamberAddress;

    // One element a channel
    BoundArray<records::VBPositionData> positions;
    BoundArray<records::VBPositionDataExt> positionExts;
    BoundArray<records::VBchInfoType> status;
    BoundArray<records::TVBExtParam> extParams;
    BoundArray<records::TVBChParm> chParms;
    BoundArray<records::TCombChan> combinedChannels;
    BoundArray<records::TRegimeSlot> regimeSlots;
    BoundArray<records::TVoltDivSpec> voltageDividers;

    BoundArray<quint16> channelMap; // the channel of each position on each board
    BoundArray<records::TVBBrdTypeStruct> boards;
    BoundArray<records::VBAiBoardParam> auxBoards;
    BoundArray<records::TRawAuxReadings> rawAuxReadings;
    BoundArray<records::TEVChamberStatus> chambers; // by chamber number

    Bound<records::VBInitial2Data> initial2Data;
    Bound<records::VBInitial3Data> initial3Data;
    Bound<records::VBInitial5Data> initial5Data;
    Bound<records::VBInitial6Data> initial6Data;
    Bound<records::VBInitial7Data> initial7Data;
    Bound<records::VBInitial11Data> initial11Data;
    Bound<records::TAdvancedStartData> advancedStart;

    Bound<records::TCommCounters> commCounters;
    Bound<records::TDebugSwitches> debugSwitches;
    void *memShare = nullptr;              // the handle of the shared-memory library
    Bound<quint16> windowRequest;          // bit 0: minimise the main window, bit 1: hide the status window
    Bound<records::WordBool> startPending; // the start-confirmation word
    Bound<quint16> engineRequests;         // records::EngineRequest
    Bound<qint32> downloadBoard;           // -1 while no firmware is being sent
    Bound<qint16> auditSkipChannel;
    Bound<platform::DateTime> analyzerHeartbeat;
    Bound<qint16> powerFailBoard;
    Bound<qint16> powerFailChannel;
    Bound<qint32> userId;
};

Unit &sharedUnit();
Shared &shared();

// False until InitializeVars has bound every array, and while the library is not attached.
bool isBound();

inline records::TSystemRecord &settings()
{
    return *shared().settings;
}

inline int channelCount()
{
    return shared().status.count();
}

// `name` in the system's folder.
QString systemFile(QStringView name);

// Major << 24, minor << 16, build.
constexpr qint32 GetEngineVersion()
{
    return 0x030300D3;
}

} // namespace engine::base
