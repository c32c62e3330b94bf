/*
 * Holds one table row for each kind of end: its grid name, file code, form of value, operators,
 * groups and rate letters. The rows stand in the order of EndKind, so rowOf gets from a kind to
 * its row by plain indexing, and the assertion behind the table stops the build when the two drift
 * apart. Sets such as timeEnds or boardEnds are computed from the rows while compiling, by form,
 * by group or by a predicate of their own. A changed row therefore moves its end into or out of
 * these sets without further edits.
 */
#pragma once

#include "procedure_editor/core/vocabulary/endkinds.h"
#include "records/procedures/endkinds.h"

#include <QStringView>

#include <array>

// All that the editor knows of an end is its row. Lists, cells, files and the check ask here.
namespace editor {

// Of its value.
enum class EndForm : qint8 {
    Refused, // only old files hold such an end
    None,
    // HcTime and LhcTime are Numbers instead, so timeEnds holds the step, sample and finish times
    // alone.
    Time,
    Count,
    WholeNumber,
    Number,
    Thousandths,
    InputAndNumber, // "3 / 0.5": of the third auxiliary input
    Text,
    OptionalText,
    // Eight characters of 1, 0 or X, the first one for bit 8, as bitsTip tells the user.
    PortBits,
    // Sixteen characters of the same kind, by the tip of DigitalOut.
    ChamberBits,
    SmbRegister,
};

// A step offers some of these groups, by its type and the system: see allowedends.cpp.
enum class EndGroup : qint8 {
    Flow,
    Rest,
    FirstRest, // may have them, to hand them on as channel-safety ends
    LastHalfCycle,
    AuxInput,
    NgInput,
    SmartBattery,
    DigitalInput,
    Signal,
    Formula,
    Pulse,
    Levels,
    Balancing,
    Refresh,
    Impedance,
    Loop,
    Chamber, // of any type; some have more, by config/chambers.cpp
    Board,   // they take room in its table
};
using EndGroups = CodeSet<EndGroup>;

struct EndRow {
    // Must equal the row's position in endRows: rowOf and the lookups in names.cpp turn the one
    // into the other by a cast.
    EndKind kind;
    QStringView name, code; // in the grid, and in a file, where blanks in front are part of it
    EndForm form;
    Opers opers; // if there is only one, it comes with the end
    // An empty set keeps the end out of whatever endsIn computes, as with Phase or CellVoltage.
    EndGroups groups = {};
    // Each letter counts by itself: the "CP" of Power stands for multiples of C and multiples of
    // P. Empty means that no multiples are allowed.
    QStringView rates = {}; // the letters of those that the value may be a multiple of
    QStringView tip = {};
};

inline constexpr QStringView bitsTip =
    u"Enter 8 characters, no spaces, for value.  Acceptable characters are 1, 0, or X (for example, "
    "1001X11X). The first one is Chan bit 8, the last one Chan bit 1.";

// Counts begin at zero with the step.
inline constexpr Opers countOpers{Oper::AtLeast, Oper::AtMost, Oper::Plus};

// clang-format off
inline constexpr auto endRows = [] {
    using enum EndKind;
    using F = EndForm;
    using G = EndGroup;
    namespace File = records::EndKind;
    // Borrows the code from the table in records, so that the two can't differ in a blank or a
    // letter. Rows such as LhcTime spell theirs out instead.
    constexpr auto in = [](File::Code kind) { return records::endTypeNames[kind]; };
    constexpr Opers equal{Oper::Equal}, ofLast{Oper::TimesLast}, limits{Oper::AtLeast, Oper::AtMost};
    // These sets grow by steps: slopes has the two limits and the derivatives, moves adds plus and
    // minus, readings adds BelowPeak. Power takes slopes with BelowPeak, which leaves out plus and
    // minus, so an operator added to one set reaches the wider ones too.
    constexpr Opers slopes = limits | derivativeOpers, moves = slopes | Opers{Oper::Plus, Oper::Minus};
    constexpr Opers readings = moves | Oper::BelowPeak;
    // The number of rows is deduced, so a forgotten row still compiles here; the assertion below
    // catches it.
    return std::to_array<EndRow>({
    {StepTime, u"Step Time", in(File::StepTime), F::Time, {Oper::Equal, Oper::Plus},
     {G::Flow, G::Rest, G::Balancing, G::Refresh, G::Board}},
    {Current, u"Current", in(File::Current), F::Number, readings,
     {G::Flow, G::FirstRest, G::Balancing, G::Board}, u"C"},
    {Voltage, u"Voltage", in(File::Voltage), F::Number, readings,
     {G::Flow, G::Rest, G::Pulse, G::Levels, G::Board}, u"V",
     u"Enter the termination Voltage for the step"},
    {Power, u"Power", in(File::Power), F::Number, slopes | Oper::BelowPeak, {G::Flow, G::Board}, u"CP"},
    {AmpHour, u"Amp Hour", in(File::AmpHours), F::Number, countOpers, {G::Flow, G::FirstRest, G::Board}, u"C"},
    {WattHour, u"Watt Hour", in(File::WattHours), F::Number, countOpers, {G::Flow, G::Board}, u"C"},
    {HcAhr, u"HC-AHr", in(File::HalfCycleAmpHours), F::Number, countOpers, {G::Flow, G::FirstRest, G::Board}, u"C"},
    {HcWhr, u"HC-WHr", in(File::HalfCycleWattHours), F::Number, countOpers, {G::Flow, G::Board}, u"C"},
    {HcTime, u"HC-Time", in(File::HalfCycleTime), F::Number, countOpers, {G::Board}},
    {LhcAhr, u"LHC-AHr", in(File::LastHalfCycleAmpHours), F::Number, ofLast, {G::LastHalfCycle, G::Board}, u"C"},
    {LhcWhr, u"LHC-WHr", in(File::LastHalfCycleWattHours), F::Number, ofLast, {G::LastHalfCycle, G::Board}, u"C"},
    {LhcTime, u"LHC-Time", u"LHC Time", F::Number, ofLast, {G::Board}},
    {AuxVolt, u"Aux Volt", in(File::AuxVoltage), F::InputAndNumber, moves, {G::AuxInput, G::NgInput}, u"C"},
    {Thermocouple, u"Thermocouple", in(File::Thermocouple), F::InputAndNumber, moves, {G::AuxInput, G::NgInput}, u"C"},
    {ThermocoupleT, u"Thermocouple: T", in(File::ThermocoupleT), F::Refused, {}},
    {Thermistor, u"Thermistor", in(File::Thermistor), F::InputAndNumber, moves, {G::AuxInput}, u"C"},
    {Pressure, u"Pressure", in(File::Pressure), F::InputAndNumber, moves, {G::AuxInput, G::NgInput}, u"C"},
    {IoIn, u"I/O: in", in(File::DigitalInput), F::PortBits, equal, {G::DigitalInput}, {}, bitsTip},
    {PRate, u"pRate", u"  pRate", F::Number, equal, {}, {},
     u"Enter the desired pRate as a floating point decimal (maximum of 8 characters)"},
    {DegreesC, u"Degrees C", in(File::DegreesC), F::Thousandths, equal, {G::Chamber}},
    {LoopCount, u"Loop Count", in(File::LoopCount), F::Count, equal, {G::Loop, G::Board}},
    {TestTime, u"Test Time", in(File::TestTime), F::Refused, {}, {G::Board}},
    {TimeHigh, u"Time High (mS)", {}, F::Number, equal, {G::Pulse}},
    {TimeLow, u"Time Low (mS)", {}, F::Number, equal, {G::Pulse}},
    {Phase, u"Phase", u"Phase", F::WholeNumber, equal, {}, {}, u"Enter the phase as an integer"},
    {Joule, u"Joule", u"Joule", F::Number, equal, {}, {}, u" Enter the termination Joule for the step"},
    {PulseOn, u"PulseOn", u"PulseOn", F::WholeNumber, equal, {}, {},
     u"Enter the Pulse Width in 1 mS integer increments"},
    {RptStep, u"Rpt/Step", u"Rprt/Stp", F::WholeNumber, equal, {}, {},
     u"Enter the report interval as an integer."},
    {SmbVal, u"SMB Val", in(File::SmbValue), F::SmbRegister, limits | Oper::Equal, {G::SmartBattery}},
    {Imp, u"Imp", in(File::Impedance), F::Number, limits, {G::Impedance}},
    {SmbThermistor, u"SMB Thermistor", in(File::SmbTemperature), F::Number, moves, {G::SmartBattery}},
    {CellVoltage, u"Cell Voltage", u"CellVolt", F::Number, readings},
    {CellCurrent, u"Cell Current", u"CellCurr", F::Number, readings},
    {Can, u"CAN", {}, F::Number, limits, {G::Signal}}, // a file holds the signal's name
    {Function, u"Function", in(File::UserDefined), F::Text, {Oper::Colon}, {G::Formula}},
    {Humidity, u"Rel. Humidity %", in(File::Humidity), F::Thousandths, equal},
    {DigitalOut, u"Digital OUT", in(File::ChamberOutput), F::ChamberBits, equal, {}, {},
     u"Enter 16 characters, no spaces, for value.  Acceptable characters are 1, 0, or X (for example, "
     "1001X11X1001X11X). X means no change and it is not supported for all chamber types. Please note "
     "that the digital output is just set with this instruction."},
    {Proceed, u"Proceed", in(File::ChamberProcedure), F::None, {Oper::NotApplicable}, {G::Chamber}, {},
     u"The test goes on as soon as the chamber has its set point, and doesn't wait for the temperature."},
    {RampRate, u"Ramp rate", u"EVRamp", F::Thousandths, equal, {}, {},
     u"Temperature ramp rate in degC/minute."},
    {SampleTime, u"Sample Time", in(File::SampleTime), F::Time, equal, {G::Balancing}},
    {FinishTime, u"Finish Time", in(File::FinishTime), F::Time, equal, {G::Balancing}},
    {Tolerance, u"Tolerance", in(File::Tolerance), F::Number, equal, {G::Balancing}},
    {TempNtc, u"Temp NTC", u"T_NTC", F::InputAndNumber, moves, {G::NgInput}, u"C"},
    {TempPtc, u"Temp PTC", u"T_PTC", F::InputAndNumber, moves, {G::NgInput}, u"C"},
    {InitAddress, u"Init Address", u"InitAddr", F::Text, equal, {G::Refresh}},
    {InitValue, u"Init Value", u"InitVal", F::OptionalText, equal, {G::Refresh}},
    {Validate, u"Validate", u"InitChk", F::Text, equal, {G::Refresh}},
    {PeriodicAddress, u"Periodic Address", u"PerAddr", F::Text, equal, {G::Refresh}},
    {PeriodicValues, u"Periodic Values", u"PerVal", F::OptionalText, equal, {G::Refresh}},
    {Period, u"Period", u"PerPer", F::WholeNumber, equal, {G::Refresh}},
    {FirstSend, u"First send", u"PerFirst", F::WholeNumber, equal, {G::Refresh}},
    {InitI2cOption, u"Init I2C Option", u"InitI2CO", F::Text, equal, {G::Refresh}},
    {PeriodicI2cOption, u"Periodic I2C Option", u"PerI2COp", F::Text, equal, {G::Refresh}},
    });
}();
// clang-format on

static_assert([] {
    for (std::size_t index = 0; index < endRows.size(); ++index) {
        // With the rows of Current and Voltage swapped, index 1 would hold Voltage, whose value is
        // 2, and the build would stop. Without this, rowOf would hand out a neighbour's row.
        if (endRows[index].kind != EndKind(index))
            return false;
    }
    // PeriodicI2cOption is 52, so there must be 53 rows. It stands for the last kind: one appended
    // behind it has to take its place here, or its missing row would go unnoticed.
    return endRows.size() == std::size_t(EndKind::PeriodicI2cOption) + 1;
}());

// The members left out are zero or empty, so the form is Refused, the first of EndForm, and the
// name and code are empty views.
inline constexpr EndRow rowWithoutEnd{.kind = EndKind::None};

// Works for `None` and for a number past the table as well, so callers need no check of their own.
// The reference is to a constant that lives as long as the program.
constexpr const EndRow &rowOf(EndKind kind)
{
    // As an unsigned number the -1 of `None` becomes the largest there is, so this one comparison
    // turns away both negative and too large kinds.
    return std::size_t(kind) < endRows.size() ? endRows[std::size_t(kind)] : rowWithoutEnd;
}

// Runs the predicate over all rows and gathers the kinds of those it accepts. Being consteval, it
// costs nothing at run time and can't be called with a predicate known only then.
consteval EndKinds endsWhere(auto isMeant)
{
    EndKinds ends;
    for (const EndRow &row : endRows) {
        if (isMeant(row))
            ends |= row.kind;
    }
    return ends;
}

consteval EndKinds endsIn(EndGroup group)
{
    return endsWhere([=](const EndRow &row) { return row.groups.contains(group); });
}

// Takes an end if its form is one of those given; without forms the set is empty.
consteval EndKinds endsOfForm(auto... forms)
{
    return endsWhere([=](const EndRow &row) { return ((row.form == forms) || ...); });
}

// Includes TempNtc and TempPtc, which take an input number too. ThermocoupleT is missing because
// its form is Refused.
inline constexpr EndKinds auxiliaryEnds = endsOfForm(EndForm::InputAndNumber);
inline constexpr EndKinds timeEnds = endsOfForm(EndForm::Time);
// LoopCount is the one with the form Count; Phase, PulseOn, RptStep, Period and FirstSend are
// WholeNumbers.
inline constexpr EndKinds wholeNumberEnds = endsOfForm(EndForm::Count, EndForm::WholeNumber);
// The input number of an auxiliary end is whole, but the value behind the slash may have decimals,
// so these ends are in both this set and auxiliaryEnds.
inline constexpr EndKinds decimalEnds =
    endsOfForm(EndForm::Number, EndForm::Thousandths, EndForm::InputAndNumber);
inline constexpr EndKinds textEnds = endsOfForm(EndForm::Text, EndForm::OptionalText);
// TestTime is among them although its form is Refused, since group and form are independent.
inline constexpr EndKinds boardEnds = endsIn(EndGroup::Board);
// Compares the whole set of operators, so a row with one more or one fewer drops out. AmpHour,
// WattHour, HcAhr, HcWhr and HcTime match.
inline constexpr EndKinds countedEnds = endsWhere([](const EndRow &row) { return row.opers == countOpers; });

} // namespace editor
