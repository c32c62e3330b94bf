#pragma once

namespace records {

// The places in stepTypeNames. A board knows the first 28 under the same numbers.
namespace StepKind {
enum : int {
    Unknown = -1,
    None,
    Charge,
    Discharge,
    AdvanceCycle,
    Rest,
    Pause,
    GsmDischarge,
    End,
    ExternalCharge,
    ExternalDischarge,
    Do1,
    Do4 = Do1 + 3,
    Loop1,
    Loop4 = Loop1 + 3,
    MultiDischarge,
    PulseCharge,
    PulseDischarge,
    DigitalOutput,
    Chamber,
    Scan,
    ScanDischarge,
    EndOnCycle,
    Subroutine,
    Analyzer,
    Impedance,
    SetSmb,
    GetSmb,
    ExtendedAux,
    ExternalPower,
    BoardWaveform,
    Waveform,
    ChargeFunction,
    DischargeFunction,
    ChargeImpedance,
    EmlpCharge,
    EmlpDischarge,
    CellBalance,
    SmbCharge,
    SmbRefresh,
};
}

} // namespace records
