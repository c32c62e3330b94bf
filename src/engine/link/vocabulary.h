#pragma once

#include "records/position.h"
#include "records/screens.h"
#include "records/status.h"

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

// By step type code.
inline constexpr std::array<QStringView, 43> stepTypeNames = {
    u"  None  ", u" Charge ", u"Dischrge", u"AdvCycle", u"  Rest  ", u" Pause  ", u"GSM DIS ", u"  End   ",
    u"Ext Chg ", u"Ext Dis ", u"  Do 1  ", u"  Do 2  ", u"  Do 3  ", u"  Do 4  ", u" Loop 1 ", u" Loop 2 ",
    u" Loop 3 ", u" Loop 4 ", u"MLTI-Dis", u"Pls Chg ", u"Pls Dis ", u"I/O Out ", u"EnvChmbr", u"Scan    ",
    u"XXXXXXXX", u"EndOnCyc", u"SubRout ", u"  EDA   ", u"AC Imp  ", u"Set SMB ", u"Get SMB ", u"Extd_AUX",
    u"EPC     ", u"WaveForm", u"ZodeZaro", u"Chg Func", u"Dis Func", u"AC Imp C", u"EMLP Chg", u"EMLP Dis",
    u"Cell Bal", u"SMB Chg ", u"SMB Refr"};

inline constexpr std::array<QStringView, 5> limitModeNames = {u"        ", u"Current ", u"Voltage ",
                                                              u" Power  ", u" Resis  "};

// What a channel is doing, as its board reports it in the low bits of RF1.
enum class Mode : quint8 {
    Idle = 0,
    Charge = 1,
    Discharge = 2,
    Rest = 4,
    End = 7,
    ExternalCharge = 8,
    ExternalDischarge = 9,
    PulseCharge = 19,
    PulseDischarge = 20,
    DigitalOutput = 21,
    WaitingForChamber = 22,
    ScanCharge = 23,
    ScanDischarge = 24,
    NeedsPc = 26, // a subroutine, a waveform or an FRA step
    Analyzer = 27,
    Impedance = 28,
    Problem = 29,
    Suspended = 30,
    EndOfProcedure = 31,
};

constexpr Mode modeOf(const records::VBchInfoType &status)
{
    return Mode(status.RF1 & records::modeCodeMask);
}

constexpr bool isOneOf(auto value, auto... choices)
{
    return ((value == choices) || ...);
}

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

// The Special_GUI of a tester whose channels have one digital input each, and outputs in groups.
inline constexpr int digitalIoVariant = 4;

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
