/*
 * Translates the codes of steps, modes, limits, ends, operators and reports into grid names and
 * padded file codes, and back. Every table is indexed by its code: going out is a bounds-checked
 * index, coming back a search whose position is cast to the code. The public functions only pick
 * the table and the column, apart from modes and limits, which fall back on each other's codes,
 * and the two NG sensors, whose names depend on the system.
 */
#include "procedure_editor/core/vocabulary/names.h"

#include "platform/texts/text.h"
#include "procedure_editor/core/config/systemsettings.h"
#include "procedure_editor/core/vocabulary/ends.h"

namespace editor {
namespace {

// Codes are padded to this width but not cut to it, so a longer one in a table would shift
// whatever follows it in a file.
constexpr qsizetype codeWidth = 8;
constexpr qsizetype operatorWidth = 3;

// Each table is indexed by its codes; that of the ends is endRows. Blanks in front of a file's code are part
// of it.
struct Entry {
    QStringView name;
    // Empty where there is none, as for "pRate" among the step types; it is then written as
    // blanks.
    QStringView code;
};
using Table = std::span<const Entry>;

// clang-format off
constexpr Entry stepTypes[] = {
    {u"Charge", u" Charge"}, {u"Discharge", u"Dischrge"}, {u"Rest", u"  Rest"}, {u"Pause", u" Pause"},
    {u"Advance Cycle", u"AdvCycle"}, {u"End", u"  End"}, {u"ExtChg", u"Ext Chg"}, {u"ExtDis", u"Ext Dis"},
    {u"Do1", u"  Do 1"}, {u"Do2", u"  Do 2"}, {u"Do3", u"  Do 3"}, {u"Do4", u"  Do 4"},
    {u"Loop1", u" Loop 1"}, {u"Loop2", u" Loop 2"}, {u"Loop3", u" Loop 3"}, {u"Loop4", u" Loop 4"},
    {u"Sub-Routine", u"SubRout"}, {u"Pulse Charge", u"Pls Chg"}, {u"Pulse Discharge", u"Pls Dis"},
    {u"I/O: out", u"I/O Out"}, {u"E-Chamber", u"EnvChmbr"}, {u"End On Cycle", u"EndOnCyc"}, {u"Scan", u"Scan"},
    {u"AC Imp", u"AC Imp"}, {u"AC Imp C", u"AC Imp C"}, {u"FRA", u"  FRA"}, {u"pRate"}, {}, {},
    {u"Set SMB"}, {}, {}, {}, {}, {},
    {u"ZodeZaro", u"ZodeZaro"}, {u"External Pulse Charge", u"EPC"}, {u"EDA", u"  EDA"},
    {u"Chg Func", u"Chg Func"}, {u"Dis Func", u"Dis Func"}, {u"Set SMB Ext"},
    {u"EMLP Chg", u"EMLP Chg"}, {u"EMLP Dis", u"EMLP Dis"}, {u"Cell Balance", u"Cell Bal"},
    {u"SMB Charge", u"SMB Chg"}, {u"AMLP", u"AMLP"}, {u"SMB Refresh", u"SMB Refr"},
};

// Some codes occur twice once their blanks are trimmed: "Current" fits positions 0 and 6. A search
// stops at the first, so reading a file gives plain Current, never Current (High). The order of
// the rows matters for that too.
constexpr Entry modes[] = {
    {u"Current", u"Current"}, {u"Voltage", u"Voltage"}, {u"Power", u" Power"}, {u"Resistance", u" Resis"},
    {u"FileName"}, {u"Bits"}, {u"Current (High)", u" Current"}, {u"Resistance (High)", u" Resis"},
    {u"Address", u"Address"}, {u"Pulse Count", u"PulseCnt"}, {u"Power (High)", u" Power"},
    {u"EXTERNAL", u"EXTERNAL"}, {u"Cells", u"Cells"}, {u"Activate", u"Activ"}, {u"Deactivate", u"Deactiv"},
};

// The first four codes stand at the same positions as in modes, which ModeFromCode relies on. "Not
// in use" stands twice, and a search by name finds the one at 5.
constexpr Entry limits[] = {
    {u"Current", u"Current"}, {u"Voltage", u"Voltage"}, {u"Power", u" Power"}, {u"Resistance", u" Resis"},
    {u"CAN", u"CAN"}, {u"Not in use"}, {u"Resistance (Low)", u" Resis"}, {u"Not in use"}, {}, {}, {},
    {u"Current (Low)", u" Current"}, {u"Power (Low)", u" Power"},
    {u"Repeat count", u"RptCnt"}, {u"Suppression count", u"SupprCnt"}, {u"SMBVolt", u"SMBVolt"},
};

// The last row has no name, so the grid can't look it up. Trimmed, its code equals that of the
// first, so "=" is read as the first operator in either spelling.
constexpr Entry operators[] = {
    {u"=", u" ="}, {u"+", u" +"}, {u"-", u" -"}, {u">=", u">="}, {u"<=", u"<="}, {u"<pk", u"<pk"},
    {u"+d1", u"+d1"}, {u"-d1", u"-d1"}, {u"+d2", u"+d2"}, {u"-d2", u"-d2"}, {u"<", u" <"}, {u">*", u">*"},
    {u">d1", u">d1"}, {u"<d1", u"<d1"}, {u":", u" :"}, {u"n/a", u"n/a"}, {{}, u"="},
};

// Codes are compared letter by letter, so odd spellings such as "Themocpl" are part of the file
// format.
constexpr Entry reports[] = {
    {u"No Report", u" No Rpt"}, {u"LastOnly", u"LastOnly"}, {u"Step Time", u"StepTime"},
    {u"Current", u"Current"}, {u"Voltage", u"Voltage"}, {u"Amp Hour", u"Amp Hour"}, {u"Watt Hour", u"Watt Hr"},
    {u"Aux Volt", u"Aux Volt"}, {u"Thermocouple", u"Themocpl"}, {u"Thermocouple: T", u" Therm_T"},
    {u"Thermistor", u"Thermstr"}, {u"Pressure", u"Pressure"}, {u"I/O: in", u"I/O : In"},
    {u"Loop Count", u"Loop Cnt"}, {u"Test Time", u"TestTime"}, {u"Reports/Step"}, {u"Pulses/Report"},
    {u"Set Variable", u" SetVar"}, {u"Send CAN message", u"Send CAN"}, {u"Max data rate", u"Max Rate"},
    {u"Send email", u"SendMail"}, {u"Set SMB", u"Set SMB"}, {u"Set SMB Ext", u"SMB Ext"},
    {u"Set EV Temp", u"Set EVT"}, {u"Temp NTC", u"T_NTC"}, {u"Temp PTC", u"T_PTC"},
};
// clang-format on

static_assert(std::size(stepTypes) == size_t(StepKind::SmbRefresh) + 1);
// These assertions compare only the number of rows with the last code. Two rows in the wrong order
// would pass and swap their meanings.
static_assert(std::size(modes) == size_t(ModeKind::Deactivate) + 1);
static_assert(std::size(limits) == size_t(LimitKind::SmbVolt) + 1);
static_assert(std::size(operators) == size_t(Oper::PulseEqual) + 1);
static_assert(std::size(reports) == size_t(ReportKind::TempPtc) + 1);

template<typename Code>
Entry entryOf(Table table, Code code)
{
    // A negative code becomes a huge unsigned number, so it gets the empty entry just like one
    // past the end.
    return size_t(code) < table.size() ? table[size_t(code)] : Entry();
}

template<typename Code>
QString fileCode(Table table, Code code, qsizetype width = codeWidth)
{
    // " Charge" has seven characters and gets one blank behind it; an empty code becomes blanks
    // alone.
    return entryOf(table, code).code.toString().leftJustified(width);
}

// Takes any table whose rows have the member that textOf picks, so that it serves endRows as well
// as the tables of Entry. Upper and lower case differ.
template<typename Code>
Code find(const auto &table, QStringView text, const auto &textOf)
{
    const auto found = std::ranges::find(table, text, textOf);
    // Rows without a name or code hold an empty text, so an empty search would hit the first of
    // them. It has to be ruled out before the position is used.
    return text.isEmpty() || found == std::end(table) ? Code::None : Code(found - std::begin(table));
}

template<typename Code>
Code findName(const auto &table, QStringView name)
{
    return find<Code>(table, name, [](const auto &entry) { return entry.name; });
}

template<typename Code>
Code findCode(const auto &table, QStringView code)
{
    // Both sides are trimmed: "  End   " from a file becomes "End" and matches the "  End" of the
    // table. A field of blanks becomes empty and gives `None`.
    return find<Code>(table, platform::trim(code), [](const auto &entry) { return entry.code.trimmed(); });
}

// Only the NG system has these two sensors.
template<typename Code>
Code ifNamedHere(Code code)
{
    // Applied to names only. The file codes pass unfiltered, so a procedure with such a sensor
    // keeps it when another system loads and saves it.
    return (code == Code::TempNtc || code == Code::TempPtc) && !isNextGeneration() ? Code::None : code;
}

} // namespace

QString StepTypeNames(StepKind type)
{
    return entryOf(stepTypes, type).name.toString();
}

StepKind StepTypeIndex(QStringView name)
{
    return findName<StepKind>(stepTypes, name);
}

QString StepTypeToCode(StepKind type)
{
    return fileCode(stepTypes, type);
}

StepKind StepTypeFromCode(QStringView code)
{
    return findCode<StepKind>(stepTypes, code);
}

QString ModeNames(ModeKind mode)
{
    return entryOf(modes, mode).name.toString();
}

ModeKind ModeIndex(QStringView name)
{
    return findName<ModeKind>(modes, name);
}

QString ModeToCode(ModeKind mode)
{
    return fileCode(modes, mode);
}

ModeKind ModeFromCode(QStringView code)
{
    // The modes come first, so a code that both tables have is taken as a mode.
    const ModeKind mode = findCode<ModeKind>(modes, code);
    // This code gives `None` at once, without a look at the limits, and so it does for
    // LimitFromCode.
    if (mode == ModeKind::Address)
        return ModeKind::None;
    // A limit's code yields a ModeKind with the limit's number, whatever mode has that number.
    // "RptCnt" is at 13 among the limits, so the result is ModeKind 13, which means Activate as a
    // mode. The caller has to know which of the two the field holds.
    return mode != ModeKind::None ? mode : ModeKind(findCode<LimitKind>(limits, code));
}

QString LimitNames(LimitKind limit)
{
    return entryOf(limits, limit).name.toString();
}

LimitKind LimitIndex(QStringView name)
{
    return findName<LimitKind>(limits, name);
}

QString LimitToCode(LimitKind limit)
{
    return fileCode(limits, limit);
}

LimitKind LimitFromCode(QStringView code)
{
    // Casting back restores the limit's number: "CAN" is no mode, is found at 4 among the limits,
    // and comes through ModeKind 4 as LimitKind 4.
    return LimitKind(ModeFromCode(code));
}

QString EndTypeNames(EndKind end)
{
    // On a system without the sensor the kind becomes `None`, whose row has an empty name.
    return rowOf(ifNamedHere(end)).name.toString();
}

EndKind EndTypeIndex(QStringView name)
{
    return ifNamedHere(findName<EndKind>(endRows, name));
}

QString EndTypeToCode(EndKind end)
{
    return rowOf(end).code.toString().leftJustified(codeWidth);
}

EndKind EndTypeFromCode(QStringView code)
{
    return findCode<EndKind>(endRows, code);
}

QString EndOperNames(Oper oper)
{
    return entryOf(operators, oper).name.toString();
}

Oper EndOperIndex(QStringView name)
{
    return findName<Oper>(operators, name);
}

QString EndOperToCode(Oper oper)
{
    // Three wide: " =" becomes " = ", while "n/a" already fills the field.
    return fileCode(operators, oper, operatorWidth);
}

Oper EndOperFromCode(QStringView code)
{
    return findCode<Oper>(operators, code);
}

QString ReportNames(ReportKind report)
{
    return entryOf(reports, ifNamedHere(report)).name.toString();
}

ReportKind ReportIndex(QStringView name)
{
    return ifNamedHere(findName<ReportKind>(reports, name));
}

QString ReportToCode(ReportKind report)
{
    return fileCode(reports, report);
}

ReportKind ReportFromCode(QStringView code)
{
    return findCode<ReportKind>(reports, code);
}

} // namespace editor
