#include "procedure_editor/core/config/chambers.h"
#include "procedure_editor/core/config/systemsettings.h"
#include "procedure_editor/core/vocabulary/allowed.h"
#include "procedure_editor/core/vocabulary/endkinds.h"

namespace editor {
namespace {

using enum EndKind;
using Step = StepKind;

constexpr StepKinds drivingSteps = functionSteps | Step::Charge | Step::Discharge;
constexpr StepKinds type3Steps = drivingSteps | StepKinds{Step::ExtChg, Step::ExtDis, Step::Scan};
constexpr StepKinds type4Steps = type3Steps | Step::ExternalPulseCharge;
constexpr StepKinds chargeLikeSteps = type4Steps | Step::SmbCharge;

constexpr auto measured = EndKinds::range(StepTime, HcWhr);
constexpr EndKinds atRest{StepTime, Voltage};
constexpr EndKinds lastHalfCycle{LhcAhr, LhcWhr};
constexpr EndKinds inputs{AuxVolt, Thermocouple, Thermistor, Pressure};
constexpr EndKinds ngInputs{AuxVolt, Thermocouple, Pressure, TempNtc, TempPtc, Function};
constexpr EndKinds smartBattery{SmbVal, SmbThermistor};
constexpr EndKinds others = lastHalfCycle | inputs | smartBattery | IoIn | Function;
constexpr EndKinds ofPulses{Voltage, TimeHigh, TimeLow};
constexpr EndKinds ofBalancing{StepTime, Current, SampleTime, FinishTime, Tolerance};
constexpr auto ofRefresh = EndKinds::range(InitAddress, PeriodicI2cOption) | StepTime;
// A first rest may have them, to hand them on as channel-safety ends.
constexpr EndKinds ofFirstRest{Current, AmpHour, HcAhr};

struct Rule {
    StepKinds steps;
    EndKinds ends;
};

EndKinds firstMatch(StepKind type, std::initializer_list<Rule> rules)
{
    const auto rule =
        std::ranges::find_if(rules, [&](const Rule &each) { return each.steps.contains(type); });
    return rule == rules.end() ? EndKinds() : rule->ends;
}

EndKinds endsOfSystem(int StepNum, StepKind type)
{
    const EndKind can = systemSettings().UseCAN > 0 ? Can : None;
    const EndKinds rest = atRest | can;
    const EndKinds safetyRest = StepNum == 0 ? rest | ofFirstRest : rest;
    const EndKinds waveform = inputs | smartBattery | can;
    switch (systemSettings().SystemType) {
    case systems::standard:
        return firstMatch(type, {{chargeLikeSteps, measured | others | can},
                                 {{Step::Rest}, safetyRest | others},
                                 {pulseSteps, ofPulses | Function},
                                 {{Step::ZodeZaro}, waveform | Function},
                                 {emlpSteps, {Voltage}},
                                 {{Step::CellBalance}, ofBalancing},
                                 {{Step::SmbRefresh}, ofRefresh}});
    case systems::formation:
        return firstMatch(
            type,
            {{drivingSteps, measured | can}, {{Step::Rest}, rest}, {{Step::AcImp, Step::AcImpC}, {Imp}}});
    case systems::primaryCell:
        return firstMatch(type, {{type3Steps, measured | lastHalfCycle | inputs | Can},
                                 {{Step::Rest}, rest | inputs},
                                 {pulseSteps, ofPulses}});
    case systems::type4:
    case systems::type5:
    case systems::type6:
        return firstMatch(type, {{type4Steps, measured | (others - SmbVal) | can},
                                 {{Step::Rest}, rest | others},
                                 {pulseSteps, ofPulses},
                                 {{Step::ZodeZaro}, waveform}});
    case systems::type7:
        return firstMatch(type, {{type4Steps, measured | others | can},
                                 {{Step::Rest}, safetyRest | others},
                                 {{Step::ZodeZaro}, waveform | Function},
                                 {{Step::CellBalance}, ofBalancing}});
    case systems::nextGeneration:
        return firstMatch(type, {{chargeLikeSteps, measured | ngInputs | IoIn | can},
                                 {{Step::Rest}, safetyRest | ngInputs | IoIn},
                                 {pulseSteps, ofPulses | Function},
                                 {{Step::ZodeZaro}, ngInputs | can},
                                 {{Step::CellBalance}, ofBalancing},
                                 {{Step::Amlp}, {Voltage}},
                                 {{Step::SmbRefresh}, ofRefresh}});
    }
    return {};
}

Opers opersOf(EndKind end)
{
    using enum Oper;
    constexpr Opers compare{AtLeast, AtMost};
    constexpr Opers ofReadings = compare | derivativeOpers;
    if (auxiliaryEnds.contains(end) || end == SmbThermistor)
        return ofReadings | Plus | Minus;
    if (EndKinds::range(AmpHour, HcTime).contains(end))
        return compare | Plus;
    if (EndKinds::range(LhcAhr, LhcTime).contains(end))
        return {TimesLast};
    switch (end) {
    case StepTime:
        return {Equal, Plus};
    case Current:
    case Voltage:
    case CellVoltage:
    case CellCurrent:
        return ofReadings | Opers{Plus, Minus, BelowPeak};
    case Power:
        return ofReadings | BelowPeak;
    case SmbVal:
        return compare | Equal;
    case Imp:
    case Can:
        return compare;
    case Function:
        return {Colon};
    case Proceed:
        return {NotApplicable};
    case EndKind::None:
    case ThermocoupleT:
    case TestTime:
        return {};
    default:
        return {Equal};
    }
}

} // namespace

EndKinds AllowedEndTypes(int StepNum, StepKind type)
{
    const int system = systemSettings().SystemType;
    if (system == systems::type2)
        return {};
    if (system == systems::type6 && StepNum == 0)
        return {StepTime};
    if (type == Step::Chamber)
        return endsOfConfiguredChamber();
    return loopSteps.contains(type) ? EndKinds{LoopCount} : endsOfSystem(StepNum, type);
}

Opers AllowedEndOpers(const Steps &steps, int StepNum, int EndSlot)
{
    switch (const TStepInfo &step = steps[StepNum]; step.StepType) {
    case Step::EmlpChg:
        return {Oper::AtLeast};
    case Step::EmlpDis:
        return {Oper::AtMost};
    case Step::Amlp:
        return {Oper::AtLeast, Oper::AtMost};
    default:
        return opersOf(step.Ends[EndSlot].EndType);
    }
}

} // namespace editor
