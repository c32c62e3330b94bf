/*
 * Works out which steps repeat the flagged ends of the first step, adds the repeats to a row and
 * takes them out of loaded steps. Both directions get their list from safetyEndsOf, so a change to
 * its conditions affects writing and removal alike. Copies are compared as file entries, made by
 * endEntry on both sides.
 */
#include "procedure_editor/core/files/safetyends.h"

#include "platform/texts/text.h"
#include "procedure_editor/core/files/steprows.h"
#include "procedure_editor/core/steps/clearing.h"
#include "procedure_editor/core/vocabulary/ends.h"

namespace editor {
namespace {

using enum StepKind;

bool takesSafetyEnds(const Steps &steps, int StepNum)
{
    constexpr auto taking =
        functionSteps | StepKinds{Charge, Discharge, Rest, ExtChg, ExtDis, Scan, SmbCharge};
    // These prescribe the ends of the steps beside them.
    constexpr auto prescribing = emlpSteps | StepKinds{SubRoutine, ZodeZaro, Amlp};
    const auto hasItAsVoltagePostStep = [&](const TStepInfo &step) {
        return emlpSteps.contains(step.StepType) && step.Ends[0].EndGoto == StepNum;
    };
    // Step 0 owns the ends and gets no copies. Testing that first also keeps the look at the step
    // before within the array.
    return StepNum > 0 && taking.contains(steps[StepNum].StepType)
           && !prescribing.contains(steps[StepNum - 1].StepType)
           && !(StepNum + 1 < std::ssize(steps) && prescribing.contains(steps[StepNum + 1].StepType))
           && std::ranges::none_of(steps, hasItAsVoltagePostStep);
}

std::vector<formats::EndParamStr> safetyEndsOf(const Steps &steps, int StepNum)
{
    std::vector<formats::EndParamStr> copies;
    for (int slot = 0; slot < shownEnds; ++slot) {
        if (!endsOnSafetyEnd(steps, StepNum, slot))
            continue;
        copies.push_back(endEntry(steps.front(), slot));
        // readEnd sets the flag in step 1 only, so a copy that still had it would not equal its
        // counterpart in a loaded step.
        copies.back().ChanSafetyEnd = false;
    }
    return copies;
}

bool isFree(const formats::EndParamStr &entry)
{
    return platform::trim(entry.SType + entry.Value).isEmpty();
}

} // namespace

bool endsOnSafetyEnd(const Steps &steps, int StepNum, int slot)
{
    constexpr EndKinds notAtRest = endsIn(EndGroup::FirstRest);
    const EndSlot &end = steps.front().Ends[slot];
    // An end is not repeated in the step that it leads to, where it would lead back to that same
    // step.
    return end.ChanSafetyEnds && end.EndType != EndKind::None && end.EndGoto != StepNum
           && (steps[StepNum].StepType != Rest || !notAtRest.contains(end.EndType))
           && takesSafetyEnds(steps, StepNum);
}

bool appendSafetyEnds(const Steps &steps, int StepNum, formats::StepParamStr &row)
{
    for (const formats::EndParamStr &copy : safetyEndsOf(steps, StepNum)) {
        const auto free = std::ranges::find_if(row.Ends, isFree);
        if (free == row.Ends.end())
            return false;
        *free = copy;
    }
    return true;
}

void RemoveChanSafetyEnds(Procedure &procedure)
{
    for (int StepNum = 0; TStepInfo & step : procedure.StepInfo) {
        // The list for step 0 is empty, so the originals stay in place while later steps are
        // compared with them.
        for (const formats::EndParamStr &copy : safetyEndsOf(procedure.StepInfo, StepNum)) {
            // Copies were put behind the step's own ends, so the search starts from the back. If
            // the step has an equal end of its own further up, that one stays, as each copy
            // removes one slot at most.
            int slot = shownEnds - 1;
            while (slot >= 0 && (step.Ends[slot].EndType == EndKind::None || endEntry(step, slot) != copy))
                --slot;
            if (slot >= 0)
                removeEnd(step, procedure.StepError[StepNum], slot);
        }
        ++StepNum;
    }
}

} // namespace editor
