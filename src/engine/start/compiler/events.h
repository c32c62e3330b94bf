/*
 * Names the event numbers that refusals carry; quantities.cpp, for instance, attaches EndCurrent
 * when a current cannot be converted to a code.
 */
#pragma once

// The system events of type 1 with which a procedure is refused.
namespace engine::start::CompileEvent {

// Unscoped, so a name passes as a plain int event without a cast. Each value is written out, so
// adding a name between two others does not renumber the rest.
enum : int {
    CouldNotCompile = 23,
    TooLarge = 24,
    RangeChangeInOneTickStep = 42,
    RangeNotOnBoard = 52,
    PowerAboveCapacity = 53,
    ChargeCurrentUnsafe = 58,
    CurrentAboveCapacity = 59,
    NoCurrentSettings = 60,
    VoltageAboveRating = 61,
    VoltageBelowRating = 62,
    ResistanceNotPositive = 63,
    ChargeCurrent = 64,
    ChargeVoltageUnsafe = 65,
    ChargeVoltage = 66,
    ChargePowerUnsafe = 67,
    ChargePower = 68,
    ChargeResistance = 70,
    DischargeCurrentUnsafe = 71,
    DischargeCurrent = 72,
    DischargeVoltageUnsafe = 73,
    DischargeVoltage = 74,
    DischargePowerUnsafe = 75,
    DischargePower = 76,
    DischargeResistance = 78,
    EndCurrent = 89,
    EndVoltage = 90,
    NoUpperVoltageEnd = 104,
    NoRate = 112,
    TimeBelowOneTick = 522,
    TimeTooLong = 540,
};

} // namespace engine::start::CompileEvent
