#pragma once

#include "procedure_editor/core/steps/procedure.h"

// What only the procedures of a formation system have: a grade profile and tray actions.
namespace editor {

// A procedure has one graded step; its profile stands in the note of the next. An empty name removes it.
void StrToStepGrade(Steps &steps, int gradedStep, const QString &profile);
QString GetGradingInfo(const Steps &steps);

struct TrayAction {
    static constexpr int faultCount = 8;

    int action = 0; // suspend the channel, the tray or the system; emergency
    int fault = 0;

    static TrayAction fromGoto(int number); // the first action for the number of a step
    int gotoNumber() const { return firstTrayAction + action * faultCount + fault; }
};

} // namespace editor
