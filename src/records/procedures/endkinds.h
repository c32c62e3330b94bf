#pragma once

#include <QStringView>

#include <array>

// The ends and reports of a procedure, as boards, files and the engine know them.
namespace records {

// The places in endTypeNames.
namespace EndKind {
enum Code : int {
    Unknown = -1,
    None,
    StepTime,
    TestTime,
    CycleNumber,
    Current,
    Voltage,
    Power,
    Resistance,
    AmpHours,
    WattHours,
    HalfCycleAmpHours,
    HalfCycleWattHours,
    PreviousAmpHours,
    PreviousWattHours,
    FirstHalfCycleAmpHours,
    FirstHalfCycleWattHours,
    LastHalfCycleAmpHours,
    LastHalfCycleWattHours,
    External,
    LoopCount,
    NoReport,
    PulseLow,
    VoltsPerHour,
    AmpHoursPrevious,
    OldHalfCycleAmpHours,
    HalfCycleTime,
    CurrentChange,
    VoltageFall,
    MilliampsPerHour,
    AuxVoltage,
    Thermocouple,
    Thermistor,
    Pressure,
    SmbTemperature,
    ThermocoupleT,
    DegreesC,
    NoInitialRecord, // in a board's table: a change of the pressure
    DigitalInput,
    AutoRangeCurrent,
    Repetitions,
    SmbValue,
    Impedance,
    Can,
    UserDefined,
    SetVariable,
    Humidity,
    SendCan,
    MaxRate,
    SendMail,
    ChamberOutput,
    ChamberProcedure,
    SetSmb,
    SmbExtended,
    SampleTime,
    FinishTime,
    Tolerance,
    SetChamberTemperature,
};
}

// Blanks are part of a name. Of two equal ones the first is meant.
inline constexpr std::array<QStringView, 57> endTypeNames = {
    u"  None  ", u"StepTime", u"TestTime", u"CycleNum", u"Current ", u"Voltage ", u" Power  ", u" Resist ",
    u"Amp Hour", u"Watt Hr ", u" HC AHr ", u" HC WHr ", u"Prev Ahr", u"Prev Whr", u"HC1 AHr ", u"HC1 WHr ",
    u"LHC Ahr ", u"LHC Whr ", u"External", u"Loop Cnt", u" No Rpt ", u"PulseLow", u"Volt/hr ", u"AHr Prev",
    u" HC AHr ", u"HC Time ", u"Delta I ", u"-Delta V", u" mA/hr  ", u"Aux Volt", u"Themocpl", u"Thermstr",
    u"Pressure", u"Temp_SMB", u" Therm_T", u"DegreesC", u"NoIniRec", u"I/O : In", u"Current ", u"Reps    ",
    u"SMB Val ", u"Imp     ", u"CAN     ", u"User Def", u" SetVar ", u"RelHum% ", u"Send CAN", u"Max Rate",
    u"SendMail", u"EVDigOut", u"EVProced", u"Set SMB ", u"SMB Ext ", u"Sample T", u"Finish T", u"Toleranc",
    u"Set EVT "};
static_assert(endTypeNames.size() == EndKind::SetChamberTemperature + 1);

// As the reason for a step's end (RF2), each kind is 128 more: see endtexts.cpp. Those of the boards'
// safeties begin at 189, with "Safety Capacity".
static_assert(endTypeNames.size() <= 189 - 128);

} // namespace records
