#pragma once

#include "datamgmt/reports/core/reportreading.h"
#include "platform/time/moment.h"

namespace datamgmt {

enum class ReportType : quint8 { Minutes, Cycles, Hours, Days };

struct TCellReading {
    // Nothing where the cell never came down to the voltage.
    struct Level {
        std::optional<double> LoadTime; // minutes
        std::optional<double> Cycle;    // the programmed one
    };
    int slot = 0; // from 1: the cell's number on paper
    int Channel = 0;
    std::optional<double> OCV, CCV; // V
    std::vector<Level> levels;      // of the ladder
    Level atTestEnd;
};

// What the report shows. The first file that can be read fills its texts.
struct TReportData {
    int RackNr = 0, BlockNr = 0; // 0: the file names carry none
    datamgmt::ReportType ReportType = ReportType::Minutes;
    QString SystemID, Comment, DataFileName;
    QString LoadStr, DisChSch, LOTno, TestCode, Storage, Factory, TypeCode;
    double TestEndV = 0; // V
    double TestTemp = 0, SampleRate = 0;
    platform::DateTime StartDate = 0, EndDate = 0; // of all cells

    std::vector<double> ladder;         // V, from the top
    std::vector<TCellReading> Readings; // by slot

    // How many levels are shown: down to the test end voltage, and the next one below it.
    size_t shownLevels() const;
};

// `TestEndV` takes the place of the one that was entered at the start of the test.
TReportData loadEndOfTest(ReportReading &reading, std::optional<double> TestEndV = {});

// In the type's unit.
std::optional<double> valueOf(const TCellReading::Level &level, ReportType type);
QString levelValueText(const TCellReading::Level &level, ReportType type); // empty for what wasn't measured
QString levelText(double voltage, ReportType type);                        // " 1.60V  (M)"
QChar unitOf(ReportType type);

} // namespace datamgmt
