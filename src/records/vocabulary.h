#pragma once

#include "records/status.h"

#include <QString>

// The codes that the engine, the programs and the data files have in common.
namespace records {

// By step type code. Blanks are part of a name.
inline constexpr std::array<QStringView, 43> stepTypeNames = {
    u"  None  ", u" Charge ", u"Dischrge", u"AdvCycle", u"  Rest  ", u" Pause  ", u"GSM DIS ", u"  End   ",
    u"Ext Chg ", u"Ext Dis ", u"  Do 1  ", u"  Do 2  ", u"  Do 3  ", u"  Do 4  ", u" Loop 1 ", u" Loop 2 ",
    u" Loop 3 ", u" Loop 4 ", u"MLTI-Dis", u"Pls Chg ", u"Pls Dis ", u"I/O Out ", u"EnvChmbr", u"Scan    ",
    u"XXXXXXXX", u"EndOnCyc", u"SubRout ", u"  EDA   ", u"AC Imp  ", u"Set SMB ", u"Get SMB ", u"Extd_AUX",
    u"EPC     ", u"WaveForm", u"ZodeZaro", u"Chg Func", u"Dis Func", u"AC Imp C", u"EMLP Chg", u"EMLP Dis",
    u"Cell Bal", u"SMB Chg ", u"SMB Refr"};

// What a channel is doing, as its board reports it in the low bits of RF1.
enum class Mode : quint8 {
    Idle = 0,
    Charge = 1,
    Discharge = 2,
    Rest = 4,
    Pause = 5,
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

constexpr Mode modeOf(const VBchInfoType &status)
{
    return Mode(status.RF1 & modeCodeMask);
}

constexpr bool movesCharge(Mode mode)
{
    switch (mode) {
    case Mode::Charge:
    case Mode::Discharge:
    case Mode::ExternalCharge:
    case Mode::ExternalDischarge:
    case Mode::PulseCharge:
    case Mode::PulseDischarge:
    case Mode::ScanCharge:
    case Mode::ScanDischarge:
        return true;
    default:
        return false;
    }
}

// Boards count charge and energy in fractions of the full scale that they charge or discharge with, and the
// two may differ. This is the mode whose full scale the counters stand in: in a rest, a wait or a stop it is
// that of the last charge or discharge, if there was one.
constexpr Mode countedMode(Mode present, Mode lastFlow)
{
    switch (present) {
    case Mode::Idle:
    case Mode::Rest:
    case Mode::Pause:
    case Mode::End:
    case Mode::DigitalOutput:
    case Mode::WaitingForChamber:
    case Mode::NeedsPc:
    case Mode::Analyzer:
    case Mode::Impedance:
    case Mode::Problem:
    case Mode::Suspended:
    case Mode::EndOfProcedure:
        return lastFlow == Mode::Idle ? present : lastFlow;
    default:
        return present;
    }
}

constexpr Mode countedMode(const VBchInfoType &status)
{
    return countedMode(modeOf(status), Mode(status.LastFlow));
}

// The half-cycle before the present one went the other way.
constexpr Mode oppositeOf(Mode counted)
{
    switch (counted) {
    case Mode::Charge:
    case Mode::PulseCharge:
    case Mode::ScanCharge:
        return Mode::Discharge;
    case Mode::Discharge:
    case Mode::PulseDischarge:
    case Mode::ScanDischarge:
        return Mode::Charge;
    default:
        return counted;
    }
}

// The values of Special_GUI: the customer's variant of the tester.
enum SpecialGui : i16 {
    StandardGui = 0,
    VeskGui = 1,
    OneFiringSupply = 2,
    KelvoraGui = 3,
    DigitalIoVariant = 4, // one digital input a channel, and outputs in groups
    TwoFiringSupplies = 5,
    PelmarGui = 6,
    LightPerBoard = 7,
    LightPerTwoBoards = 8,
    OneLight = 9,
    ThermocoupleVerification = 10,
};

// The values of LostSMBOption: what becomes of a test whose smart battery is no longer heard.
enum LostSmbOption : i16 {
    LostSmbStopsTest = 0,
    LostSmbChoiceIsOff = 1, // whoever starts the test can choose that it goes on
    LostSmbChoiceIsOn = 2,  // the same, and it is proposed
    LostSmbNeverStops = 3,
};

// Why a channel stands, as its RF2 tells: the codes that something depends on. endText() has the words for
// most.
namespace StopReason {
enum : u8 {
    Paused = 17,
    Suspended = 192,
    OutsideTest = 240, // the channel counts as one without a test
    BoardResetRecorded = 246,
    BoardReset = 247,
    ForSafety = 253, // by the engine
    LostCurrentControl = 254,
};
}

// Of the tester program or its engine, packed into a word: "3.3.211".
inline QString versionText(quint32 version)
{
    return QString::asprintf("%u.%u.%u", version >> 24, version >> 16 & 0xFF, version & 0xFFFF);
}

} // namespace records
