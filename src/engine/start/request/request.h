#pragma once

#include "records/starttest.h"

#include <QString>

namespace engine::start {

struct StartRequest {
    int channel = -1; // negative: none is addressed
    records::StartKind kind = records::StartKind::SelectedChannels;
    QString subName;
    bool silent = false; // refusals are told by the result alone
    QString TestComment;
    QString CANprof;
    int CANpos = 0;
    float VDivLoR = 0, VDivHiR = 0, ParallelR = 0;
    QString RegimeProcName;
    QString RegimeName;
    bool AbsTRepAlign = false;
    quint8 Lost2ndBoardsFlags = 0;
    quint8 VGain = 0;
    int ChamberNum = 0;
    bool UseSpecCap = false;
    float Mass = 0, Crate = 0;
    int TotCycles = 0, StartCycle = 0;
    QString PName; // the procedure file below the procedure folder, with its extension
    QString TName; // the data file's name without its extension
};

enum class StartResult : qint16 {
    Accepted = 0,
    NoProcedure = 14,
    NameTooLong = 18,
    NameInArchive = 19,
    NameInTestPro = 20,
    InvalidMass = 22,
    ChannelInUse = 23,
    NoChannels = 24,
    InvalidName = 30,
    Unsupported = 31,
};

// Checks the request and leaves each channel concerned in state Start, for NewSentStartMsg to take it from
// there.
StartResult StartTestOnChannels(StartRequest request);

} // namespace engine::start
