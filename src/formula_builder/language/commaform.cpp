/*
 * Converts formulas between the stored form and the one shown to users with a decimal comma.
 */
#include "formula_builder/language/commaform.h"

#include <QLocale>
#include <QRegularExpression>

namespace formulas {

bool usesDecimalComma()
{
    return QLocale().decimalPoint() == u",";
}

QString shownForm(QString stored)
{
    return usesDecimalComma() ? stored.replace(u',', u';').replace(u'.', u',') : stored;
}

QString storedForm(QString shown)
{
    // Handbooks and other programs part the arguments with commas: MAX(VAR1,CAPACITY), MAX(VAR1,2).
    static const QRegularExpression commaBehindName("([A-Za-z_][A-Za-z0-9_]*|[)\\]]),");
    static const QRegularExpression decimalComma(",(?=[0-9])");
    if (!usesDecimalComma())
        return shown;
    // Semicolons must turn into commas last, or they would pass for decimal commas: MAX(VAR1,4,2)
    // becomes MAX(VAR1;4,2), MAX(VAR1;4.2), then MAX(VAR1,4.2).
    return shown.replace(commaBehindName, "\\1;").replace(decimalComma, ".").replace(u';', u',');
}

} // namespace formulas
