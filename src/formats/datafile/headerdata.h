#pragma once

#include "platform/time/moment.h"
#include "records/initialdata.h"

#include <QString>

namespace formats {

using platform::DateTime;

struct THeaderData {
    quint64 Size = 0;    // of the file when the header was loaded
    qint32 FileType = 0; // 1 legacy, 2 indexed, 4 NG
    qint32 SystemType = 0;
    QString SystemID;
    qint32 TestChan = 0;
    QString TestName;
    QString TestInfo;
    QString ProcName;
    QString ProcDesc;
    float Mass = 0, Volume = 0, Area = 0;
    float C_Rate = 0, V_Rate = 0, R_Rate = 0, P_Rate = 0, I_Rate = 0, E_Rate = 0;
    float ParallelR = 0, VDivHiR = 0, VDivLoR = 0;
    qint32 HeaderIndex = 0;
    qint32 LastRecNum = 0; // of the last data point before this header
    qint32 TestStepNum = 0;
    DateTime StartDateTime = 0;
    // The channel's scale; in an NG file the user's limits.
    float MaxV = 0, MinV = 0, MaxChI = 0, MaxDisChI = 0;
    quint16 AUXtot = 0, SMBtot = 0, CANtot = 0;
    quint16 EVChamberNum = 0;
    bool HasDigIO = false;
    float MaxStepsPerSec = 0, MaxDataRate = 0;
    records::TInitialDataUnion InitialData{};
};

} // namespace formats
