/*
 * Translates a pulse step to and from a row whose end and report entries are used as fixed places,
 * numbered by the two enums. A row has one of two forms: the full pulse with low level, times,
 * counts and settings, or a single level with a time and a voltage end. Reading tells them apart
 * by the on-time entry, writing by the contents of the step. The settings must be read before the
 * times, because the pulse mode decides the unit and the source of the period. Codes that fit
 * nowhere are handed back to the caller.
 */
#include "procedure_editor/core/files/pulserows.h"

#include "platform/texts/numbers.h"
#include "platform/texts/text.h"
#include "procedure_editor/core/files/steprows.h"
#include "procedure_editor/core/steps/pulseslots.h"
#include "procedure_editor/core/values/valueparsers.h"
#include "procedure_editor/core/values/valuetexts.h"
#include "procedure_editor/core/vocabulary/endkinds.h"
#include "procedure_editor/core/vocabulary/names.h"

using formats::StepParamStr;
using platform::trim;

namespace editor {
namespace {

// Positions in the row's Ends. Entries 0 to 4 have a fixed meaning, and formula ends start at
// entry 5.
enum EndEntry { LowLevel, OnTime, Period, ReportsPerStep, PulsesPerReport, FirstFormula };
// Positions in the row's Report. Entry 3 serves twice: its value holds the by-hand mark, unless an
// action is written there.
enum ReportEntry { Mode, MinorTick, BoardSpeed, ChosenByHand, FirstAction = ChosenByHand };

constexpr int byHandMark = 999;

bool isBlank(const QString &text)
{
    return trim(text).isEmpty();
}

std::optional<int> integerIn(const formats::ReportParamStr &entry)
{
    return platform::parseInt(trim(entry.Value));
}

// False without one.
bool readVoltageEnd(const StepParamStr &row, TStepInfo &step, int slot, QStringList &unknown)
{
    const formats::LimitParamStr &entry = row.Limit[0];
    const EndKind type = EndTypeFromCode(entry.Mode);
    if (type == EndKind::None) {
        // A blank entry just means that there is no voltage end. If only the value is left, it is
        // reported in place of the missing code.
        if (!isBlank(entry.Mode + entry.Value))
            unknown.append(trim(isBlank(entry.Mode) ? entry.Value : entry.Mode));
        return false;
    }
    // A limit entry has no operator, so it follows from the type of the step.
    step.Ends[slot] = {.EndType = type, .EndOp = pulse::voltageOper(step.StepType)};
    ParseEndValue(entry.Value, step, slot);
    return true;
}

void readLevel(const StepParamStr &row, TStepInfo &step, int number, QStringList &unknown)
{
    // Without a time it is a pulse step that was saved before its dialog was filled in.
    if (isBlank(row.Ends[LowLevel].Value))
        return;
    step.MultiLevelPulseStep = true;
    // In this form the low-level entry holds the time and its goto, while the on-time entry gives
    // only the goto of the voltage end.
    step.Ends[pulse::timeHigh] = {.EndType = EndKind::TimeHigh, .EndOp = Oper::Equal};
    ParseEndValue(row.Ends[LowLevel].Value, step, pulse::timeHigh);
    readGoto(row.Ends[LowLevel], step.Ends[pulse::timeHigh], number);
    if (readVoltageEnd(row, step, pulse::levelVoltageEnd, unknown))
        readGoto(row.Ends[OnTime], step.Ends[pulse::levelVoltageEnd], number);
}

void readSettings(const StepParamStr &row, TStepInfo &step)
{
    const int mode = integerIn(row.Report[Mode]).value_or(0);
    step.Limits[pulse::mode] = pulse::hiddenLimit(LimitKind::PulseMode, mode);
    // The mark counts only together with a mode from TenMs to HundredUs. In other modes a 999 in
    // that entry is not taken as a choice by hand.
    step.ManPulseMode = mode >= int(pulse::Mode::TenMs) && mode <= int(pulse::Mode::HundredUs)
                        && integerIn(row.Report[ChosenByHand]) == byHandMark;
    // A blank entry leaves the slot as it is, while text that is no integer becomes -1. readTimes
    // asks for a tick above 0, so -1 leads it to a default period.
    if (const auto &entry = row.Report[MinorTick]; !isBlank(entry.Value))
        step.Limits[pulse::minorTick] =
            pulse::hiddenLimit(LimitKind::MinorTick, integerIn(entry).value_or(-1));
    if (const auto &entry = row.Report[BoardSpeed]; !isBlank(entry.Value))
        step.Limits[pulse::boardSpeed] =
            pulse::hiddenLimit(LimitKind::BoardSpeed, integerIn(entry).value_or(-1));
}

bool isGsm(const TStepInfo &step)
{
    // The mode is kept as a floating-point limit value, so it is rounded before it is compared
    // with the enum.
    return std::nearbyint(step.Limits[pulse::mode].LimitValue) == int(pulse::Mode::Gsm);
}

// In GSM mode the file has microseconds and no period, which is the board's tick; otherwise it has seconds.
void readTimes(const StepParamStr &row, TStepInfo &step, int number)
{
    constexpr double longGsmPulseUs = 1500;
    const std::optional<double> on = StrToFloatAny(trim(row.Ends[OnTime].Value));
    std::optional<double> period = StrToFloatAny(trim(row.Ends[Period].Value));
    // In GSM mode the number in the period entry is not used: a positive tick replaces it, or else
    // the on time picks a default. From 1500 on it is the long one. A missing on time gets the
    // short one, because an empty optional compares as less than any number.
    if (const float tick = step.Limits[pulse::minorTick].LimitValue; isGsm(step) && tick > 0)
        period = tick;
    else if (isGsm(step)) // an old file doesn't tell
        period = on < longGsmPulseUs ? pulse::gsmPeriodUs : pulse::longGsmPeriodUs;
    // The step holds milliseconds. An on time of 0.002 s and a period of 0.01 s become 2 ms high
    // and 8 ms low; in GSM mode, 500 µs become 0.5 ms.
    const double toMs = isGsm(step) ? 0.001 : 1000;
    step.Ends[pulse::timeHigh] = pulse::timeEnd(EndKind::TimeHigh, on.value_or(0) * toMs, noGoto);
    // The low time is what the high time leaves of the period. writeTimes adds the two up again.
    step.Ends[pulse::timeLow] =
        pulse::timeEnd(EndKind::TimeLow, (period.value_or(0) - on.value_or(0)) * toMs, noGoto);
    // Text that is no plain number goes to the parser of end values, after the slot has got its
    // type above.
    if (!on)
        ParseEndValue(row.Ends[OnTime].Value, step, pulse::timeHigh);
    // This can't happen in GSM mode, where one of the branches above has set a period.
    if (!period)
        ParseEndValue(row.Ends[Period].Value, step, pulse::timeLow);
    // Both times take the goto of the low-level entry, just as pulseEntry writes one goto into
    // each of its entries.
    readGoto(row.Ends[LowLevel], step.Ends[pulse::timeHigh], number);
    readGoto(row.Ends[LowLevel], step.Ends[pulse::timeLow], number);
}

void readFormulaEnds(const StepParamStr &row, TStepInfo &step, int number, QStringList &unknown)
{
    int slot = pulse::voltageEnd;
    // The voltage end stands in a limit entry, which has no goto, so that comes from the low-level
    // entry. Only a voltage end that was found uses up the slot; without one the first formula
    // moves into it.
    if (readVoltageEnd(row, step, slot, unknown))
        readGoto(row.Ends[LowLevel], step.Ends[slot++], number);
    for (const formats::EndParamStr &entry : std::span(row.Ends).subspan(FirstFormula)) {
        if (EndTypeFromCode(entry.SType) == EndKind::Function) {
            step.Ends[slot] = {.EndType = EndKind::Function, .EndOp = Oper::Colon};
            ParseEndValue(entry.Value, step, slot);
            readGoto(entry, step.Ends[slot++], number);
        } else if (!isBlank(entry.SType)) {
            // An unknown type is reported but takes no slot, so the formulas after it follow
            // without a gap.
            unknown.append(trim(entry.SType));
        }
    }
}

void readReports(const StepParamStr &row, TStepInfo &step, QStringList &unknown)
{
    const auto read = [&](int slot, ReportKind type, const QString &value) {
        step.Reports[slot].RptType = type;
        ParseReportValue(value, step, slot);
    };
    if (!isBlank(row.Ends[ReportsPerStep].Value))
        read(pulse::duration, ReportKind::ReportsPerStep, row.Ends[ReportsPerStep].Value);
    if (!isBlank(row.Ends[PulsesPerReport].Value))
        read(pulse::interval, ReportKind::PulsesPerReport, row.Ends[PulsesPerReport].Value);
    int slot = pulse::firstAction;
    for (const formats::ReportParamStr &entry : std::span(row.Report).subspan(FirstAction)) {
        // Actions fill the slots without gaps. An entry that holds only the by-hand mark has no
        // type, so it is skipped and not reported.
        if (const ReportKind type = ReportFromCode(entry.SType); pulse::actions.contains(type))
            read(slot++, type, entry.Value);
        else if (!isBlank(entry.SType))
            unknown.append(trim(entry.SType));
    }
}

QString wholeText(double value)
{
    return numberText(u"0", std::nearbyint(value), TextFor::File);
}

formats::EndParamStr pulseEntry(const TStepInfo &step, const char *code, const QString &value)
{
    return {.SType = code,
            .Oper = EndOperToCode(Oper::PulseEqual),
            .Value = value,
            .Step = GotoFileText(step, pulse::timeHigh)};
}

void writeTimes(const TStepInfo &step, StepParamStr &row)
{
    // The six decimals of the pattern reach down to one microsecond.
    const auto seconds = [](double ms) { return numberText(u"0.00####", ms / 1000, TextFor::File); };
    // A slot that holds no time gives an empty text. A value that is not a plain one is written as
    // its own text, since there is no number to calculate with.
    const auto unlessRefused = [&](int slot, const QString &text) {
        if (!pulse::timeEnds.contains(step.Ends[slot].EndType))
            return QString();
        return step.Ends[slot].EndParam == plainValue ? text : EndValueFileText(step, slot);
    };
    const double high = asTyped(step.Ends[pulse::timeHigh].EndValue.Value);
    const double low = asTyped(step.Ends[pulse::timeLow].EndValue.Value);
    row.Ends[OnTime] =
        pulseEntry(step, "PulseOn",
                   unlessRefused(pulse::timeHigh, isGsm(step) ? wholeText(high * 1000) : seconds(high)));
    // GSM mode writes a period of 0, as readTimes takes it from the tick instead. Otherwise 2 ms
    // high and 8 ms low give 0.01 s.
    row.Ends[Period] =
        pulseEntry(step, "Period", unlessRefused(pulse::timeLow, isGsm(step) ? "0" : seconds(high + low)));
}

void writeReports(const TStepInfo &step, StepParamStr &row)
{
    // A slot of another type gives an empty value. The entry is still written with its code, and
    // readReports adds no report for a blank value.
    const auto count = [&](int slot, ReportKind type) {
        return step.Reports[slot].RptType == type ? ReportValueFileText(step, slot) : QString();
    };
    row.Ends[ReportsPerStep] =
        pulseEntry(step, "Rprt/Stp", count(pulse::duration, ReportKind::ReportsPerStep));
    row.Ends[PulsesPerReport] =
        pulseEntry(step, "Puls/Rpt", count(pulse::interval, ReportKind::PulsesPerReport));
    row.Report[Mode].Value = wholeText(step.Limits[pulse::mode].LimitValue);
    row.Report[MinorTick].Value = wholeText(step.Limits[pulse::minorTick].LimitValue);
    row.Report[BoardSpeed].Value = wholeText(step.Limits[pulse::boardSpeed].LimitValue);
    row.Report[ChosenByHand].Value = QString::number(step.ManPulseMode ? byHandMark : 0);

    auto entry = row.Report.begin() + FirstAction;
    for (int slot = 0; slot < reportSlots && entry != row.Report.end(); ++slot) {
        if (const QString code = ReportToCode(step.Reports[slot].RptType); !isBlank(code))
            *entry++ = {code, ReportValueFileText(step, slot)};
    }
}

// The form of a level has no room for these.
bool hasFormulaOrAction(const TStepInfo &step)
{
    return std::ranges::count(step.Ends, EndKind::Function, &EndSlot::EndType) > 0
           || std::ranges::any_of(step.Reports, [](const ReportSlot &report) {
                  return pulse::actions.contains(report.RptType);
              });
}

} // namespace

QStringList readPulse(const StepParamStr &row, TStepInfo &step, int number)
{
    QStringList unknown;
    // writePulse leaves the type of this entry blank for a single level, so this test has to agree
    // with what it writes.
    if (isBlank(row.Ends[OnTime].SType)) {
        readLevel(row, step, number, unknown);
        return unknown;
    }
    // The file names only the plain mode. The table splits it into a mode for the high level and a
    // limit for the low one; a mode that isn't in it stays unchanged.
    const auto control = std::ranges::find(pulse::controls, step.StepMode, &pulse::Control::plain);
    if (control != pulse::controls.end()) {
        step.StepMode = control->high;
        step.Limits[pulse::lowLevel].Limit = control->low;
    }
    ParseLimitValue(row.Ends[LowLevel].Value, step, pulse::lowLevel);
    readSettings(row, step);
    readTimes(row, step, number);
    readFormulaEnds(row, step, number, unknown);
    readReports(row, step, unknown);
    return unknown;
}

void writePulse(const TStepInfo &step, StepParamStr &row)
{
    // The voltage end is looked for by type, because its slot differs between the two forms.
    for (int slot = 0; slot < endSlots; ++slot) {
        if (step.Ends[slot].EndType == EndKind::Voltage)
            row.Limit[0] = {EndTypeToCode(EndKind::Voltage), EndValueFileText(step, slot)};
    }
    // A step without two levels takes the short form if it is marked as a level, or if it has
    // nothing that this form would lose. An unmarked one with a formula or an action is written in
    // full.
    if (!pulse::hasTwoLevels(step) && (step.MultiLevelPulseStep || !hasFormulaOrAction(step))) {
        row.Ends[LowLevel] = pulseEntry(step, "PulseLow", EndValueFileText(step, pulse::timeHigh));
        return;
    }
    row.Ends[LowLevel] = pulseEntry(step, "PulseLow", LimitValueText(step, pulse::lowLevel, TextFor::File));
    writeTimes(step, row);
    writeReports(step, row);
    // The formulas are gathered from wherever they stand in the step and written one after another
    // from entry 5 on, until the row is full.
    auto entry = row.Ends.begin() + FirstFormula;
    for (int slot = 0; slot < endSlots && entry != row.Ends.end(); ++slot) {
        if (step.Ends[slot].EndType == EndKind::Function)
            *entry++ = endEntry(step, slot);
    }
}

} // namespace editor
