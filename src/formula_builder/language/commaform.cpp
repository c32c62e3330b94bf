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
    // Handbooks and other programs part the arguments with commas: MAX(VAR1,CAPACITY).
    static const QRegularExpression decimalComma(",(?=[0-9])");
    return usesDecimalComma() ? shown.replace(decimalComma, ".").replace(u';', u',') : shown;
}

} // namespace formulas
