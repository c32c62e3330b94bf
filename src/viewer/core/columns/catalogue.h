#pragma once

#include <QString>

#include <array>
#include <vector>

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
    FirstFlag = FirstVar + 50,
    Count = FirstFlag + 64,
    DefaultCount = DPT + 1, // these are shown at first
};
} // namespace entry

inline constexpr char standardTimeFormat[] = "D#:##:#0.00";

struct TOptionalDataSettings {
    QString Name;
    quint8 Data = 0; // its place in the catalogue
    QString Heading;
    qint8 Units = -1; // see unitsOf()
    QString Format;
    int Width = 0; // pixels
    bool Visible = false;
    int ColOrder = -1;
};

using Catalogue = std::array<TOptionalDataSettings, entry::Count>;
using Entries = std::vector<int>;

Catalogue firstStartCatalogue();
// What the Default button does: headings, units, formats and widths, and the first entries visible.
void restoreDefaults(Catalogue &catalogue);

// All visible entries by their ColOrder; those without one come last.
Entries shownEntries(const Catalogue &catalogue);
// An empty list changes nothing.
void MarkDisplayedColumns(Catalogue &catalogue, const Entries &displayed);

// Whether the options dialog offers the entry for a file of this type.
bool isOffered(int entry, int FileType);
// Indexed files lack two of the entries that they are offered.
bool isCarried(int entry, int FileType);
void HideColumnsForFileType(Catalogue &catalogue, int FileType);

} // namespace viewer
