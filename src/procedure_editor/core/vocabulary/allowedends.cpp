#include "procedure_editor/core/config/chambers.h"
#include "procedure_editor/core/config/systemsettings.h"
#include "procedure_editor/core/vocabulary/allowed.h"
#include "procedure_editor/core/vocabulary/ends.h"

namespace editor {
namespace {

using Step = StepKind;

constexpr StepKinds drivingSteps = functionSteps | Step::Charge | Step::Discharge;
constexpr StepKinds type3Steps = drivingSteps | StepKinds{Step::ExtChg, Step::ExtDis, Step::Scan};
constexpr StepKinds type4Steps = type3Steps | Step::ExternalPulseCharge;
constexpr StepKinds chargeLikeSteps = type4Steps | Step::SmbCharge;

constexpr EndKinds flow = endsIn(EndGroup::Flow), atRest = endsIn(EndGroup::Rest);
constexpr EndKinds lastHalfCycle = endsIn(EndGroup::LastHalfCycle), ioIn = endsIn(EndGroup::DigitalInput);
constexpr EndKinds inputs = endsIn(EndGroup::AuxInput), function = endsIn(EndGroup::Formula);
constexpr EndKinds ngInputs = endsIn(EndGroup::NgInput) | function;
constexpr EndKinds smartBattery = endsIn(EndGroup::SmartBattery);
constexpr EndKinds others = lastHalfCycle | inputs | smartBattery | ioIn | function;
constexpr EndKinds ofPulses = endsIn(EndGroup::Pulse), ofLevels = endsIn(EndGroup::Levels);
constexpr EndKinds ofBalancing = endsIn(EndGroup::Balancing), ofRefresh = endsIn(EndGroup::Refresh);
constexpr EndKinds signal = endsIn(EndGroup::Signal);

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
    const EndKinds can = systemSettings().UseCAN > 0 ? signal : EndKinds();
    const EndKinds rest = atRest | can;
    const EndKinds safetyRest = StepNum == 0 ? rest | endsIn(EndGroup::FirstRest) : rest;
    const EndKinds waveform = inputs | smartBattery | can;
    switch (systemSettings().SystemType) {
    case systems::standard:
        return firstMatch(type, {{chargeLikeSteps, flow | others | can},
                                 {{Step::Rest}, safetyRest | others},
                                 {pulseSteps, ofPulses | function},
                                 {{Step::ZodeZaro}, waveform | function},
                                 {emlpSteps, ofLevels},
                                 {{Step::CellBalance}, ofBalancing},
                                 {{Step::SmbRefresh}, ofRefresh}});
    case systems::formation:
        return firstMatch(type, {{drivingSteps, flow | can},
                                 {{Step::Rest}, rest},
                                 {{Step::AcImp, Step::AcImpC}, endsIn(EndGroup::Impedance)}});
    case systems::primaryCell:
        return firstMatch(type, {{type3Steps, flow | lastHalfCycle | inputs | signal},
                                 {{Step::Rest}, rest | inputs},
                                 {pulseSteps, ofPulses}});
    case systems::type4:
    case systems::type5:
    case systems::type6:
        return firstMatch(type, {{type4Steps, flow | (others - EndKind::SmbVal) | can},
                                 {{Step::Rest}, rest | others},
                                 {pulseSteps, ofPulses},
                                 {{Step::ZodeZaro}, waveform}});
    case systems::type7:
        return firstMatch(type, {{type4Steps, flow | others | can},
                                 {{Step::Rest}, safetyRest | others},
                                 {{Step::ZodeZaro}, waveform | function},
                                 {{Step::CellBalance}, ofBalancing}});
    case systems::nextGeneration:
        return firstMatch(type, {{chargeLikeSteps, flow | ngInputs | ioIn | can},
                                 {{Step::Rest}, safetyRest | ngInputs | ioIn},
                                 {pulseSteps, ofPulses | function},
                                 {{Step::ZodeZaro}, ngInputs | can},
                                 {{Step::CellBalance}, ofBalancing},
                                 {{Step::Amlp}, ofLevels},
                                 {{Step::SmbRefresh}, ofRefresh}});
    }
    return {};
}

} // namespace

EndKinds AllowedEndTypes(int StepNum, StepKind type)
{
    const int system = systemSettings().SystemType;
    if (system == systems::type2)
        return {};
    if (system == systems::type6 && StepNum == 0)
        return {EndKind::StepTime};
    if (type == Step::Chamber)
        return endsOfConfiguredChamber();
    return loopSteps.contains(type) ? endsIn(EndGroup::Loop) : endsOfSystem(StepNum, type);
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
        return rowOf(step.Ends[EndSlot].EndType).opers;
    }
}

} // namespace editor
