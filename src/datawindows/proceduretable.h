#pragma once

#include "formats/datafile/readdatafile.h"

namespace datawindows {

enum class ProcType { Regular, ControllerBoard };

// The procedure of a data file's current section as rows of texts: each step takes as many as it has limits,
// ends or reports, and an empty one follows.
struct ProcedureTable {
    enum Column {
        Step,
        Type,
        Mode,
        Value,
        Limit,
        LimitValue,
        EndType,
        Oper,
        EndValue,
        Goto,
        ReportType,
        ReportValue,
        Options,
        Note,
        ColumnCount,
    };
    struct Heading {
        const char *text;
        double width; // in default columns
    };
    static constexpr Heading headings[ColumnCount] = {
        {"Step", 0.5},      {"Type", 1},     {"Mode", 0.8},    {"Value", 1.1},  {"Limit", 0.8},
        {"Value", 1.1},     {"End Type", 1}, {"Oper", 0.5},    {"Value", 1.15}, {"Goto", 0.5},
        {"Report Type", 1}, {"Value", 1.1},  {"Options", 0.7}, {"Step Note", 2}};
    using Row = std::array<QString, ColumnCount>;

    QString dataFileName, procName, procDesc;
    std::vector<Row> rows;
};

ProcedureTable FillProcGrid(formats::TReadDataFile &reader, ProcType type);

// On the program's printer. Nothing is printed when the operator gives no name for a PDF file.
Result<void> printProcedure(const ProcedureTable &table);

} // namespace datawindows
