#pragma once

#include "platform/result.h"
#include "procedure_editor/core/steps/stepinfo.h"

#include <QStringList>

// The file of a sub-routine, a waveform or a level profile.
namespace editor {

struct StepFilePlace {
    QString folder;
    QString extension;
    QStringList filters;
};
StepFilePlace placeOfStepFiles(StepKind type);

// What the step holds as its value for the chosen file. One that the tester would not find by it is refused.
Result<QString> stepFileValue(StepKind type, const QString &path);

} // namespace editor
