#pragma once

// Its header is written with the keywords that we switch off.
#define signals Q_SIGNALS
#define foreach Q_FOREACH
#include <qcustomplot.h>
#undef signals
#undef foreach

#include "printing/canvas/typeface.h"

#include <QFontInfo>

namespace datamgmt {

// In pixels of the screen, so that a printed chart has the same proportions.
inline QFont chartFont(const printing::TFont &font)
{
    QFont made = printing::toQFont(font);
    made.setPixelSize(QFontInfo(made).pixelSize());
    return made;
}

} // namespace datamgmt
