#pragma once

#include <QString>

namespace frontend {

// The number with which a text begins, blanks aside; 0 without one.
double leadingNumber(QString text);
// The same for what people type, where a comma counts as a point.
double numberIn(QString text);

} // namespace frontend
