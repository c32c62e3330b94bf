#pragma once

#include "viewer/core/store.h"

#include <span>

// All that the viewer knows of its columns: a new one is a line in `entry` and a row of the table.
namespace viewer {

// The places in the catalogue, as settings and option files know them.
namespace entry {
enum : int {
    RecordNum,
    CycleP,
    CycleC,
    Step,
    TestTime,
    StepTime,
    Capacity,
    Energy,
    Current,
    Voltage,
    Mode,
    ESCode,
    DPT,
    ACImpedance,
    DCIR,
    DigitalIO,
    EVTemp,
    EVHum,
    IRange,
    AUX,
    SMB,
    CAN,
    SubRoutine,
    SpecCapacity,
    Power,
    WF,
    Loop,
    Resistance,
    Conductivity,
    ESR,
    HCAHr,
    HCWHr,
    FirstVar,
    FirstFlag = FirstVar + variableCount,
    Count = FirstFlag + flagCount,
};
} // namespace entry

inline constexpr char standardTimeFormat[] = "D#:##:#0.00";

struct Unit {
    const char *name;   // in the list
    const char *suffix; // of the heading
    double factor = 1, divisor = 1, offset = 0;
    int perSize = -1; // the value is per this CellSize
};

// Of the entries that take more from their unit than a factor.
enum UnitIndex { StandardUnit = 0, Milliseconds = 1, CountDown = 1 };

// How a cell's text is made of its value.
enum class Cell : quint8 { Formatted, Whole, Time, Date, StepKind, DigitalLines, StoredText };

enum ColumnTrait {
    ShownAtFirst = 1,
    FixedFormat = 2,
    VariesInTraces = 4,   // or else the samples of a scope trace repeat the record's text
    HeadingTellsUnit = 8, // the first of its units
    NotInIndexedFiles = 16,
};

// Of a record, with the current as the Current column shows it, or else of a series.
struct ColumnValue {
    constexpr ColumnValue(double (*ofRecord)(const Record &, double current)) : ofRecord(ofRecord) {}
    constexpr ColumnValue(Quantity quantity) : quantity(quantity) {}

    double (*ofRecord)(const Record &, double current) = nullptr;
    Quantity quantity{};
};

struct GridColumn;

struct ColumnPart {
    QString heading;
    int width = 0; // that of the entry
};

struct ColumnKind {
    int entry;
    const char *name, *heading;  // with a number behind them where the kind has several entries
    std::span<const Unit> units; // empty without a choice
    const char *format;
    int width;
    Cell cell;
    ColumnValue value;
    int traits = 0;
    // What the Default button gives in place of what is shown at the first start.
    struct {
        const char *heading = nullptr, *format = nullptr;
        int width = 0;
    } defaults{};
    // For an entry of several columns.
    std::vector<ColumnPart> (*partsOf)(const GridColumn &, const FileFacts &) = nullptr;
    int entries = 1, entriesInOlderFiles = entries; // of legacy and indexed files

    bool has(ColumnTrait trait) const { return (traits & trait) != 0; }
    bool isTime() const { return cell == Cell::Time; }
    bool isSeries() const { return !value.ofRecord; }
};

const ColumnKind &kindOf(int entry);
// Of an entry that is one.
SeriesKey seriesOf(int entry, int part);

} // namespace viewer
