/*
 * Gives names to the numbers stored in a step's marks, with one namespace for each kind of mark. A
 * number has its meaning only within its namespace: 1 is Missing for a type but NoneAllowed for a
 * limit. So a code must go into the mark of its own kind, or the user reads the sentence of
 * another fault. Zero stands for no fault and must stay free.
 */
#pragma once

#include "procedure_editor/core/steps/stepinfo.h"

// The codes that the check writes into each kind of mark. Their sentences are in sentences.h.
namespace editor::mark {

namespace type {
// DoWithoutLoop also serves as the passing mark of an open Do, which its Loop clears.
inline constexpr ErrorMark Missing = 1, Invalid = 2, NestedInItself = 3, LoopWithoutDo = 4, DoWithoutLoop = 5,
                           NoEndStep = 8, BalanceAfterBalance = 14, FirstStep = 15, NoRestBefore = 16,
                           NoRestAfter = 17, NoTimeAfterPulse = 18, BadPulsePreStep = 19,
                           ChamberAfterChamber = 20, ProfileFirst = 21, IllegalNumber = 22,
                           OnlyDischargeLevels = 23, EndlessPulse = 24, PreStepType = 28, PostStepType = 29,
                           VoltagePostStepType = 30;
}

namespace option {
// Pulse levels and profiles share this mark, and the last to write it wins.
inline constexpr ErrorMark Autorange = 27, PreStepRange = 33, PostStepRange = 42, CountDown = 47,
                           InhibitTimeReset = 48, ResetDiffers = 49, VoltagePostStepRange = 51,
                           RangeTimeTooShort = 52, AutorangeLevel = 53, OnlyRange4 = 54;
}

namespace mode {
inline constexpr ErrorMark Missing = 1, Invalid = 2, NoneAllowed = 3, PreStep = 32, PostStep = 41,
                           VoltagePostStep = 50;
}

namespace modeValue {
// NoEmlpFile and NoAmlpFile tell that the file doesn't exist, OtherEmlpFile that an earlier step
// has named another one.
inline constexpr ErrorMark Missing = 1, WithoutMode = 2, Illegal = 3, NoEmlpFile = 25, NoAmlpFile = 26,
                           OtherEmlpFile = 60;
}

namespace limit {
inline constexpr ErrorMark NoneAllowed = 1, SameAsMode = 2, Invalid = 3, Duplicated = 4, NeedsCurrent = 5,
                           PreStep = 34, PostStep = 43, VoltagePostStep = 52;
}

namespace limitValue {
// The first two are numbered the other way round than in modeValue, so codes can't be carried over
// from one kind to the other.
inline constexpr ErrorMark WithoutLimit = 1, Missing = 2, Illegal = 3;
}

namespace end {
inline constexpr ErrorMark Missing = 1, NoneAllowed = 2, Illegal = 3, WaveformPreStep = 4,
                           WaveformPreStepSecond = 5, WaveformPostStep = 6, NotVoltage = 24, PreStep = 35,
                           PreStepSecond = 36, PostStep = 44, PostStepSecond = 45, VoltagePostStep = 53,
                           VoltagePostStepSecond = 54, TooMany = 63, StepTooShort = 65, ShortTimeNotLast = 66,
                           ShortStepTooMany = 67;
}

namespace oper {
inline constexpr ErrorMark WithoutEnd = 1, Missing = 2, Invalid = 3, WrongForProfile = 31;
}

namespace endValue {
// ChambersTooClose and WaveformRestTooShort go to the step whose time is too short, not to the
// chamber or waveform beside it.
inline constexpr ErrorMark Missing = 1, WithoutOper = 2, Illegal = 3, ChambersTooClose = 4,
                           WaveformRestTooShort = 5, PulseTooShort = 6, PulseTooLong = 7,
                           FirstPulseTooShort = 8, LastPulseTooShort = 9, FirstStepTooShort = 10,
                           PreStep = 37, PostStep = 46, VoltagePostStep = 55;
}

namespace jump {
// ProfileToItself marks the profile, PreStepMissesProfile the step before it, and ToProfile a step
// elsewhere that jumps to it.
inline constexpr ErrorMark Missing = 1, ToItself = 2, OutOfRange = 3, ToEmptyStep = 4, IntoLoop = 5,
                           MustBeNext = 6, ToPulse = 7, AfterLoop = 8, IntoWaveform = 9, ProfileToItself = 23,
                           PreStepMissesProfile = 26, ToProfile = 59, Moved = 70;
}

namespace report {
// PreStep, PostStep and VoltagePostStep concern the first report of a profile's neighbour, and the
// names with Second the one after it.
inline constexpr ErrorMark NoneAllowed = 1, Illegal = 2, NoReportInFirstStep = 3, PreStep = 38,
                           PreStepSecond = 39, PostStep = 47, PostStepSecond = 48, VoltagePostStep = 56,
                           VoltagePostStepSecond = 57, ShortStepType = 68, ShortStepSecond = 69;
}

namespace reportValue {
inline constexpr ErrorMark WithoutReport = 1, Missing = 2, Illegal = 3, PreStep = 40, PostStep = 49,
                           VoltagePostStep = 58;
}

} // namespace editor::mark
