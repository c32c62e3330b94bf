#pragma once

#include "procedure_editor/core/vocabulary/codes.h"

namespace editor {

// In the order of the lists that offer them. ends.h has the rest.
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

} // namespace editor
