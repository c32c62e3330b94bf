#include "procedure_editor/check/syntaxcheck.h"

#include "platform/messages.h"
#include "procedure_editor/check/rules.h"
#include "procedure_editor/core/config/systemsettings.h"
#include "procedure_editor/core/files/safetyends.h"
#include "procedure_editor/core/files/steprows.h"

using platform::Button;

namespace editor {
namespace {

bool hasRoomForSafetyEnds(const Steps &steps, int StepNum)
{
    formats::StepParamStr row = rowFromStep(steps[StepNum]);
    return appendSafetyEnds(steps, StepNum, row);
}

void askAboutManyEnds(Procedure &procedure)
{
    StepErrors &errors = procedure.StepError;
    const auto hasTooMany = [](const TStepError &marks) {
        return std::ranges::count(marks.EndTypeErr, mark::end::TooMany) > 0;
    };
    if (std::ranges::none_of(errors, hasTooMany))
        return;
    const Button answer = platform::ask({.text = "There are test steps with more than 4 end and report "
                                                 "conditions. If the test generates more than "
                                                 "450 data points, the data file may become corrupt. Will "
                                                 "your test generate more than 450 data point?",
                                         .severity = platform::Severity::Question,
                                         .buttons = {Button::Yes, Button::No},
                                         .escape = Button::Yes}); // "No" takes the marks away
    if (answer != Button::No)
        return;
    for (int StepNum = 0; TStepError & marks : errors) {
        // Without the room, the step would run without a safety end, whatever the answer.
        if (hasTooMany(marks) && hasRoomForSafetyEnds(procedure.StepInfo, StepNum))
            std::ranges::replace(marks.EndTypeErr, mark::end::TooMany, ErrorMark(0));
        ++StepNum;
    }
}

} // namespace

bool HasSyntaxErrors(Procedure &procedure, const QString &CheckedProcName)
{
    std::ranges::fill(procedure.StepError, TStepError());
    procedure.ProcError = {};
    if (IsPauseFirstStep(procedure.StepInfo)) {
        platform::ask({.text = "Procedure cannot begin with Pause step. Use Rest step first.",
                       .severity = platform::Severity::Error,
                       .buttons = {Button::Cancel}});
        return true;
    }

    CheckedSteps steps(procedure);
    checkLoopPairs(steps);
    for (int index = 0; index <= steps.last(); ++index)
        checkFields(steps, index, CheckedProcName);
    checkGotos(steps);
    checkEndCounts(steps);
    if (steps.type(steps.last()) != StepKind::End)
        steps.marks(steps.last()).TypeErr = mark::type::NoEndStep;
    checkCalls(steps);
    checkDeviceIntervals(steps);
    checkPulses(steps);
    checkLevelProfiles(steps);
    if (isNextGeneration()) {
        procedure.ProcError = countBoardEntries(steps);
        checkShortSteps(steps);
    } else {
        checkTesterRules(steps);
    }
    if (isFormationSystem())
        askAboutManyEnds(procedure);

    return procedure.ProcError.MaxEndCount || procedure.ProcError.MaxRepCount
           || std::ranges::any_of(procedure.StepError,
                                  [](const TStepError &marks) { return marks != TStepError(); });
}

} // namespace editor
