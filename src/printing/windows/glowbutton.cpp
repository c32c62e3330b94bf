#include "printing/windows/glowbutton.h"

#include <QPainter>

namespace printing {
namespace {

constexpr QSize usualSize(75, 25);
constexpr int inset = 4;

QPixmap silhouette(QPixmap picture, const QColor &color)
{
    QPainter painter(&picture);
    painter.setCompositionMode(QPainter::CompositionMode_SourceIn);
    painter.fillRect(picture.rect(), color);
    painter.end();
    return picture;
}

} // namespace

TTMWGlowButton::TTMWGlowButton(const QString &caption, QWidget *parent) : QAbstractButton(parent)
{
    setText(caption);
    setAttribute(Qt::WA_Hover);
    setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
    setFocusPolicy(Qt::TabFocus);
    CaptionOffFont = font();
    CaptionOffFont.setBold(true);
    CaptionOnFont = CaptionOffFont;
    MouseOffColor = MouseOnColor = FrameOffColor = DisableColor = palette().color(QPalette::Window);
    FrameOnColor = Qt::lightGray;
}

void TTMWGlowButton::SetGlyph(const QPixmap &glyph)
{
    m_glyphCount = glyph.isNull() ? 0 : glyph.width() / glyph.height();
    m_picture = m_glyphCount > 0 ? glyph.copy(0, 0, glyph.height(), glyph.height()) : QPixmap();
    updateGeometry();
    update();
}

QSize TTMWGlowButton::sizeHint() const
{
    if (text().isEmpty() && !m_picture.isNull())
        return {usualSize.height(), usualSize.height()};
    const QSize caption = QFontMetrics(CaptionOnFont).size(Qt::TextShowMnemonic, text());
    return usualSize.expandedTo(caption
                                + QSize(int(m_picture.deviceIndependentSize().width()) + 4 * inset, inset));
}

void TTMWGlowButton::paintEvent(QPaintEvent *)
{
    const bool lit = isEnabled() && (underMouse() || isDown() || hasFocus());
    const QColor face = !isEnabled() ? DisableColor : lit ? MouseOnColor : MouseOffColor;
    const QColor frame = lit ? FrameOnColor : FrameOffColor;
    QPainter painter(this);
    painter.fillRect(rect(), face);
    if (frame != face)
        paintFrame(painter, frame);
    painter.setFont(lit ? CaptionOnFont : CaptionOffFont);
    paintContent(painter, isDown() ? rect().translated(1, 1) : rect());
}

void TTMWGlowButton::paintFrame(QPainter &painter, const QColor &color) const
{
    const QColor shade(color.red() / 2, color.green() / 2, color.blue() / 2);
    const int upper = isDown() ? 2 : 1;
    painter.fillRect(0, 0, width(), upper, isDown() ? shade : color);
    painter.fillRect(0, 0, upper, height(), isDown() ? shade : color);
    painter.fillRect(width() - 2, 0, 2, height(), shade);
    painter.fillRect(0, height() - 2, width(), 2, shade);
}

void TTMWGlowButton::paintContent(QPainter &painter, const QRect &room) const
{
    const int side = int(m_picture.deviceIndependentSize().width());
    const QPoint corner =
        room.topLeft()
        + QPoint(text().isEmpty() ? (room.width() - side) / 2 : inset, (room.height() - side) / 2);
    const QRect beside = room.adjusted(m_picture.isNull() ? 0 : inset + side, 0, 0, 0);
    const auto draw = [&](QPoint shift, const QColor &color) {
        if (!m_picture.isNull())
            painter.drawPixmap(corner + shift, isEnabled() ? m_picture : silhouette(m_picture, color));
        painter.setPen(color);
        painter.drawText(beside.translated(shift),
                         Qt::AlignCenter | Qt::TextSingleLine | Qt::TextShowMnemonic, text());
    };
    if (!isEnabled()) // embossed
        draw({1, 1}, palette().color(QPalette::Light));
    draw({}, palette().color(isEnabled() ? QPalette::ButtonText : QPalette::Dark));
}

} // namespace printing
