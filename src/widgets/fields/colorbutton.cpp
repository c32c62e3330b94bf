/*
 * Lets a colour be picked in a modal dialog, and offers this as a button painted with its current
 * colour. A click proposes that colour; only an accepted choice is stored, repainted and then
 * signalled. setColor() called from elsewhere signals nothing.
 */
#include "widgets/fields/colorbutton.h"

#include "widgets/windows/dialog.h"

#include <QColorDialog>
#include <QPainter>

namespace widgets {

std::optional<QColor> chooseColor(const QColor &proposal, QWidget *parent)
{
    // The parent may go while the dialog runs and take the dialog with it; the pointer is then
    // null, and deleting null does nothing.
    const QPointer dialog = new QColorDialog(proposal, parent);
    dialog->setObjectName("ColorDialog");
    const bool isChosen = runModal(*dialog);
    const std::optional chosen = isChosen ? std::optional(dialog->selectedColor()) : std::nullopt;
    delete dialog;
    return chosen;
}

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
    // Pure red gives 0x0000FF and pure blue 0xFF0000; alpha is dropped.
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
    if (const std::optional<QColor> chosen = chooseColor(m_color, this)) {
        setColor(*chosen);
        Q_EMIT colorChosen(m_color);
    }
}

} // namespace widgets
