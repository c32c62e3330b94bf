#pragma once

#include "records/startkind.h"

#include <QString>

namespace engine {

struct StartRequest {
    int channel = -1; // negative: none is addressed
    records::StartKind kind = records::StartKind::SelectedChannels;
    QString subName;     // takes the place of PName while the channel is in a subroutine
    bool silent = false; // refusals are told by the result alone
    QString TestComment;
    QString CANprof;
    int CANpos = -1; // from 0; -1: none
    float VDivLoR = 0, VDivHiR = 0, ParallelR = 0;
    QString RegimeProcName; // the procedure with which a running regime goes on
    QString RegimeName;     // the regime to begin
    bool AbsTRepAlign = false;
    quint8 Lost2ndBoardsFlags = 0;
    quint8 VGain = 0;
    int ChamberNum = 0;
    bool UseSpecCap = false;
    float Mass = 0, Crate = 0;
    int TotCycles = 0, StartCycle = 0;
    QString PName; // the procedure file below the procedure folder, with its extension
    QString TName; // the data file's name without its extension
    // Of the start dialog; without one, what was entered there last belongs to another test.
    bool hasStartPage = true;
};

enum class StartResult : qint16 {
    Accepted = 0,
    RegimeOnManyChannels = 10,
    AdvancedRegime = 12,
    NoProcedure = 14,
    NotActive = 15,
    NotSelected = 16,
    NotSuspended = 17,
    NameTooLong = 18,
    NameInArchive = 19,
    NameInTestPro = 20,
    ChamberInUse = 21,
    InvalidEntry = 22,
    ChannelInUse = 23,
    NoChannels = 24,
    ChamberInUseForOne = 25,
    InvalidName = 30,
    Unsupported = 31,
    FileFailure = 32,
    Cancelled = 33, // by the operator, who needs no message
};

} // namespace engine
