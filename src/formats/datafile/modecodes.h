#pragma once

#include "formats/datafile/readdata.h"

namespace formats {

// `Mode` of a data point, which is also the type code of the compiled step that it belongs to.
namespace mode {
inline constexpr int charge = 1, discharge = 2, rest = 4;
inline constexpr int externalCharge = 8, externalDischarge = 9;
inline constexpr int pulseCharge = 19, pulseDischarge = 20;
inline constexpr int inputOutput = 21; // digital lines and smart batteries
inline constexpr int chamber = 22;
inline constexpr int scanCharge = 23, scanDischarge = 24;
inline constexpr int hostStep = 26; // run by the PC: a subroutine call or an impedance spectrum
inline constexpr int acImpedance = 27, acImpedance2 = 28;
inline constexpr int problem = 29, suspended = 30; // it stands still
inline constexpr int suspendedNg = 130;            // the same in an NG file
} // namespace mode

// `EndCode` of a data point.
namespace endcode {
inline constexpr int pulseSecondLevel = 33, pulseFirstLevel = 34;
inline constexpr int firstStepEnd = 128; // this and all above end a step
inline constexpr int suspended = 192, endOfTest = 193;
} // namespace endcode

// But not the test, nor until a resume.
constexpr bool endsStep(int EndCode)
{
    constexpr int first = 127;
    return EndCode >= first && EndCode < endcode::suspended;
}

// In the middle of its step, by a problem or an operator.
constexpr bool isStopped(int Mode)
{
    return Mode == mode::problem || Mode == mode::suspended || Mode == mode::suspendedNg;
}

// `ModeFlags` of a data point.
namespace recordkind {
inline constexpr int multiLevelPulse = 1, impedance = 4, smartBatteryWrite = 6, smartBatteryRead = 7;
} // namespace recordkind

constexpr TModeType modeClassOf(int code)
{
    switch (code) {
    case mode::charge:
    case mode::externalCharge:
    case mode::pulseCharge:
    case mode::scanCharge:
        return TModeType::C;
    case mode::discharge:
    case mode::externalDischarge:
    case mode::pulseDischarge:
    case mode::scanDischarge:
        return TModeType::D;
    case mode::rest:
        return TModeType::R;
    default:
        return TModeType::E;
    }
}

// The class of the half-cycle in progress after a record of class `next`: rests and the like belong to the
// charge or discharge before them, but not to a waveform.
constexpr TModeType followMode(TModeType actual, TModeType next)
{
    const bool idle = next == TModeType::R || next == TModeType::E;
    return idle && actual != TModeType::WF ? actual : next;
}

} // namespace formats
