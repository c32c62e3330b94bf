#pragma once

#include "engine/base/unit.h"
#include "formats/expression/statements.h"

// A procedure's formulas, ready to be evaluated. Each text is read once, however many channels run it and
// however often its step comes round. They fail as ParseFirst does; any other fault shows when the formula is
// evaluated.
namespace engine::exec {

Unit &compiledTextsUnit();

Result<formats::SetPointFormula> compileSetPoints(const QString &written);
Result<formats::Expression> compileExpression(const QString &written);
Result<formats::Assignment> compileAssignment(const QString &written);

} // namespace engine::exec
