#include "widgets/fields/colorbutton.h"

#include "widgets/windows/dialog.h"

#include <QColorDialog>
#include <QPainter>

namespace widgets {

ColorButton::ColorButton(const QString &name, const QColor &color) : m_color(color)
{
    setObjectName(name);
    setAutoDefault(false);
    setMinimumWidth(3 * fontMetrics().height());
    connect(this, &QPushButton::clicked, this, &ColorButton::choose);
}

void ColorButton::setColor(const QColor &color)
{
    m_color = color;
    update();
}

quint32 ColorButton::storedValue() const
{
    return quint32(m_color.red() | m_color.green() << 8 | m_color.blue() << 16);
}

void ColorButton::paintEvent(QPaintEvent *event)
{
    constexpr int rim = 4; // leaves the frame and the focus mark visible
    QPushButton::paintEvent(event);
    QPainter(this).fillRect(rect().adjusted(rim, rim, -rim, -rim), m_color);
}

void ColorButton::choose()
{
    const QPointer dialog = new QColorDialog(m_color, this);
    dialog->setObjectName("ColorDialog");
    if (runModal(*dialog)) {
        setColor(dialog->selectedColor());
        Q_EMIT colorChosen(m_color);
    }
    delete dialog;
}

} // namespace widgets
