#pragma once

#include "procedure_editor/core/steps/stepinfo.h"

namespace editor {

inline constexpr char allRanges[] = "A4321"; // in the order of their buttons

// What the options dialog offers for a step, and how it starts.
struct OptionsOffer {
    QString ranges; // of allRanges; none for a waveform
    bool scopeTrace = false;
    StepOptions options;
};
OptionsOffer optionsOfferFor(const TStepInfo &step);

} // namespace editor
