#include "printing/windows/displaypanel.h"

#include "printing/canvas/typeface.h"
#include "printing/windows/paneldrawing.h"
#include "printing/windows/paneleditor.h"

#include <QApplication>
#include <QMainWindow>
#include <QPainter>

namespace printing {
namespace {

constexpr int gap = 5;
constexpr int padding = 20;

QWidget *mainWindow()
{
    for (QWidget *window : QApplication::topLevelWidgets()) {
        if (window->isVisible() && qobject_cast<QMainWindow *>(window))
            return window;
    }
    return QApplication::activeWindow();
}

} // namespace

class TMWDisplayPanel::Panel : public QWidget
{
public:
    Panel(const TMWDisplayPanel &owner, QWidget *parent) : QWidget(parent), m_owner(owner)
    {
        setObjectName("DisplayPanel");
        hide();
    }

private:
    void paintEvent(QPaintEvent *) override
    {
        QPainter painter(this);
        m_owner.paint(painter, rect());
    }

    const TMWDisplayPanel &m_owner;
};

void TMWDisplayPanel::Assign(const TMWDisplayPanel &other)
{
    const QString ownMessage = DisplayMessage;
    static_cast<PanelStyle &>(*this) = other;
    DisplayMessage = ownMessage;
    ProgressMin = other.ProgressMin;
    ProgressMax = other.ProgressMax;
    ProgressInc = other.ProgressInc;
    m_position = other.m_position;
}

bool TMWDisplayPanel::SetRunTimeProperties()
{
    return EditDisplayPanel(this);
}

void TMWDisplayPanel::ShowPanel(QWidget *parent)
{
    ClosePanel();
    m_panel = new Panel(*this, parent ? parent : mainWindow());
    m_position = 0;
}

void TMWDisplayPanel::ClosePanel()
{
    delete m_panel;
}

void TMWDisplayPanel::showMessage(const QString &text)
{
    m_message = text;
    if (!m_panel)
        return;
    const QFont letters = toQFont(LetterFont);
    const int around = 2 * BevelWidth + padding + (ShowProgress ? QFontMetrics(barFont(*this)).height() : 0);
    m_panel->resize(std::max(MinPanelWidth, int(1.1 * MeasureTextWidth(letters, message()))),
                    std::max(MinPanelHeight, around + MeasureTextHeight(letters, message())));
    if (const QWidget *parent = m_panel->parentWidget()) {
        const QSize spare = parent->size() - QSize(1, 1) * BevelThickness(*this) - m_panel->size();
        m_panel->move(std::abs(spare.width()) / 2, std::abs(spare.height()) / 2);
    }
    m_panel->show();
    m_panel->raise();
    repaint();
}

void TMWDisplayPanel::changeMessage(const QString &text)
{
    m_message = text;
    repaint();
}

void TMWDisplayPanel::setPosition(int position)
{
    if (position < ProgressMin || position > ProgressMax)
        return;
    m_position = position;
    repaint();
}

void TMWDisplayPanel::advance(int steps)
{
    setPosition(std::min(std::max(m_position + steps, ProgressMin), ProgressMax));
}

void TMWDisplayPanel::repaint()
{
    if (isShown())
        m_panel->repaint(); // at once: a report may not return to the event loop before its end
}

void TMWDisplayPanel::paint(QPainter &painter, const QRect &area) const
{
    const QRect inside = drawPanel(painter, area, *this);
    painter.setClipRect(inside);
    painter.translate(inside.topLeft());
    const int height = ShowProgress ? paintBar(painter, inside.size()) - gap : inside.height();
    painter.setFont(toQFont(LetterFont));
    painter.setPen(toQColor(LetterFont.Color));
    painter.drawText(0, 0, inside.width(), height, Qt::AlignCenter | Qt::TextWordWrap, message());
}

// Returns the bar's top.
int TMWDisplayPanel::paintBar(QPainter &painter, QSize room) const
{
    painter.setFont(barFont(*this));
    const int height = painter.fontMetrics().height();
    const int beside = MeasureTextWidth(painter.font(), " 100 % ") + padding;
    const QRect bar(ShowProgressPercent ? BevelWidth + padding / 2 : beside / 2, room.height() - height - gap,
                    room.width() - beside, height);
    painter.fillRect(bar.adjusted(-2, -2, 2, 2), Qt::black);
    painter.fillRect(bar, toQColor(ProgressColor));
    if (ProgressMax <= 0 || ProgressMax <= ProgressMin)
        return bar.top();

    const double share = std::clamp(double(m_position - ProgressMin) / (ProgressMax - ProgressMin), 0.0, 1.0);
    DrawGradientBar(painter, bar, bar.left() + qRound(share * bar.width()) - 1, ProgressStartColor,
                    ProgressStopColor);
    if (ShowProgressPercent) {
        painter.setPen(toQColor(LetterFont.Color));
        painter.drawText(bar.right() + gap, bar.top() + painter.fontMetrics().ascent(), percentText(share));
    }
    return bar.top();
}

} // namespace printing
