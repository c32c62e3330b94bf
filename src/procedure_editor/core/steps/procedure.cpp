/*
 * Compares, measures and edits the list of steps, and finds the loops in it. Inserting and
 * deleting shift the steps, their error marks and their ids by the same position, so that one
 * index fits all three, and each list keeps its length. Two kinds of reference are renumbered with
 * them: GOTOs, which hold an index from 0, and the set points of function steps, which hold a
 * number from 1.
 */
#include "procedure_editor/core/steps/procedure.h"

#include "platform/texts/text.h"
#include "procedure_editor/core/config/systemsettings.h"
#include "procedure_editor/core/values/filenames.h"
#include "procedure_editor/core/values/stepformulas.h"

namespace editor {
namespace {

constexpr int lastStepIndex = records::maxProcedureSteps - 1;
constexpr int lastStepIndexWithWaveform = 124;
constexpr int loopLevels = 4;

// Without what a file would not hold.
TStepInfo comparable(TStepInfo step)
{
    step.StepNote = platform::trim(step.StepNote);
    step.Misc = calledFileName(step);
    step.Options = StepOptions::fromText(step.Options.text());
    // Leading an end to where it leads already keeps its number and resets aim and isJump, so that
    // two ends with the same number compare as equal.
    for (EndSlot &end : step.Ends)
        end.leadTo(end.EndGoto);
    return step;
}

// When a step is inserted, the GOTOs to its position lead to it. These stay with the step that moves on: its
// own, and the jumps to an "End". Only the step directly before that goes on to the new one, but not by a
// safety end, which is that of all steps.
void keepTargetsAt(int Position, Steps &steps)
{
    const bool isEnd = steps[Position].StepType == StepKind::End;
    for (int index = 0; TStepInfo & step : steps) {
        for (EndSlot &end : step.Ends) {
            // With an "End" at index 3, a GOTO to 3 in the step at index 0 becomes 4 and still
            // reaches the "End", while that of index 2 stays 3 and leads to the new step.
            const bool stays = index == Position || (isEnd && (index != Position - 1 || end.ChanSafetyEnds));
            if (stays && end.EndGoto == Position && !isTrayAction(end.EndGoto))
                ++end.EndGoto;
        }
        ++index;
    }
}

// Tray actions and numbers beyond the last step stay as they are.
void moveTargetsBehind(int Position, Steps &steps, int by)
{
    for (TStepInfo &step : steps) {
        for (EndSlot &end : step.Ends) {
            // A target equal to the position is left: after a deletion it leads to the step that
            // moved up. noGoto, -1, is below any position.
            if (end.EndGoto > Position && end.EndGoto <= lastStepIndex && !isTrayAction(end.EndGoto))
                end.EndGoto += by;
        }
    }
}

void renumberSetSteps(Steps &steps, const std::function<int(int)> &moved)
{
    for (TStepInfo &step : steps)
        renumberSetStep(step, moved);
}

} // namespace

QList<QUuid> Procedure::newStepIds()
{
    QList<QUuid> ids(records::maxProcedureSteps);
    std::ranges::generate(ids, &QUuid::createUuid);
    return ids;
}

void Procedure::UpdatePrevStepInfo()
{
    PrevStepInfo = StepInfo;
    PrevStepIds = StepIds;
    PrevDescription = Description;
}

bool Procedure::ChangesMade() const
{
    return platform::trim(Description) != platform::trim(PrevDescription)
           || StepsDiffer(StepInfo, PrevStepInfo);
}

bool StepsDiffer(const Steps &a, const Steps &b)
{
    return !std::ranges::equal(a, b, [](const TStepInfo &one, const TStepInfo &other) {
        return one == other || comparable(one) == comparable(other);
    });
}

int MaxStepIndex(const Steps &steps)
{
    return std::ranges::count(steps, StepKind::ZodeZaro, &TStepInfo::StepType) ? lastStepIndexWithWaveform
                                                                               : lastStepIndex;
}

int ProcedureSteps(const Steps &steps)
{
    int last = lastStepIndex;
    while (last > 0 && steps[last].StepType == StepKind::None)
        --last;
    return last;
}

bool IsPauseFirstStep(const Steps &steps)
{
    return steps.front().StepType == StepKind::Pause;
}

void EndAsLastStep(Steps &steps)
{
    const int last = ProcedureSteps(steps);
    // The slot is reset except for its note, which on a formation system grades the step before.
    // With the last step at index 5 the End goes to 6.
    if (steps[last].StepType != StepKind::End && last < MaxStepIndex(steps))
        steps[last + 1] = {.StepType = StepKind::End, .StepNote = steps[last + 1].StepNote};
}

bool isTrayAction(int EndGoto)
{
    // The index is one less than the number in the cell, so the tray actions 128 to 159 are 127 to
    // 158 here.
    return isFormationSystem() && EndGoto + 1 >= firstTrayAction && EndGoto + 1 <= lastTrayAction;
}

bool leadsToAStep(const EndSlot &end)
{
    return end.EndGoto >= 0 && end.EndGoto < records::maxProcedureSteps && !isTrayAction(end.EndGoto);
}

Result<void> InsertStepAt(int Position, Procedure &procedure)
{
    Steps &steps = procedure.StepInfo;
    // On a formation system a GOTO to step 128 is a tray action.
    const int highest =
        std::min(MaxStepIndex(steps), isFormationSystem() ? firstTrayAction - 2 : lastStepIndex);
    // On a formation system highest is 126, so a last step at 125 may still move to 126, the
    // number 127 in a cell.
    if (ProcedureSteps(steps) >= highest) {
        return failure(
            QString("This procedure cannot have more than %1 steps. Delete a step before you insert one.")
                .arg(highest + 1));
    }
    // This must come before keepTargetsAt: a target that it raises from 3 to 4 would otherwise be
    // raised again here.
    moveTargetsBehind(Position, steps, 1);
    renumberSetSteps(steps, [Position](int number) { return number > Position ? number + 1 : number; });
    keepTargetsAt(Position, steps);
    // Safety ends belong to the first step alone. When that one moves to the second place, its
    // ends become ordinary ones.
    for (EndSlot &end : steps[Position].Ends)
        end.ChanSafetyEnds = false;
    TStepInfo added;
    if (isFormationSystem()) // the note grades the step before
        added.StepNote.swap(steps[Position].StepNote);
    steps.insert(steps.begin() + Position, added);
    steps.pop_back();
    procedure.StepError.insert(procedure.StepError.begin() + Position, TStepError());
    procedure.StepError.pop_back();
    procedure.StepIds.insert(Position, QUuid::createUuid());
    procedure.StepIds.removeLast();
    return {};
}

void DeleteStepAt(int Position, Procedure &procedure)
{
    Steps &steps = procedure.StepInfo;
    // The note in a slot grades the step before, so it must outlive the deleted step; the note of
    // the follower graded the deleted one and is overwritten.
    const QString gradeOfPrevious = steps[Position].StepNote;
    steps.erase(steps.begin() + Position);
    steps.emplace_back();
    if (isFormationSystem())
        steps[Position].StepNote = gradeOfPrevious;
    procedure.StepError.erase(procedure.StepError.begin() + Position);
    procedure.StepError.emplace_back();
    procedure.StepIds.removeAt(Position);
    procedure.StepIds.append(QUuid::createUuid());
    moveTargetsBehind(Position, steps, -1);
    // Deleting index 3 turns the number 4 into deletedStep and 5 into 4, and leaves 3.
    renumberSetSteps(steps, [deleted = Position + 1](int number) {
        return number == deleted ? SetPointFormula::deletedStep : number > deleted ? number - 1 : number;
    });
}

void renumberSetStep(TStepInfo &step, const std::function<int(int)> &moved)
{
    if (!functionSteps.contains(step.StepType))
        return;
    SetPointFormula setPoint = SetPointFormula::fromText(step.ModeValue.StringValue);
    if (setPoint.differentStep) {
        setPoint.differentStep = moved(*setPoint.differentStep);
        step.ModeValue.StringValue = setPoint.text();
    }
}

StepKind DoStepForLevel(int level)
{
    return level >= 1 && level <= loopLevels ? StepKind(int(StepKind::Do1) + level - 1) : StepKind::None;
}

StepKind LoopStepForLevel(int level)
{
    return level >= 1 && level <= loopLevels ? StepKind(int(StepKind::Loop1) + level - 1) : StepKind::None;
}

int LoopLevel(StepKind type)
{
    // Relies on the Loop kinds lying a multiple of four behind the Do kinds of the same level, so
    // that the remainder is the same for both.
    return (doSteps | loopSteps).contains(type) ? (int(type) - int(StepKind::Do1)) % loopLevels + 1 : 0;
}

int FindDoStepBack(int Position, const Steps &steps)
{
    while (Position > 0 && !doSteps.contains(steps[Position].StepType))
        --Position;
    return Position;
}

int FindLoopStepForward(int Position, const Steps &steps)
{
    while (Position < lastStepIndex && !loopSteps.contains(steps[Position].StepType))
        ++Position;
    return Position;
}

int FirstFreeDoLevel(int LastIndex, const Steps &steps)
{
    const auto before = std::span(steps).first(size_t(std::max(LastIndex + 1, 0)));
    for (int level = 1; level <= loopLevels; ++level) {
        if (std::ranges::count(before, DoStepForLevel(level), &TStepInfo::StepType) == 0)
            return level;
    }
    return 0;
}

std::vector<int> StepFont(const Steps &steps)
{
    std::vector<int> levels(steps.size());
    for (size_t first = 0; first < steps.size(); ++first) {
        if (!doSteps.contains(steps[first].StepType))
            continue;
        const int level = LoopLevel(steps[first].StepType);
        // Goes over the steps of outer loops again, so the later Do wins: Do1, Do2, a step, Loop2,
        // Loop1 gives 1 2 2 2 1. Without its Loop, a level runs to the end of the list.
        for (size_t index = first; index < steps.size(); ++index) {
            levels[index] = level;
            if (steps[index].StepType == LoopStepForLevel(level))
                break;
        }
    }
    return levels;
}

} // namespace editor
