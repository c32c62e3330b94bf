#pragma once

#include <QString>

namespace printing {
class TMWPrintObject;
}

namespace datamgmt {

// Writes a text in the current font and angle, with its top left corner at the point. "_{" lowers what
// follows up to "}", "^{" raises it, and "\" makes the next character one of the font "Symbol": "RL (\W)"
// prints an omega. At an angle that is no multiple of 90° all of it is printed as it stands.
void WriteMarkup(printing::TMWPrintObject &Prn, double x, double y, const QString &text);
double markupWidth(const printing::TMWPrintObject &Prn, const QString &text); // in the current measure

} // namespace datamgmt
