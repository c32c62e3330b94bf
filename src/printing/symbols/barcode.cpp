/*
 * Encodes a text as a bar code, measures it and paints it at an angle. The encoder returns a
 * pattern with one character per element: from '0' spaces, from '5' bars, from 'A' shortened bars,
 * each group running through the four widths in m_modules. BuildPattern sets those widths before
 * it encodes, so a pattern has to be measured or painted after it. Measuring builds the pattern
 * afresh and can thereby change the ratio and the stored text.
 */
#include "printing/symbols/barcode.h"

#include "platform/texts/numbers.h"
#include "platform/texts/text.h"
#include "printing/symbols/linear/encoders.h"

#include <QPainter>

#include <numbers>

namespace printing {
namespace {

constexpr int widestModule = 49;

int rounded(double value)
{
    return platform::roundTo<int>(value).value_or(0);
}

// Turns counterclockwise on a canvas whose y runs downwards: at 90 degrees the point (10, 0)
// becomes (0, -10).
struct Turn {
    explicit Turn(double degrees)
        : sin(std::sin(degrees / 180 * std::numbers::pi)), cos(std::cos(degrees / 180 * std::numbers::pi))
    {}

    QPoint operator()(int x, int y) const
    {
        return {rounded(x * cos + y * sin), rounded(-x * sin + y * cos)};
    }

    // Where the symbol's first corner lies in the box around it.
    QPoint origin(int width, int height) const
    {
        // One case per quadrant, so that the turned symbol begins at the box's top left. With
        // width 100 and height 40, 90 degrees gives (0, 100), from where the symbol runs upwards,
        // and 180 gives (100, 40).
        if (sin >= 0 && cos >= 0)
            return {0, rounded(width * sin)};
        if (sin >= 0)
            return {-rounded(width * cos), rounded(width * sin - height * cos)};
        if (cos >= 0)
            return {-rounded(height * sin), 0};
        return {-rounded(width * cos) - rounded(height * sin), -rounded(height * cos)};
    }

    // Of a box with the sides `along` and `across`.
    int extent(int along, int across) const
    {
        // Without the noise of the sine, which would decide a tie.
        return rounded(std::round((std::abs(cos) * along + std::abs(sin) * across) * 1e6) / 1e6 + 0.5);
    }

    double sin, cos;
};

void writeOnWhite(QPainter &canvas, QPoint topLeft, const QString &text)
{
    const QFontMetrics metrics = canvas.fontMetrics();
    canvas.fillRect(QRect(topLeft, QSize(metrics.horizontalAdvance(text), metrics.height())), Qt::white);
    // drawText wants the baseline, hence the ascent.
    canvas.drawText(topLeft + QPoint(0, metrics.ascent()), text);
}

} // namespace

void TAsBarcode::SetModul(int modul)
{
    // A module out of range is ignored without a notification; SetWidth relies on this.
    if (modul < 1 || modul > widestModule)
        return;
    m_modul = modul;
    DoChange();
}

void TAsBarcode::SetShowTextFont(const QFont &font)
{
    m_showTextFont = font;
    DoChange();
}

// Copies the source but keeps this object's own text font.
void TAsBarcode::Assign(const TAsBarcode &source)
{
    const QFont own = m_showTextFont;
    *this = source;
    m_showTextFont = own;
}

void TAsBarcode::DoChange() const
{
    if (OnChange)
        OnChange();
}

QString TAsBarcode::TypeCaption() const
{
    const Symbology *symbology = symbologyOf(m_typ);
    return symbology ? symbology->caption : "";
}

Result<QByteArray> TAsBarcode::BuildPattern()
{
    const Symbology *symbology = symbologyOf(m_typ);
    if (!symbology)
        return failure("TAsBarcode: wrong BarcodeType");
    ComputeModuleWidths(*symbology);
    if (symbology->isNumeric) {
        // The trimmed text is stored, so DrawText shows it without the outer blanks as well.
        m_text = platform::toAnsi(platform::trim(platform::fromAnsi(m_text)));
        if (!linear::isDigits(m_text))
            return failure("Barcode must be numeric");
    }
    return symbology->encode({m_typ, m_text, m_checksum, CheckSumMethod});
}

void TAsBarcode::ComputeModuleWidths(const Symbology &symbology)
{
    if (symbology.leastRatio > 0 && !std::isnan(m_ratio))
        SetRatio(std::clamp(m_ratio, symbology.leastRatio, greatestRatio));
    constexpr int widestElement = 10'000;
    // Module 2 with ratio 2.5 gives the widths 2, 5, 7 and 10; with four widths the ratio plays no
    // part and they are 2, 4, 6 and 8.
    const int wide =
        symbology.hasFourWidths ? 2 * m_modul : std::clamp(rounded(m_modul * m_ratio), 0, widestElement);
    m_modules = {m_modul, wide, 3 * wide / 2, 2 * wide};
}

int TAsBarcode::widthOf(char element) const
{
    // The offset within its group picks the width: '6' and 'B' both take m_modules[1].
    return m_modules[element - (element >= 'A' ? 'A' : element >= '5' ? '5' : '0')];
}

int TAsBarcode::widthOf(const QByteArray &pattern) const
{
    int width = 0;
    for (const char element : pattern)
        width += widthOf(element);
    return width;
}

Result<int> TAsBarcode::GetWidth()
{
    return BuildPattern().map([this](const QByteArray &pattern) { return widthOf(pattern); });
}

Result<void> TAsBarcode::SetWidth(int width)
{
    return GetWidth().map([&](int present) {
        // The module is a whole number, so the width is met only roughly: module 2 at 200 wide,
        // asked for 350, becomes 3. Results are clamped to 0 to 50, whose two ends SetModul
        // refuses, so a width too small or too large changes nothing.
        if (present > 0)
            SetModul(int(std::clamp<qint64>(qint64(m_modul) * width / present, 0, widestModule + 1)));
    });
}

Result<int> TAsBarcode::CanvasWidth()
{
    return GetWidth().map([this](int width) { return Turn(m_angle).extent(width, m_height); });
}

Result<int> TAsBarcode::CanvasHeight()
{
    // The sides are swapped against CanvasWidth, since the height takes the sine of the width.
    return GetWidth().map([this](int width) { return Turn(m_angle).extent(m_height, width); });
}

Result<void> TAsBarcode::DrawBarcode(QPainter &canvas)
{
    return BuildPattern().and_then([&](const QByteArray &pattern) -> Result<void> {
        // The bars come first because the text lays a white ground over them.
        PaintElements(pattern, canvas);
        return m_showText == bcoNone ? Result<void>() : DrawText(canvas);
    });
}

void TAsBarcode::PaintElements(const QByteArray &pattern, QPainter &canvas) const
{
    const Turn turn(m_angle);
    const QPoint origin = QPoint(m_left, m_top) + turn.origin(widthOf(pattern), m_height);
    canvas.save();
    canvas.setRenderHint(QPainter::Antialiasing, false);
    int x = 0;
    for (const char element : pattern) {
        const QColor color = element >= '5' ? ColorBar : Color;
        // The last pixel, not the one after it, as the pen draws the outline too: width 3 at x 10
        // covers 10 to 12, and the next element starts at 13.
        const int right = x + widthOf(element) - 1;
        // Shortened bars get two fifths of the height, 20 of 50.
        const int height = element >= 'A' ? 2 * m_height / 5 : m_height;
        canvas.setPen(QPen(color, 1));
        canvas.setBrush(color);
        canvas.drawPolygon(
            QPolygon({turn(x, 0), turn(x, height), turn(right, height), turn(right, 0)}).translated(origin));
        x = right + 1;
    }
    canvas.restore();
}

Result<void> TAsBarcode::DrawText(QPainter &canvas)
{
    // Fails before the canvas is saved, so save and restore stay paired.
    const Result<int> width = GetWidth();
    if (!width)
        return failure(width.error());
    canvas.save();
    canvas.setFont(m_showTextFont);
    canvas.setPen(Qt::black);

    const QString text = platform::fromAnsi(m_text);
    // Negative when the text is wider than the symbol: 120 over 100 starts centred text 10 to the
    // left.
    const int spare = *width - canvas.fontMetrics().horizontalAdvance(text);
    const int lefts[] = {0, spare, spare / 2}; // in the order of the positions
    const int top = m_showTextPosition >= stpBottomLeft ? m_height - canvas.fontMetrics().height() : 0;
    if (m_showText == bcoCode || m_showText == bcoBoth)
        writeOnWhite(canvas, {m_left + lefts[m_showTextPosition % 3], m_top + top}, text);
    // The caption stands above the symbol, 30 pixels up for a 12 pixel font.
    if (m_showText == bcoTyp || m_showText == bcoBoth)
        writeOnWhite(canvas, {m_left, m_top - rounded(2.5 * canvas.fontInfo().pixelSize())}, TypeCaption());
    canvas.restore();
    return {};
}

} // namespace printing
