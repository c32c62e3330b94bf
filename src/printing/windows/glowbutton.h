#pragma once

#include <QAbstractButton>

namespace printing {

// A flat button that lights up under the mouse. Caption, hot key and clicks are those of every Qt button.
class TTMWGlowButton : public QAbstractButton
{
public:
    explicit TTMWGlowButton(const QString &caption = QStringLiteral("GlowBtn"), QWidget *parent = nullptr);

    QFont CaptionOffFont;
    QFont CaptionOnFont;
    QColor MouseOffColor;
    QColor MouseOnColor;
    QColor FrameOffColor;
    QColor FrameOnColor;
    QColor DisableColor;

    // Square pictures side by side, of which only the first is drawn.
    void SetGlyph(const QPixmap &glyph);
    int glyphCount() const { return m_glyphCount; }

    QSize sizeHint() const override;

private:
    void paintEvent(QPaintEvent *event) override;
    void paintFrame(QPainter &painter, const QColor &color) const;
    void paintContent(QPainter &painter, const QRect &room) const;

    QPixmap m_picture;
    int m_glyphCount = 0;
};

} // namespace printing
