/*
 * Stacks two arrow buttons and turns their clicks, repeated while held, into OnUpClick and
 * OnDownClick. Keys press the same buttons, so mouse and keyboard share one path.
 */
#include "controls/spinbutton.h"

#include <QKeyEvent>
#include <QToolButton>

namespace controls {
namespace {

constexpr int firstRepeatMs = 400;
constexpr int nextRepeatMs = 100;
constexpr int leastWidth = 15;
constexpr short mostGlyphs = 4;

QAbstractButton *arrowButton(const QString &name, Qt::ArrowType arrow, QWidget *parent)
{
    auto *button = new QToolButton(parent);
    button->setObjectName(name);
    button->setArrowType(arrow);
    // Leaves the focus to the widget around the arrow, which handles the keys.
    button->setFocusPolicy(Qt::NoFocus);
    button->setAutoRepeat(true);
    button->setAutoRepeatDelay(firstRepeatMs);
    button->setAutoRepeatInterval(nextRepeatMs);
    return button;
}

void setGlyphs(short &glyphs, short count)
{
    // Only the low byte counts: 256 is ignored as 0, 258 gives 2, and 9 is cut to 4.
    if (const auto lowByte = quint8(count))
        glyphs = std::min<short>(lowByte, mostGlyphs);
}

} // namespace

SpinButtonX::SpinButtonX(const QString &name, QWidget *parent)
    : QWidget(parent),
      CommonMembers(*this, name, clBtnFace, "TSpinButton"),
      m_up(arrowButton(name + "Up", Qt::UpArrow, this)),
      m_down(arrowButton(name + "Down", Qt::DownArrow, this))
{
    setMinimumWidth(leastWidth);
    // A click brings the focus, but the Tab key passes by.
    setFocusPolicy(Qt::ClickFocus);
    connect(m_up, &QAbstractButton::clicked, this, &SpinButtonX::OnUpClick);
    connect(m_down, &QAbstractButton::clicked, this, &SpinButtonX::OnDownClick);
}

void SpinButtonX::SetUpNumGlyphs(short count)
{
    setGlyphs(m_upGlyphs, count);
}

void SpinButtonX::SetDownNumGlyphs(short count)
{
    setGlyphs(m_downGlyphs, count);
}

void SpinButtonX::keyPressEvent(QKeyEvent *event)
{
    if (event->key() == Qt::Key_Up || event->key() == Qt::Key_Space)
        m_up->click();
    else if (event->key() == Qt::Key_Down)
        m_down->click();
    else
        QWidget::keyPressEvent(event);
}

void SpinButtonX::resizeEvent(QResizeEvent *)
{
    // The lower button takes the odd pixel: a height of 25 gives 12 and 13.
    const int half = height() / 2;
    m_up->setGeometry(0, 0, width(), half);
    m_down->setGeometry(0, half, width(), height() - half);
}

} // namespace controls
