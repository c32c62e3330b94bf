#pragma once

#include "platform/files/file.h"
#include "records/channel.h"
#include "records/forward.h"
#include "records/vocabulary.h"

// What a test that is continued needs to know from its data file.
namespace frontend {

// Of the last header. Above 0 when the test stopped inside a subroutine.
Result<int> GetDataFileSubLevel(const QString &path);
// The procedure's file name in the last header.
Result<QString> GetDataFileProcName(const QString &path);

// In the order of their chain; never empty.
Result<std::vector<records::HeaderType>> readHeaders(const platform::File &file);

// What the records behind a header are scaled by.
struct SectionScales {
    int systemType = 0;
    records::ChParm channel{};
    records::BrdTypeStruct board{};
    records::ExtParam extension{};
};
Result<SectionScales> readScales(const platform::File &file, const records::HeaderType &header);

struct RecordValues {
    int mode = 0;
    int RF2 = 0;
    double testTime = 0, stepTime = 0; // s
    int step = 0;                      // from 1
    int cycle = 0;
    double capacity = 0; // Ah
    double energy = 0;   // Wh
    std::array<int, 4> loopCounts{};
};

// The current that the raw value 65535 stands for in that mode and range; 0 in a mode without one.
float fullScaleCurrent(records::Mode mode, quint8 MRBstate, const SectionScales &scales);
// The charge and energy stand in the full scale of the mode `counted`.
RecordValues valuesOf(const records::chInfoType &record, const SectionScales &scales, records::Mode counted,
                      float fullScale);

// A procedure that has ended stands in the step that it ran last.
struct RestartPoint : RecordValues {
    float C_Rate = 0, ParallelR = 0, VDivHiR = 0, VDivLoR = 0; // of the first header
    int chamber = 0;                                           // that the test was in last; 0: none
    int regimeLine = 0;                                        // 0: it was no part of a regime
    int endStep = 0;                                           // with which it ended; 0: it hasn't
    QString subroutine;                                        // that its step is in; empty outside
};

// At the record of that number, or below 1 at the last one. Makes the engine close the file first.
Result<RestartPoint> ReadRestartPoint(const QString &path, int recordNumber);

} // namespace frontend
