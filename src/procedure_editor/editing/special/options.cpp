/*
 * Works out which ranges a step may choose from the system type and the step type, then fits the
 * step's present options to that choice.
 */
#include "procedure_editor/editing/special/options.h"

#include "procedure_editor/core/config/systemsettings.h"

namespace editor {
namespace {

using enum StepKind;

struct Ranges {
    QString offered;
    char fallback;
};

Ranges rangesFor(StepKind type)
{
    // The system is asked before the step type, so types 4 to 7 have one range whatever the step
    // is.
    const int system = systemSettings().SystemType;
    if (system == systems::type4)
        return {"A", 'A'};
    if (system >= systems::type5 && system <= systems::type7)
        return {"4", '4'};
    if (type == ExternalPulseCharge)
        return {"21", '1'};
    if ((functionSteps | emlpSteps | StepKinds{ExtChg, ExtDis, Scan, SmbCharge, Amlp}).contains(type))
        return {"4321", '4'};
    return {allRanges, 'A'};
}

} // namespace

OptionsOffer optionsOfferFor(const TStepInfo &step)
{
    const Ranges ranges = rangesFor(step.StepType);
    OptionsOffer offer{ranges.offered,
                       isNextGeneration() && step.StepType != ZodeZaro && step.StepType != Amlp,
                       step.Options};
    if (!offer.ranges.contains(QChar::fromLatin1(offer.options.StepRange)))
        offer.options.StepRange = ranges.fallback;
    // Has to follow the fallback above: with an empty list no range would be found, and each
    // waveform would lose its own.
    if (step.StepType == ZodeZaro && offer.ranges.size() > 1)
        offer.ranges.clear();
    if (!offer.scopeTrace)
        offer.options.Option4 = 'N';
    return offer;
}

} // namespace editor
