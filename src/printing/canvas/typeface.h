#pragma once

#include "printing/canvas/style.h"

#include <QFont>
#include <QFontMetricsF>

#include <array>

namespace printing {

// A font's family and style at one large size, without hinting and kerning. All text is measured here and
// drawn scaled, so it takes the same room on every screen and printer.
class Typeface
{
public:
    static constexpr int referenceSize = 100; // pixels; the measures below are for this size

    static const Typeface &of(const TFont &font); // lives as long as the program; UI thread only

    const QFont &font() const { return m_font; }
    double ascent() const { return m_ascent; }
    double height() const { return m_height; }
    double width(const QString &text) const;
    // What is drawn for the text: the letters of "Symbol" are Greek.
    QString glyphsOf(const QString &text) const;

private:
    explicit Typeface(const TFont &font);

    bool m_isSymbol;
    QFont m_font;
    QFontMetricsF m_metrics;
    double m_ascent;
    double m_height;
    std::array<double, 256> m_latinWidths{};
};

// For the text of a window.
QFont toQFont(const TFont &font);
TFont toFont(const QFont &font, TColor color);

} // namespace printing
