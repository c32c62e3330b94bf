#pragma once

#include "platform/oneof.h"
#include "records/position.h"
#include "records/screens.h"
#include "records/vocabulary.h"

#include <QString>

// The names that procedures, screens and reports use for the boards' codes. Blanks are part of a name.
namespace engine::link {

// By the type code of an end or report condition.
inline constexpr std::array<QStringView, 57> endTypeNames = {
    u"  None  ", u"StepTime", u"TestTime", u"CycleNum", u"Current ", u"Voltage ", u" Power  ", u" Resist ",
    u"Amp Hour", u"Watt Hr ", u" HC AHr ", u" HC WHr ", u"Prev Ahr", u"Prev Whr", u"HC1 AHr ", u"HC1 WHr ",
    u"LHC Ahr ", u"LHC Whr ", u"External", u"Loop Cnt", u" No Rpt ", u"PulseLow", u"Volt/hr ", u"AHr Prev",
    u" HC AHr ", u"HC Time ", u"Delta I ", u"-Delta V", u" mA/hr  ", u"Aux Volt", u"Themocpl", u"Thermstr",
    u"Pressure", u"Temp_SMB", u" Therm_T", u"DegreesC", u"NoIniRec", u"I/O : In", u"Current ", u"Reps    ",
    u"SMB Val ", u"Imp     ", u"CAN     ", u"User Def", u" SetVar ", u"RelHum% ", u"Send CAN", u"Max Rate",
    u"SendMail", u"EVDigOut", u"EVProced", u"Set SMB ", u"SMB Ext ", u"Sample T", u"Finish T", u"Toleranc",
    u"Set EVT "};

using records::stepTypeNames;

inline constexpr std::array<QStringView, 5> limitModeNames = {u"        ", u"Current ", u"Voltage ",
                                                              u" Power  ", u" Resis  "};

using records::Mode;
using records::modeOf;

using platform::isOneOf;

constexpr bool isCharging(Mode mode)
{
    return isOneOf(mode, Mode::Charge, Mode::PulseCharge, Mode::ScanCharge);
}

// With the modes without a current that the boards measure on the discharge side.
constexpr bool isDischarging(Mode mode)
{
    using enum Mode;
    return isOneOf(mode, Discharge, Rest, End, PulseDischarge, ScanDischarge, Suspended, EndOfProcedure);
}

// A step, or waits in one.
constexpr bool runs(Mode mode)
{
    using enum Mode;
    return !isOneOf(mode, Idle, Problem, Suspended, EndOfProcedure);
}

struct StateLook {
    QStringView name;
    records::Color textColor = 0;
    records::Color backColor = 0;
};

// A value that is no state has no name and is black on white.
StateLook stateLook(records::ChannelState state);

// The display text of the reason for which a data point was taken, a step ended or a channel stopped.
QString ChannelEndTypeText(unsigned code);

// -1 unless `name` is exactly one of stepTypeNames.
int StepTypeCode(QStringView name);
// The same for endTypeNames; of two equal names the first counts.
int EndTypeCode(QStringView name);

} // namespace engine::link
