#pragma once

#include "records/channelstate.h"
#include "records/startkind.h"

#include <QString>

namespace frontend {

struct StartRequest {
    int subChNr = -1; // -1: all selected channels
    records::StartKind StartOption = records::StartKind::SelectedChannels;
    QString subName;
    QString TName; // the data file's name without its extension
    QString PName; // the procedure file, with its extension
    int StartCycle = 0;
    int TotCycles = 0;
    float Crate = 0;
    float Mass = 0;
    int UseSpecCap = 0;
    int ChamberNum = 0;
    int VGain = 0;
    int Lost2ndBoardsFlags = 0;
    int AbsTRepAlign = 0;
    QString RegimeName;
    QString RegimeProcName;
    float ParallelR = 0;
    float VDivHiR = 0;
    float VDivLoR = 0;
    int CANpos = 0;
    QString CANprof;
    QString TestComment;
};

// The engine tells its own refusals.
void StartTest(const StartRequest &request);

// The channel that drives the cell of this one: the first where several are joined.
int drivingChannel(int channel);
// Stops the channel, or its frequency response measurement, and logs the event.
void stopChannel(int channel);
// The same without the event, for who has changed its state since he found it.
void stopChannel(int channel, records::ChannelState found);
// The same to what drives its cell, for somebody or a client who means this very channel: a resume of many
// then asks about it. Asks for no right.
void suspendChannel(int channel);
// The same for somebody at the screen. If no test was there he may have meant another channel, and is told.
void suspendForOperator(int channel);

// What drives the channel's cell: at once, or during a BatchResume with the next calls of NewSentStartMsg.
void ResumeChannel(int channel);
// Once a second: remote clients and the engine itself resume channels too. If such a one is stopped again, it
// no longer stands with its range.
void noteResumedByOthers();

// Its board has stopped the test for good: the engine refuses to resume it, and tells the operator.
bool needsReset(int channel);

// Whether a test or a measurement goes on there, or will without anybody's doing.
bool goesOn(int channel);

// All of the advanced start record but UseSMBRefresh.
void ClearAdvancedStartData();

} // namespace frontend
