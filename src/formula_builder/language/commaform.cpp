#include "formula_builder/language/commaform.h"

#include <QLocale>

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
    return usesDecimalComma() ? shown.replace(u',', u'.').replace(u';', u',') : shown;
}

} // namespace formulas
