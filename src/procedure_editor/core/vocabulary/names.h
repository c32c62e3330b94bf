#pragma once

#include "procedure_editor/core/vocabulary/codes.h"

#include <QString>

// What the grid calls each code, and what a procedure file does.
namespace editor {

// Empty for a code without a name.
QString StepTypeNames(StepKind type);
QString ModeNames(ModeKind mode);
QString LimitNames(LimitKind limit);
QString EndTypeNames(EndKind end);
QString EndOperNames(Oper oper);
QString ReportNames(ReportKind report);

// `None` for a text that is no name, the empty one included.
StepKind StepTypeIndex(QStringView name);
ModeKind ModeIndex(QStringView name);
LimitKind LimitIndex(QStringView name);
EndKind EndTypeIndex(QStringView name);
Oper EndOperIndex(QStringView name);
ReportKind ReportIndex(QStringView name);

// Eight characters, three for an operator; blanks for a member without a code.
QString StepTypeToCode(StepKind type);
QString ModeToCode(ModeKind mode);
QString LimitToCode(LimitKind limit);
QString EndTypeToCode(EndKind end);
QString EndOperToCode(Oper oper);
QString ReportToCode(ReportKind report);

// Blanks around the code don't count. `None` for a text that is no code.
StepKind StepTypeFromCode(QStringView code);
ModeKind ModeFromCode(QStringView code);
LimitKind LimitFromCode(QStringView code); // modes and limits share their codes
EndKind EndTypeFromCode(QStringView code);
Oper EndOperFromCode(QStringView code);
ReportKind ReportFromCode(QStringView code);

} // namespace editor
