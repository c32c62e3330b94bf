#pragma once

#include "procedure_editor/core/vocabulary/codes.h"

namespace editor {

// clang-format off
enum class EndKind : qint8 {
    None = -1,
    StepTime, Current, Voltage, Power, AmpHour, WattHour, HcAhr, HcWhr, HcTime, LhcAhr, LhcWhr, LhcTime,
    AuxVolt, Thermocouple, ThermocoupleT, Thermistor, Pressure, IoIn, PRate, DegreesC, LoopCount, TestTime,
    TimeHigh, TimeLow, Phase, Joule, PulseOn, RptStep, SmbVal, Imp, SmbThermistor, CellVoltage, CellCurrent,
    Can, Function, Humidity, DigitalOut, Proceed, RampRate, SampleTime, FinishTime, Tolerance, TempNtc, TempPtc,
    InitAddress, InitValue, Validate, PeriodicAddress, PeriodicValues, Period, FirstSend, InitI2cOption,
    PeriodicI2cOption,
};
// clang-format on

// Their value begins with the number of an auxiliary input.
inline constexpr EndKinds auxiliaryEnds{EndKind::AuxVolt,  EndKind::Thermocouple, EndKind::Thermistor,
                                        EndKind::Pressure, EndKind::TempNtc,      EndKind::TempPtc};
// The ends that take room in a board's table.
inline constexpr auto boardEnds =
    EndKinds::range(EndKind::StepTime, EndKind::LhcTime) | EndKinds{EndKind::LoopCount, EndKind::TestTime};

} // namespace editor
