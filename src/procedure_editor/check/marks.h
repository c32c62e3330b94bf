#pragma once

#include "procedure_editor/core/steps/stepinfo.h"

// The codes that the check writes into each kind of mark. Their sentences are in sentences.h.
namespace editor::mark {

// clang-format off
namespace type {
enum : ErrorMark {
    Missing = 1, Invalid, NestedInItself, LoopWithoutDo, DoWithoutLoop, NoEndStep = 8,
    BalanceAfterBalance = 14, FirstStep, NoRestBefore, NoRestAfter, NoTimeAfterPulse, BadPulsePreStep,
    ChamberAfterChamber, ProfileFirst, IllegalNumber, PreStepType = 28, PostStepType, VoltagePostStepType,
};
}
namespace option {
enum : ErrorMark {
    Autorange = 27, PreStepRange = 33, PostStepRange = 42, CountDown = 47, InhibitTimeReset, ResetDiffers,
    VoltagePostStepRange = 51,
};
}
namespace mode {
enum : ErrorMark { Missing = 1, Invalid, NoneAllowed, PreStep = 32, PostStep = 41, VoltagePostStep = 50 };
}
namespace modeValue {
enum : ErrorMark { Missing = 1, WithoutMode, Illegal, NoEmlpFile = 25, NoAmlpFile, OtherEmlpFile = 60 };
}
namespace limit {
enum : ErrorMark {
    NoneAllowed = 1, SameAsMode, Invalid, Duplicated, PreStep = 34, PostStep = 43, VoltagePostStep = 52,
};
}
namespace limitValue {
enum : ErrorMark { WithoutLimit = 1, Missing, Illegal };
}
namespace end {
enum : ErrorMark {
    Missing = 1, NoneAllowed, Illegal, WaveformPreStep, WaveformPreStepSecond, WaveformPostStep,
    NotVoltage = 24, PreStep = 35, PreStepSecond, PostStep = 44, PostStepSecond,
    VoltagePostStep = 53, VoltagePostStepSecond,
    TooMany = 63, StepTooShort = 65, ShortTimeNotLast, ShortStepTooMany,
};
}
namespace oper {
enum : ErrorMark { WithoutEnd = 1, Missing, Invalid, WrongForProfile = 31 };
}
namespace endValue {
enum : ErrorMark {
    Missing = 1, WithoutOper, Illegal, ChambersTooClose, WaveformRestTooShort,
    PreStep = 37, PostStep = 46, VoltagePostStep = 55,
};
}
namespace jump {
enum : ErrorMark {
    Missing = 1, ToItself, OutOfRange, ToEmptyStep, IntoLoop, MustBeNext, ToPulse, AfterLoop, IntoWaveform,
    ProfileToItself = 23, PreStepMissesProfile = 26, ToProfile = 59,
};
}
namespace report {
enum : ErrorMark {
    NoneAllowed = 1, Illegal, NoReportInFirstStep, PreStep = 38, PreStepSecond, PostStep = 47, PostStepSecond,
    VoltagePostStep = 56, VoltagePostStepSecond, ShortStepType = 68, ShortStepSecond,
};
}
namespace reportValue {
enum : ErrorMark { WithoutReport = 1, Missing, Illegal, PreStep = 40, PostStep = 49, VoltagePostStep = 58 };
}
// clang-format on

} // namespace editor::mark
