#include "procedure_editor/core/config/systemsettings.h"
#include "procedure_editor/core/vocabulary/allowed.h"

namespace editor {
namespace {

using enum StepKind;

constexpr auto everywhere = doSteps | loopSteps | StepKinds{Charge, Discharge, Rest, AdvanceCycle, End};
constexpr StepKinds external{ExtChg, ExtDis};

struct SystemSteps {
    StepKinds anywhere;
    StepKinds withPreStep; // offered only behind the step that each needs
    bool hasChambers = true;
    bool hasFra = false;
};

SystemSteps stepsOfSystem(int StepNum)
{
    const TSystemSettings &system = systemSettings();
    constexpr auto type5 = everywhere | functionSteps | StepKinds{Pause, IoOut};
    switch (system.SystemType) {
    case systems::standard:
        return {.anywhere =
                    type5 | external | pulseSteps | (system.AllowSMBChargeStep ? SmbCharge : None)
                    | StepKinds{EndOnCycle, Scan, AcImp, ExternalPulseCharge, CellBalance, SmbRefresh},
                .withPreStep = emlpSteps | SubRoutine | ZodeZaro,
                .hasFra = true};
    case systems::formation:
        return {.anywhere = everywhere | pulseSteps | AcImp};
    case systems::type2:
        return {.anywhere = everywhere | AcImp, .hasChambers = false};
    case systems::primaryCell:
        return {.anywhere = everywhere | pulseSteps | StepKinds{Pause, SubRoutine, AcImp, AcImpC},
                .hasFra = true};
    case systems::type4:
        return {.anywhere = type5 | external, .withPreStep = {ZodeZaro}};
    case systems::type6:
        if (StepNum == 0)
            return {.anywhere = {Rest}, .hasChambers = false};
        [[fallthrough]];
    case systems::type5:
        return {.anywhere = type5, .withPreStep = {ZodeZaro}};
    case systems::type7:
        return {.anywhere = type5 | external | EndOnCycle | CellBalance,
                .withPreStep = {SubRoutine, ZodeZaro},
                .hasFra = system.SystemR560 && StepNum > 0};
    case systems::nextGeneration:
        return {.anywhere = everywhere | functionSteps
                            | StepKinds{Pause, ExtChg, EndOnCycle, AcImp, AcImpC, SmbRefresh},
                .withPreStep = {SubRoutine, ZodeZaro, Amlp},
                .hasFra = true};
    }
    return {.hasChambers = false};
}

StepKinds stepsBehind(StepKind preStep)
{
    switch (preStep) {
    case Rest:
        return {SubRoutine, ZodeZaro};
    case Charge:
        return {EmlpChg, Amlp};
    case Discharge:
        return {EmlpDis, Amlp};
    default:
        return {};
    }
}

bool hasNoReport(const TStepInfo &step)
{
    return std::ranges::count(step.Reports, ReportKind::NoReport, &ReportSlot::RptType) > 0;
}

bool isType6Or7()
{
    return systemSettings().SystemType == systems::type6 || systemSettings().SystemType == systems::type7;
}

// One limit only: the complement of the mode.
LimitKinds limitsOnType5(StepKind type, ModeKind mode)
{
    const bool discharges = type == Discharge || type == DisFunc;
    if (!discharges && type != Charge && type != ChgFunc)
        return {};
    switch (mode) {
    case ModeKind::Current:
        return {LimitKind::Voltage};
    case ModeKind::Voltage:
        return {LimitKind::Current};
    case ModeKind::Power:
        return {discharges ? LimitKind::Resistance : LimitKind::None};
    case ModeKind::Resistance:
        return {discharges ? LimitKind::Power : LimitKind::None};
    default:
        return {};
    }
}

} // namespace

StepKinds AllowedStepTypes(int StepNum, const Steps &steps)
{
    const SystemSteps system = stepsOfSystem(StepNum);
    StepKinds types = system.anywhere;
    if (system.hasChambers && systemSettings().EVtype > 0)
        types |= Chamber;
    if (system.hasFra && systemSettings().FRAType != 0)
        types |= Fra;
    if (StepNum == 0)
        return types;
    const TStepInfo &preStep = steps[StepNum - 1];
    types |= system.withPreStep & stepsBehind(preStep.StepType);
    return hasNoReport(preStep) ? types - SubRoutine : types;
}

ModeKinds AllowedModes(StepKind type)
{
    using Mode = ModeKind;
    constexpr ModeKinds sources{Mode::Current, Mode::Voltage, Mode::Power};
    const int system = systemSettings().SystemType;
    switch (type) {
    case Charge:
    case ChgFunc:
        return sources;
    case Discharge:
    case DisFunc:
        return isType6Or7() ? sources : sources | Mode::Resistance;
    case Rest:
        return {system == systems::standard || system == systems::type7 || isNextGeneration() ? Mode::External
                                                                                              : Mode::None};
    case ExtChg:
    case ExtDis:
        return {systemSettings().UseEVC == 1 ? Mode::Voltage : Mode::None};
    case PulseCharge:
    case PulseDischarge:
        return {Mode::Current,     Mode::Power,     Mode::Resistance,
                Mode::CurrentHigh, Mode::PowerHigh, Mode::ResistanceHigh};
    case IoOut:
        return {Mode::Bits};
    case Scan:
        return {Mode::Voltage};
    case AcImp:
    case AcImpC:
    case SmbCharge:
        return {Mode::Current};
    case ExternalPulseCharge:
        return {Mode::PulseCount};
    case CellBalance:
        return {Mode::Cells};
    case SmbRefresh:
        return {Mode::Activate, Mode::Deactivate};
    default:
        return {fileSteps.contains(type) ? Mode::FileName : Mode::None};
    }
}

LimitKinds AllowedLimits(StepKind type, ModeKind mode, int LimitSlot)
{
    using Limit = LimitKind;
    if (systemSettings().SystemType == systems::type5)
        return limitsOnType5(type, mode);
    if (isType6Or7() && !(functionSteps | StepKinds{Charge, Discharge, ZodeZaro, CellBalance}).contains(type))
        return {};

    const LimitKinds sources{Limit::Current, Limit::Voltage, Limit::Power,
                             isNextGeneration() ? Limit::SmbVolt : Limit::None};
    switch (type) {
    case Charge:
    case ChgFunc:
    case SmbCharge:
        return sources;
    case Discharge:
    case DisFunc:
        return isType6Or7() ? sources : sources | Limit::Resistance;
    case PulseCharge:
    case PulseDischarge:
        return {Limit::ResistanceLow, Limit::CurrentLow, Limit::PowerLow};
    case Scan:
        return {Limit::Current};
    case ZodeZaro:
        return {Limit::Can};
    case CellBalance:
        return {Limit::Current, Limit::Voltage};
    case Amlp:
        return {LimitSlot == 0 ? Limit::RepeatCount : LimitSlot == 1 ? Limit::SuppressionCount : Limit::None};
    default:
        return {};
    }
}

} // namespace editor
