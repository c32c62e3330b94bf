/*
 * Keeps the name of a grade profile in a step's note, reads it back for display, and splits GOTO
 * numbers into tray actions.
 */
#include "procedure_editor/editing/formation.h"

#include "formats/formation/gradeprofile.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/texts/text.h"
#include "procedure_editor/core/files/filelists.h"

namespace editor {

void StrToStepGrade(Steps &steps, int gradedStep, const QString &profile)
{
    for (TStepInfo &step : steps)
        step.StepNote.clear();
    if (!profile.isEmpty() && gradedStep + 1 < std::ssize(steps))
        steps[gradedStep + 1].StepNote = "GRADE PROFILE:" + profile;
}

QString GetGradingInfo(const Steps &steps)
{
    // The last note that isn't empty counts. It stands one step behind the graded one, so its
    // index, counted from 0, is the graded step's number counted from 1.
    for (int index = ProcedureSteps(steps); index >= 0; --index) {
        const QString note = platform::trim(steps[index].StepNote);
        if (note.isEmpty())
            continue;
        const QString name = note.section(u':', 1);
        const QString path = gradeProfileFolder() + u'\\' + name;
        if (!platform::isPlainFileName(name) || !platform::fileExists(path))
            return "Not a valid Grade Profile";
        return QString("%1 in Step %2. %3")
            .arg(name, QString::number(index), formats::ReadGradeComment(path).value_or(""));
    }
    return "No grade profile.";
}

TrayAction TrayAction::fromGoto(int number)
{
    constexpr int actionCount = 4;
    // With 8 faults to an action, 13 above firstTrayAction gives action 1, fault 5. This undoes
    // gotoNumber() as long as firstTrayAction is a multiple of 32.
    return number < firstTrayAction ? TrayAction()
                                    : TrayAction{number / faultCount % actionCount, number % faultCount};
}

} // namespace editor
