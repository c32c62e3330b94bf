#pragma once

#include "printing/windows/panelstyle.h"

#include <QFont>
#include <QRect>

class QPainter;

// What the display panel and the sample in its editor share.
namespace printing {

// Of the text as it is drawn: centred and wrapped at words.
int MeasureTextWidth(const QFont &font, const QString &text);
int MeasureTextHeight(const QFont &font, const QString &text);

int BevelThickness(const PanelStyle &style); // of both sides together
QFont barFont(const PanelStyle &style);
QString percentText(double share);

// Draws the ground and the bevels, and returns the room inside them.
QRect drawPanel(QPainter &painter, const QRect &area, const PanelStyle &style);
// Fills `bar` up to the column `limit`; the colours run over its whole length.
void DrawGradientBar(QPainter &painter, const QRect &bar, int limit, TColor startColor, TColor stopColor);

} // namespace printing
