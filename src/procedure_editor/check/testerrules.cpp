#include "formats/expression/firstpass.h"
#include "platform/texts/text.h"
#include "procedure_editor/check/rules.h"
#include "procedure_editor/core/config/systemsettings.h"
#include "procedure_editor/core/values/stepformulas.h"
#include "procedure_editor/core/values/valuetexts.h"
#include "procedure_editor/core/vocabulary/endkinds.h"

// What a tester refuses on whatever channel the procedure is started.
namespace editor {
namespace {

using enum StepKind;

constexpr auto chargesAndDischarges = functionSteps | StepKinds{Charge, Discharge};

bool isNegative(ValueMarker marker, float value)
{
    return marker != rejectedValue && value < 0;
}

// A board takes a power below 0 for none; in a function step its formula gives another.
void checkSetPoints(const TStepInfo &step, TStepError &marks)
{
    if (!chargesAndDischarges.contains(step.StepType))
        return;
    const bool computes = functionSteps.contains(step.StepType);
    if ((step.StepMode == ModeKind::Current || (step.StepMode == ModeKind::Power && !computes))
        && isNegative(step.ModeParam, step.ModeValue.Value))
        marks.ModeValueErr = mark::modeValue::Illegal;
    for (int slot = 0; slot < shownLimits; ++slot) {
        const LimitSlot &limit = step.Limits[slot];
        if ((limit.Limit == LimitKind::Current || (limit.Limit == LimitKind::Power && !computes))
            && isNegative(limit.LimitParam, limit.LimitValue))
            marks.LimitValueErr[slot] = mark::limitValue::Illegal;
    }
}

// "0.5|" begins with 0.5, and leaves nothing to compute.
bool lacksFormula(ValueMarker marker, const QString &formula)
{
    return marker > rejectedValue && platform::trim(formats::withoutComment(formula)).isEmpty();
}

void checkFormulas(const TStepInfo &step, TStepError &marks)
{
    constexpr LimitKinds computed{LimitKind::Current, LimitKind::Voltage, LimitKind::Power,
                                  LimitKind::Resistance};
    if (!functionSteps.contains(step.StepType) || isExternal(step))
        return;
    const QString &setPoint = step.ModeValue.StringValue;
    if (!marks.ModeValueErr && lacksFormula(step.ModeParam, SetPointFormula::fromText(setPoint).formula))
        marks.ModeValueErr = mark::modeValue::Illegal;
    for (int slot = 0; slot < shownLimits; ++slot) {
        const LimitSlot &limit = step.Limits[slot];
        if (computed.contains(limit.Limit) && lacksFormula(limit.LimitParam, limit.LimitSValue))
            marks.LimitValueErr[slot] = mark::limitValue::Illegal;
    }
}

// A board counts from 0 up, or else the step's options say so.
void checkCounts(const TStepInfo &step, TStepError &marks)
{
    const bool mayBeNegative = step.Options.Option2 == 'Y' || step.Options.Option3 == 'Y';
    if (mayBeNegative || !chargesAndDischarges.contains(step.StepType))
        return;
    for (int slot = 0; slot < endSlots; ++slot) {
        const EndSlot &end = step.Ends[slot];
        if (EndKinds{EndKind::AmpHour, EndKind::WattHour}.contains(end.EndType)
            && isNegative(end.EndParam, end.EndValue.Value))
            marks.EndValueErr[slot] = mark::endValue::Illegal;
    }
}

// Its boards have one range, and take one limit at most.
void checkStepOfType5(const TStepInfo &step, TStepError &marks)
{
    if (step.Options.StepRange > ' ' && step.Options.StepRange != '4')
        marks.OptionErr = mark::option::OnlyRange4;
    if (!chargesAndDischarges.contains(step.StepType))
        return;
    const bool isLimited = step.Limits[0].Limit != LimitKind::None;
    if (step.StepMode == ModeKind::Voltage && !isLimited)
        marks.LimitTypeErr[0] = mark::limit::NeedsCurrent;
    else if ((step.StepMode == ModeKind::Power || step.StepMode == ModeKind::Resistance) && isLimited)
        marks.LimitTypeErr[0] = mark::limit::NoneAllowed;
}

// It would stop its test.
void checkBalancing(const TStepInfo &step, TStepError &marks)
{
    for (const int slot : {0, 1}) { // voltage and current
        if (step.Limits[slot].LimitValue == 0)
            marks.LimitValueErr[slot] = mark::limitValue::Illegal;
    }
}

void checkFirstStep(CheckedSteps &steps)
{
    constexpr StepKinds neverFirst{AcImp, AcImpC, Scan};
    constexpr float shortestOnType6 = 10; // seconds
    if (neverFirst.contains(steps.type(0)))
        steps.marks(0).TypeErr = mark::type::FirstStep;
    const EndSlot &end = steps[0].Ends[0];
    if (systemSettings().SystemType == systems::type6 && end.EndType == EndKind::StepTime
        && end.EndValue.Value < shortestOnType6)
        steps.marks(0).EndValueErr[0] = mark::endValue::FirstStepTooShort;
}

} // namespace

void checkTesterRules(CheckedSteps &steps)
{
    const int system = systemSettings().SystemType;
    checkFirstStep(steps);
    for (int index = 0; index <= steps.last(); ++index) {
        checkSetPoints(steps[index], steps.marks(index));
        checkFormulas(steps[index], steps.marks(index));
        checkCounts(steps[index], steps.marks(index));
        if ((system == systems::type4 || system == systems::type5)
            && StepKinds{ExtChg, Chamber}.contains(steps.type(index)))
            steps.marks(index).TypeErr = mark::type::Invalid;
        if (steps.type(index) == CellBalance)
            checkBalancing(steps[index], steps.marks(index));
        if (system == systems::type5)
            checkStepOfType5(steps[index], steps.marks(index));
    }
}

} // namespace editor
