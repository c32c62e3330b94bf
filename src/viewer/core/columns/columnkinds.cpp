/*
 * Describes each kind of grid column in one table row: heading, units, format, width, how its text
 * is made and where its value comes from. That source is either a small function of the record or
 * a Quantity that names a series. kindOf turns a catalogue index into its row, from which
 * layOutColumns takes the units and, for kinds with several columns, the function that lists their
 * parts. seriesOf uses the same row to tell which series stands behind a column. The lookup relies
 * on rows that follow the entry enum without a gap, which is checked at compile time.
 */
#include "viewer/core/columns/columnkinds.h"

#include "viewer/core/columns/gridcolumns.h"

namespace viewer {
namespace {

// Multipliers from the base unit to the smaller one, so milli is 1000 and not a thousandth.
// perHour divides seconds into hours, but multiplies amp-hours into coulombs and watt-hours into
// joules.
constexpr double milli = 1e3, micro = 1e6, perHour = 3600, perMinute = 60;
// Positions in CellSize, which columnFor uses to pick the size that a specific capacity is divided
// by.
constexpr int perMass = 0, perArea = 1, perVolume = 2;

// The settings keep a unit as its position in such a list, so a new unit belongs at the end:
// moving one changes what stored choices mean. Values are in seconds, and 5400 in Hours gives 5400
// / 3600 * 1 = 1.5. Standard and Seconds share the factor 1 and differ in the format.
constexpr Unit times[] = {{"Standard", ""},
                          {"Hours", " (Hr)", 1, perHour},
                          {"Minutes", " (min)", 1, perMinute},
                          {"Seconds", " (sec)"},
                          {"mS", " (mS)", milli}};
constexpr Unit capacities[] = {{"Amp-Hour", " (AHr)"},
                               {"mAHr", " (mAHr)", milli},
                               {"uAHr", " (uAHr)", micro},
                               {"Coulomb", " (C)", perHour}};
constexpr Unit energies[] = {{"Watt-Hour", " (WHr)"},
                             {"mWHr", " (mWHr)", milli},
                             {"uWHr", " (uWHr)", micro},
                             {"Joule", " (J)", perHour}};
constexpr Unit currents[] = {{"Amps", " (A)"}, {"mA", " (mA)", milli}, {"uA", " (uA)", micro}};
constexpr Unit voltages[] = {{"Volts", " (V)"}, {"mV", " (mV)", milli}, {"uV", " (uV)", micro}};
constexpr Unit powers[] = {{"Watt", " (W)"}, {"mW", " (mW)", milli}, {"uW", " (uW)", micro}};
// The suffixes are empty because waveformParts writes the unit into its four headings. Its
// prefixes must keep the order of this list.
constexpr Unit waveforms[] = {{"AHr-WHr", ""}, {"mAHr-mWHr", "", milli}, {"uAHr-uWHr", "", micro}};
constexpr Unit resistances[] = {{"Ohms", " (Ohms)"}, {"mOhms", " (mOhms)", milli}};
constexpr Unit conductivities[] = {{"S", " (S)"}, {"mS", " (mS)", milli}, {"uS", " (uS)", micro}};
// GridColumn::scaled divides, multiplies and then adds the offset: 25 C becomes 25 / 5 * 9 + 32 =
// 77 F.
constexpr Unit temperatures[] = {{"C", " (C)"}, {"F", " (F)", 9, 5, 32}};
// A list of one still matters: with a unit outside it the column is marked blank, whereas an entry
// with no list at all never is.
constexpr Unit humidities[] = {{"%", ""}};
// Neither unit scales the number. The choice acts through its index alone, for which UnitIndex has
// the name Milliseconds.
constexpr Unit dates[] = {{"Standard", ""}, {"mS", ""}};
constexpr Unit loops[] = {{"Count up", ""}, {"Count down", ""}};
// The divisor 1 is a stand-by for a cell whose size isn't known. Otherwise columnFor puts the size
// in its place: 2 Ah with a mass of 4 gives 2 / 4 * 1000 = 500 mAh/g.
constexpr Unit specificCapacities[] = {{"Ah/g", " (Ah/g)", 1, 1, 0, perMass},
                                       {"mAh/g", " (mAh/g)", milli, 1, 0, perMass},
                                       {"uAh/g", " (uAh/g)", micro, 1, 0, perMass},
                                       {"C/g", " (C/g)", perHour, 1, 0, perMass},
                                       {"Ah/cm2", " (Ah/cm2)", 1, 1, 0, perArea},
                                       {"mAh/cm2", " (mAh/cm2)", milli, 1, 0, perArea},
                                       {"uAh/cm2", " (uAh/cm2)", micro, 1, 0, perArea},
                                       {"C/cm2", " (C/cm2)", perHour, 1, 0, perArea},
                                       {"Ah/cm3", " (Ah/cm3)", 1, 1, 0, perVolume},
                                       {"mAh/cm3", " (mAh/cm3)", milli, 1, 0, perVolume},
                                       {"uAh/cm3", " (uAh/cm3)", micro, 1, 0, perVolume},
                                       {"C/cm3", " (C/cm3)", perHour, 1, 0, perVolume}};
constexpr std::span<const Unit> none;

constexpr char whole[] = "#,##0", threePlaces[] = "#,##0.###", fourPlaces[] = "#,##0.####";

// The member is a template argument, so each use yields a plain function with the signature
// ColumnValue stores. The current is left out, as these values don't depend on it.
template<auto member>
double of(const Record &record, double)
{
    return double(record.*member);
}

// Uses the current handed in, not one read from the record, so the power takes the sign that the
// Current column shows: 3.5 V at -2 A gives -7 W.
double powerOf(const Record &record, double current)
{
    return record.Voltage * current;
}

double resistanceOf(const Record &record, double current)
{
    // At or below this the current counts as none and the result is 0, which keeps a resting cell
    // from dividing by zero. The absolute value lets negative currents through, and their
    // resistance is negative.
    constexpr double leastCurrent = 1e-15;
    return std::abs(current) > leastCurrent ? record.Voltage / current : 0;
}

double conductivityOf(const Record &record, double current)
{
    // The limit is on the voltage here, since that is the divisor; a shorted or absent cell shows
    // 0.
    constexpr double leastVoltage = 1e-10;
    return std::abs(record.Voltage) > leastVoltage ? current / record.Voltage : 0;
}

// A width of 0 leaves the column at the width set for its entry, as layOutColumns takes over only
// widths above 0.
std::vector<ColumnPart> withHeadings(const QStringList &headings, int width = 0)
{
    std::vector<ColumnPart> parts;
    for (const QString &heading : headings)
        parts.push_back({heading, width});
    return parts;
}

// Numbers the inputs from 1, since the list's size is read before the new heading joins it: the
// first unit "V" gives "AUX1 [V]". A file without such inputs yields no parts, and so no column.
std::vector<ColumnPart> auxParts(const GridColumn &, const FileFacts &file)
{
    QStringList headings;
    for (const QString &unit : file.inputs.auxUnits)
        headings << QString("AUX%1 [%2]").arg(headings.size() + 1).arg(unit);
    return withHeadings(headings);
}

std::vector<ColumnPart> smbParts(const GridColumn &, const FileFacts &file)
{
    constexpr int width = 80, wideWidth = 100;
    // Positions counted from 0. A file may have fewer fields, hence the check below: with 20 of
    // them only position 9 is widened.
    constexpr size_t wideFields[] = {9, 36};
    std::vector<ColumnPart> parts = withHeadings(file.inputs.smbFields, width);
    for (const size_t field : wideFields) {
        if (field < parts.size())
            parts[field].width = wideWidth;
    }
    return parts;
}

std::vector<ColumnPart> canParts(const GridColumn &, const FileFacts &file)
{
    constexpr int width = 200;
    return withHeadings(file.inputs.canSignals, width);
}

// The order of the headings is the order of the part numbers 0 to 3, which seriesOf passes on to
// pick the total.
std::vector<ColumnPart> waveformParts(const GridColumn &column, const FileFacts &)
{
    // Unit 1 gives "WF Chg Cap(mAHr)". value() returns an empty text for a position outside the
    // list, so a unit that isn't known gets no prefix instead of failing.
    const QString prefix = QStringList{"", "m", "u"}.value(column.unit);
    return withHeadings({"WF Chg Cap(" + prefix + "AHr)", "WF Dis Cap(" + prefix + "AHr)",
                         "WF Chg E(" + prefix + "WHr)", "WF Dis E(" + prefix + "WHr)"});
}

// Only the headings are made here. The chosen direction also stays in column.unit, for whoever
// fills the cells.
std::vector<ColumnPart> loopParts(const GridColumn &column, const FileFacts &)
{
    const QString counting = column.unit == CountDown ? " (Cnt DN)" : "";
    return withHeadings({"Loop1" + counting, "Loop2" + counting, "Loop3" + counting, "Loop4" + counting});
}

// Needed because the template above reads data members only, and this number comes from a call.
double countedCycleOf(const Record &record, double)
{
    return double(record.countedCycle());
}

// Hands back the current it was given, so that sign handling stays with the caller.
double currentOf(const Record &, double current)
{
    return current;
}

using enum Cell;

// clang-format off
constexpr ColumnKind columnKinds[] = {
    {entry::RecordNum, "Record num", "Rec", none, whole, 64, Formatted, of<&Record::RecNum>, ShownAtFirst},
    {entry::CycleP, "Cycle P", "Cycle P", none, whole, 64, Formatted, of<&Record::CycleNumProc>, ShownAtFirst},
    {entry::CycleC, "Cycle C", "Cycle C", none, whole, 64, Whole, countedCycleOf, ShownAtFirst},
    {entry::Step, "Step", "Step", none, whole, 40, Formatted, of<&Record::StepNum>, ShownAtFirst},
    {entry::TestTime, "Test Time", "Test Time", times, standardTimeFormat, 112,
     Time, of<&Record::TestTime>, ShownAtFirst + VariesInTraces},
    {entry::StepTime, "Step Time", "Step Time", times, standardTimeFormat, 112,
     Time, of<&Record::StepTime>, ShownAtFirst + VariesInTraces},
    {entry::Capacity, "Capacity", "Capacity", capacities, threePlaces, 64,
     Formatted, of<&Record::Capacity>, ShownAtFirst, {"Capacity (AHr)", nullptr, 96}},
    {entry::Energy, "Energy", "Energy", energies, threePlaces, 64,
     Formatted, of<&Record::Energy>, ShownAtFirst, {"Energy (WHr)", nullptr, 96}},
    {entry::Current, "Current", "Current", currents, threePlaces, 64,
     Formatted, currentOf, ShownAtFirst + VariesInTraces, {"Current (A)", nullptr, 80}},
    {entry::Voltage, "Voltage", "Voltage", voltages, threePlaces, 64,
     Formatted, of<&Record::Voltage>, ShownAtFirst + VariesInTraces, {"Voltage (V)", nullptr, 80}},
    {entry::Mode, "Mode", "MD", none, whole, 40, StepKind, of<&Record::shownMode>, ShownAtFirst + FixedFormat},
    {entry::ESCode, "ES Code", "ES", none, whole, 40, Whole, of<&Record::EndCode>, ShownAtFirst + FixedFormat},
    {entry::DPT, "DPT", "DPT Time", dates, whole, 156, Date, of<&Record::DPtTime>, ShownAtFirst + FixedFormat},
    {entry::ACImpedance, "AC Impedance", "AC Imp", resistances, fourPlaces, 64, Formatted, Quantity::ACImpedance},
    {entry::DCIR, "DCIR", "DCIR", resistances, fourPlaces, 64, Formatted, Quantity::DCIR},
    {entry::DigitalIO, "Digital I/O", "DIG I/O", none, whole, 130,
     DigitalLines, Quantity::DigitalIO, FixedFormat + NotInIndexedFiles},
    {entry::EVTemp, "EV Temp", "EV Temp", temperatures, fourPlaces, 64, Formatted, Quantity::ChamberTemperature},
    {entry::EVHum, "EV Hum", "EV Hum", humidities, fourPlaces, 64, Formatted, Quantity::ChamberHumidity},
    {entry::IRange, "I Range", "I Range", none, whole, 64, Whole, of<&Record::Range>, FixedFormat + NotInIndexedFiles},
    {entry::AUX, "AUX", "AUX", none, whole, 64, Formatted, Quantity::AuxInput, 0, {}, auxParts},
    {entry::SMB, "SMB", "SMB", none, whole, 64, StoredText, Quantity::BatteryField, 0, {}, smbParts},
    {entry::CAN, "CAN", "CAN", none, whole, 64, Formatted, Quantity::CANSignal, 0, {}, canParts},
    {entry::SubRoutine, "SubRoutine", "Sub.lvl", none, whole, 64,
     StoredText, of<&Record::subLevel>, FixedFormat, {nullptr, nullptr, 80}},
    {entry::SpecCapacity, "Spec. Capacity", "S.Capacity", specificCapacities, threePlaces, 64,
     Formatted, of<&Record::Capacity>, 0, {nullptr, nullptr, 80}},
    {entry::Power, "Power", "Power", powers, threePlaces, 64, Formatted, powerOf, VariesInTraces},
    {entry::WF, "WF", "WF", waveforms, threePlaces, 64, Formatted, Quantity::WaveformTotal, 0, {}, waveformParts},
    {entry::Loop, "Loop", "Loop", loops, whole, 64, Whole, Quantity::Loop, FixedFormat, {}, loopParts},
    {entry::Resistance, "Resistance", "Resistance", resistances, fourPlaces, 74,
     Formatted, resistanceOf, VariesInTraces},
    {entry::Conductivity, "Conductivity", "Conductivity", conductivities, fourPlaces, 74, Formatted, conductivityOf},
    {entry::ESR, "ESR", "ESR", resistances, fourPlaces, 74, Formatted, Quantity::ESR, 0, {nullptr, threePlaces, 0}},
    {entry::HCAHr, "HC-AHr", "HC-AHr", capacities, threePlaces, 64, Formatted, Quantity::HCAHr, HeadingTellsUnit},
    {entry::HCWHr, "HC-WHr", "HC-WHr", energies, threePlaces, 64, Formatted, Quantity::HCWHr, HeadingTellsUnit},
    {entry::FirstVar, "VAR", "VAR", none, fourPlaces, 64,
     Formatted, Quantity::Variable, 0, {}, nullptr, variableCount, 15},
    {entry::FirstFlag, "GlobFlag", "GlobFlag", none, whole, 74,
     Whole, Quantity::GlobalFlag, FixedFormat, {}, nullptr, flagCount, 32},
};
// clang-format on

constexpr bool coversCatalogue()
{
    // Walks the rows with the index at which the next one must start. A missing, doubled or
    // misplaced row makes the two differ.
    int next = 0;
    for (const ColumnKind &kind : columnKinds) {
        if (kind.entry != next)
            return false;
        // A row may stand for a whole range: the VAR row moves this on by variableCount, to
        // FirstFlag.
        next += kind.entries;
    }
    // Catches rows missing at the end, which the loop can't notice.
    return next == entry::Count;
}
static_assert(coversCatalogue(), "A row for each place in the catalogue, in its order");

} // namespace

// Finds the first row whose range ends beyond the index, which is the right one only because the
// rows ascend without gaps. FirstVar + 3 passes all single rows and stops at VAR. The index must
// be below entry::Count, as the search result is used without a check for the end.
const ColumnKind &kindOf(int index)
{
    return *std::ranges::find_if(
        columnKinds, [index](const ColumnKind &kind) { return index < kind.entry + kind.entries; });
}

// The number within the series is the part for an entry of several columns, and otherwise the
// distance from the start of the row's range: FirstVar + 3 gives 3, a single entry 0. It means
// something only for kinds where isSeries() holds.
SeriesKey seriesOf(int index, int part)
{
    const ColumnKind &kind = kindOf(index);
    return {kind.value.quantity, kind.partsOf ? part : index - kind.entry};
}

} // namespace viewer
