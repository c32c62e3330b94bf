#pragma once

#include "datamgmt/core/content/chartcontent.h"

// How values stand in chart files, whatever the user's locale. A text that can't be read leaves the value as
// it is; then readValue is false.
namespace datamgmt {

QString textOf(bool value);
QString textOf(int value);
QString textOf(double value);           // 15 digits
QString textOfScientific(double value); // " 1.50000000000000E+0001"
inline QString textOf(const QString &value)
{
    return value;
}
QString textOf(TPenStyle style);
QString textOf(PointerStyle style);
QString textOfFontStyle(printing::TFontStyles styles); // "Bold Italic "

bool readValue(const QString &text, bool &value); // whatever isn't "TRUE" is false
bool readValue(const QString &text, int &value);
bool readValue(const QString &text, quint8 &value); // its low byte
bool readValue(const QString &text, quint16 &value);
bool readValue(const QString &text, double &value);
bool readValue(const QString &text, float &value);
bool readValue(const QString &text, QString &value);
bool readValue(const QString &text, TPenStyle &style);    // an unknown one is solid
bool readValue(const QString &text, PointerStyle &style); // an unknown one is a rectangle
printing::TFontStyles fontStyleOf(const QString &text);
TColor fontColorOf(const QString &text); // black for what is no plain colour

} // namespace datamgmt
