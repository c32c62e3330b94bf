#pragma once

#include "procedure_editor/core/steps/stepinfo.h"
#include "procedure_editor/core/vocabulary/endkinds.h"

// What the slots of a pulse step mean.
namespace editor::pulse {

// A two-level pulse. Its high level is the step's mode value.
inline constexpr int lowLevel = 0, mode = 1, minorTick = 2, boardSpeed = 3; // limits
inline constexpr int timeHigh = 0, timeLow = 1, voltageEnd = 2;             // ends; formulas follow
inline constexpr int duration = 0, interval = 1, firstAction = 2;           // reports

inline constexpr EndKinds timeEnds{EndKind::TimeHigh, EndKind::TimeLow};

// A level of a multi-level pulse has its time in `timeHigh`.
inline constexpr int levelVoltageEnd = 1;

// What its row in a file has room for.
inline constexpr int mostFormulaEnds = 11, mostActions = 5;

inline constexpr ReportKinds actions{ReportKind::SetVariable, ReportKind::SendEmail, ReportKind::SetEvTemp};

enum class Mode { None, TenMs, OneMs, HundredUs, Gsm };

inline constexpr int gsmPeriodUs = 4600, longGsmPeriodUs = 6250;

struct Control {
    ModeKind plain;
    ModeKind high;
    LimitKind low;
};
inline constexpr std::array controls{
    Control{ModeKind::Current, ModeKind::CurrentHigh, LimitKind::CurrentLow},
    Control{ModeKind::Power, ModeKind::PowerHigh, LimitKind::PowerLow},
    Control{ModeKind::Resistance, ModeKind::ResistanceHigh, LimitKind::ResistanceLow}};

inline bool hasTwoLevels(const TStepInfo &step)
{
    return step.Limits[lowLevel].Limit != LimitKind::None;
}

inline Oper voltageOper(StepKind type)
{
    return type == StepKind::PulseCharge ? Oper::AtLeast : Oper::AtMost;
}

// The step's type alone says it in a file.
inline void fitVoltageOper(TStepInfo &step)
{
    for (EndSlot &end : step.Ends) {
        if (pulseSteps.contains(step.StepType) && end.EndType == EndKind::Voltage)
            end.EndOp = voltageOper(step.StepType);
    }
}

inline LimitSlot hiddenLimit(LimitKind kind, int value)
{
    return {.Limit = kind, .LimitValue = float(value), .LimitParam = plainValue};
}

inline EndSlot timeEnd(EndKind kind, double milliseconds, int EndGoto)
{
    return {.EndType = kind,
            .EndOp = Oper::Equal,
            .EndValue = {.Value = float(std::nearbyint(milliseconds * 1000) / 1000)},
            .EndParam = plainValue,
            .EndGoto = EndGoto};
}

} // namespace editor::pulse
