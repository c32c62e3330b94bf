/*
 * Turns single values into the text of chart files and back. The overloads of textOf and readValue
 * let KeyTable handle a field without naming its type. Pen and pointer styles are stored by name,
 * through tables whose positions are the numbers of the enum. A number that can't be read yields
 * false, whereas an unknown style name falls back to the first style and yields true.
 */
#include "datamgmt/core/files/values.h"

#include "platform/texts/numbers.h"

namespace datamgmt {
namespace {

// The position is the style's number, so a reordered or inserted name changes what existing files
// mean. The same holds for pointerStyles.
constexpr const char *penStyles[] = {"Solid", "Dash", "Dot", "DashDot", "DashDotDot", "Clear", "InsideFrame"};
constexpr const char *pointerStyles[] = {"Rectangle", "Circle", "Triangle", "DownTriangle", "Cross",
                                         "DiagCross", "Star",   "Diamond",  "SmallDot"};
constexpr std::pair<printing::TFontStyle, const char *> fontStyles[] = {{printing::fsBold, "Bold"},
                                                                        {printing::fsItalic, "Italic"},
                                                                        {printing::fsUnderline, "Underline"},
                                                                        {printing::fsStrikeOut, "StrikeOut"}};

template<typename Style>
bool readStyle(const QString &text, std::span<const char *const> names, Style &style)
{
    const auto found = std::ranges::find(names, text);
    // "Dot" stands at position 2 and becomes Style(2); an unknown text becomes Style(), which is
    // number 0.
    style = found == names.end() ? Style() : Style(found - names.begin());
    return true;
}

template<typename Number>
bool readWhole(const QString &text, Number &value)
{
    const std::optional<qint64> read = platform::parseInt64(text);
    // Narrowing keeps the low bits and still counts as read: 300 in a quint8 becomes 44.
    if (read)
        value = Number(*read);
    return read.has_value();
}

} // namespace

QString textOf(bool value)
{
    return value ? "TRUE" : "FALSE";
}

// Also serves quint8 and quint16, which promote to int.
QString textOf(int value)
{
    return QString::number(value);
}

QString textOf(double value)
{
    return platform::formatGeneral(value);
}

QString textOfScientific(double value)
{
    constexpr int width = 23, decimals = 14, exponentDigits = 4;
    // These have no exponent to pad, so they must leave before the search for E below.
    if (!std::isfinite(value))
        return QString(std::isnan(value) ? "Nan" : value > 0 ? "+Inf" : "-Inf").rightJustified(width);
    QString text = QString::number(value, 'E', decimals);
    // Skips the E and its sign. 15 gives "1.50000000000000E+01" with the exponent's digits from
    // position 18 on; two of the four are there, so two zeros go in and E+0001 results.
    const qsizetype exponent = text.indexOf(u'E') + 2;
    text.insert(exponent, QString(exponentDigits - (text.size() - exponent), u'0'));
    return text.rightJustified(width);
}

QString textOf(TPenStyle style)
{
    return style < std::size(penStyles) ? penStyles[style] : "";
}

QString textOf(PointerStyle style)
{
    return size_t(style) < std::size(pointerStyles) ? pointerStyles[size_t(style)] : "";
}

QString textOfFontStyle(printing::TFontStyles styles)
{
    QString text;
    // The table sets the order of the names, and each is followed by a space, the last one too.
    for (const auto &[style, name] : fontStyles) {
        if (styles & style)
            text += QString(name) + u' ';
    }
    return text;
}

bool readValue(const QString &text, bool &value)
{
    value = text.compare(u"TRUE", Qt::CaseInsensitive) == 0;
    return true;
}

bool readValue(const QString &text, int &value)
{
    const std::optional<int> read = platform::parseInt(text);
    value = read.value_or(value);
    return read.has_value();
}

bool readValue(const QString &text, quint8 &value)
{
    return readWhole(text, value);
}

bool readValue(const QString &text, quint16 &value)
{
    return readWhole(text, value);
}

bool readValue(const QString &text, double &value)
{
    const std::optional<double> read = platform::parseFloat(text);
    value = read.value_or(value);
    return read.has_value();
}

bool readValue(const QString &text, float &value)
{
    // Starts from the old value, so that a failed read writes the same number back.
    double read = value;
    const bool isRead = readValue(text, read);
    value = float(read);
    return isRead;
}

bool readValue(const QString &text, QString &value)
{
    value = text;
    return true;
}

bool readValue(const QString &text, TPenStyle &style)
{
    return readStyle(text, penStyles, style);
}

bool readValue(const QString &text, PointerStyle &style)
{
    return readStyle(text, pointerStyles, style);
}

printing::TFontStyles fontStyleOf(const QString &text)
{
    printing::TFontStyles styles = 0;
    for (const auto &[style, name] : fontStyles) {
        // Looks for the name anywhere in the text, so order and separators don't matter, but the
        // case of the letters does.
        if (text.contains(QLatin1String(name)))
            styles |= style;
    }
    return styles;
}

TColor fontColorOf(const QString &text)
{
    // Unreadable, negative and too large numbers all end as 0, so the caller in KeyTable::addFont
    // has no failure to report.
    const TColor color = platform::parseInt(text).value_or(0);
    return color >= 0 && color <= printing::clWhite ? color : 0;
}

} // namespace datamgmt
