#pragma once

#include "procedure_editor/core/steps/stepinfo.h"

// A step as a block of cells: row r of the block shows slot r of its lists.
namespace editor {

// clang-format off
enum class Column {
    Step, Type, Mode, ModeValue, Limit, LimitValue, EndType, EndOp, EndValue, Goto, ReportType, ReportValue,
    Options, Note,
};
// clang-format on
inline constexpr int columnCount = int(Column::Note) + 1;

QString CellText(const TStepInfo &step, int StepNum, int Row, Column column);
bool CellHasError(const TStepError &errors, int Row, Column column);
QString FieldTip(const TStepInfo &step, Column column, int Row); // empty for most cells
QString stepTypeTip(StepKind type);

// Whether the pulse dialog edits this cell.
bool IsMultiLevelPulse(const Steps &steps, int StepNum, Column column, int Row);

} // namespace editor
