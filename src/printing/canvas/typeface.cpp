/*
 * Fonts are measured and drawn under substitute families at one reference size. Typeface::of()
 * looks up the pair of style and name and builds a Typeface the first time it is asked for. Its
 * constructor fills a table of advances for the codes below 256, from which width() adds up a
 * text; other texts go to the font metrics. glyphsOf() stands before both ways of measuring, so a
 * text in "Symbol" is measured as the Greek letters that are drawn.
 */
#include "printing/canvas/typeface.h"

#include <map>

namespace printing {
namespace {

bool isNamed(const TFont &font, QStringView name)
{
    return font.Name.compare(name, Qt::CaseInsensitive) == 0;
}

QString familyOf(const TFont &font)
{
    if (isNamed(font, u"Arial") || isNamed(font, u"MS Sans Serif"))
        return "Liberation Sans";
    if (isNamed(font, u"Times New Roman") || isNamed(font, u"Symbol"))
        return "Liberation Serif";
    return isNamed(font, u"Courier New") ? "Liberation Mono" : font.Name;
}

QFont referenceFont(const TFont &font)
{
    QFont result = toQFont(font);
    result.setPixelSize(Typeface::referenceSize);
    result.setHintingPreference(QFont::PreferNoHinting);
    result.setKerning(false);
    result.setStyleStrategy(QFont::StyleStrategy(QFont::PreferNoShaping | QFont::NoSubpixelAntialias));
    return result;
}

} // namespace

QFont toQFont(const TFont &font)
{
    // Qt would take its own default size for zero or less, so such sizes become 1 point.
    QFont result(familyOf(font), std::max(font.Size, 1));
    result.setBold(font.Style & fsBold);
    result.setItalic(font.Style & fsItalic);
    result.setUnderline(font.Style & fsUnderline);
    result.setStrikeOut(font.Style & fsStrikeOut);
    return result;
}

TFont toFont(const QFont &font, TColor color)
{
    const int style = font.bold() * fsBold | font.italic() * fsItalic | font.underline() * fsUnderline
                      | font.strikeOut() * fsStrikeOut;
    // The family is not mapped back: "Arial" sent through toQFont() returns as "Liberation Sans".
    return {font.family(), font.pointSize(), TFontStyles(style), color};
}

const Typeface &Typeface::of(const TFont &font)
{
    // Never destroyed: a font must not outlast the application object in a destructor.
    static auto *const known = new std::map<std::pair<TFontStyles, QString>, Typeface>;
    // Size and colour are left out of the key, since neither changes a measure taken at
    // referenceSize.
    const std::pair key(font.Style, font.Name);
    auto found = known->find(key);
    if (found == known->end())
        found = known->emplace(key, Typeface(font)).first;
    return found->second;
}

Typeface::Typeface(const TFont &font)
    : m_isSymbol(isNamed(font, u"Symbol")),
      m_font(referenceFont(font)),
      m_metrics(m_font),
      m_ascent(m_metrics.ascent()),
      m_height(m_metrics.height())
{
    // glyphsOf() reads m_isSymbol, which is initialised by now. Control characters keep a width of
    // 0.
    for (char16_t code = u' '; code < m_latinWidths.size(); ++code) {
        const QString glyph = glyphsOf(QChar(code));
        m_latinWidths[code] = glyph.front().isPrint() ? m_metrics.horizontalAdvance(glyph) : 0;
    }
}

double Typeface::width(const QString &text) const
{
    double sum = 0;
    for (const QChar character : text) {
        // One character outside the table is enough to drop the sum and measure the whole text.
        if (character.unicode() >= m_latinWidths.size())
            return m_metrics.horizontalAdvance(glyphsOf(text));
        sum += m_latinWidths[character.unicode()];
    }
    return sum;
}

QString Typeface::glyphsOf(const QString &text) const
{
    if (!m_isSymbol)
        return text;
    // Both strings need exactly 26 characters, one for each Latin letter: 'G' - 'A' is 6, which
    // picks Γ.
    constexpr QStringView capitals = u"ΑΒΧΔΕΦΓΗΙϑΚΛΜΝΟΠΘΡΣΤΥςΩΞΨΖ";
    constexpr QStringView smallLetters = u"αβχδεφγηιϕκλμνοπθρστυϖωξψζ";
    QString glyphs = text;
    for (QChar &character : glyphs) {
        if (character >= u'A' && character <= u'Z')
            character = capitals[character.unicode() - u'A'];
        else if (character >= u'a' && character <= u'z')
            character = smallLetters[character.unicode() - u'a'];
    }
    return glyphs;
}

} // namespace printing
