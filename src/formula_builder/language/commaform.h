#pragma once

#include <QString>

// A user whose decimal separator is the comma writes MAX(VOLT; 4,2) for the stored MAX(VOLT, 4.2).
namespace formulas {

bool usesDecimalComma();

// Both leave the text alone for any other user.
QString shownForm(QString stored);
QString storedForm(QString shown);

} // namespace formulas
