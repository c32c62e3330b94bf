#include "frontend/status/quick/quickview.h"

#include "frontend/status/channels/channelmodel.h"
#include "frontend/status/channels/channeltable.h"
#include "frontend/status/quick/setquickform.h"
#include "widgets/fields/controls.h"

#include <QKeyEvent>
#include <QPainter>
#include <QScrollBar>

namespace frontend {
namespace {

constexpr int headerPoints = 12;
constexpr int valuePoints = 18;
constexpr int padding = 3;
constexpr int outlineWidth = 4;
constexpr double textShare = 0.54; // of a tile's height; the trace has the rest

QFont boldFont(QFont font, int points)
{
    font.setPointSize(points);
    font.setBold(true);
    return font;
}

// A text that is too long gets smaller, and loses no digit.
void drawFitted(QPainter &painter, const QRect &line, QFont font, const QString &text)
{
    if (const int width = QFontMetrics(font).horizontalAdvance(text); width > line.width())
        font.setPointSizeF(font.pointSizeF() * line.width() / (width + padding));
    painter.setFont(font);
    painter.drawText(line, Qt::AlignCenter | Qt::TextDontClip, text);
}

} // namespace

QuickView::QuickView(ChannelModel &channels, QWidget *parent)
    : QAbstractScrollArea(parent),
      m_channels(channels),
      m_tiles(channelCount()),
      m_headerFont(boldFont(font(), headerPoints)),
      m_valueFont(boldFont(font(), valuePoints))
{
    setObjectName("QuickView");
    setFrameShape(NoFrame);
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    verticalScrollBar()->setObjectName("QuickVScroll");
    viewport()->setObjectName("QuickPicture");
    viewport()->setBackgroundRole(QPalette::Window);
    viewport()->setToolTip("Right click to setup");

    const QFontMetrics header(m_headerFont), value(m_valueFont);
    const int width =
        std::max(header.horizontalAdvance("000 Completed"), value.horizontalAdvance("00.00000"));
    m_tileSize = {width + 2 * padding, int((header.height() + value.height() + padding) / textShare)};
    connect(&channels, &ChannelModel::currentChanged, this, &QuickView::showCurrent);
}

int QuickView::tilesPerRow() const
{
    // Whether or not the scroll bar is there, or the two would chase each other.
    return std::max((width() - verticalScrollBar()->sizeHint().width()) / m_tileSize.width(), 1);
}

int QuickView::wholeRows() const
{
    return std::max(viewport()->height() / m_tileSize.height(), 1);
}

std::pair<int, int> QuickView::channelsInView() const
{
    const int first = verticalScrollBar()->value() * tilesPerRow();
    return {first, std::min(first + (wholeRows() + 1) * tilesPerRow(), m_tiles.count())};
}

QRect QuickView::tileRect(int channel) const
{
    const int row = channel / tilesPerRow() - verticalScrollBar()->value();
    return {QPoint(channel % tilesPerRow() * m_tileSize.width(), row * m_tileSize.height()), m_tileSize};
}

void QuickView::UpdateQuickView()
{
    const auto [first, end] = channelsInView();
    for (int channel = first; channel < end; ++channel) {
        QuickTile next = nextQuickTile(m_channels, channel, m_tiles[channel]);
        if (next != m_tiles[channel]) {
            m_tiles[channel] = std::move(next);
            viewport()->update(tileRect(channel));
        }
    }
}

void QuickView::showCurrent()
{
    const int row = m_channels.current() / tilesPerRow();
    // Behind a click it stays, or the second half of a double click would fall on the tile below.
    if (isVisible() && m_clicked != m_channels.current())
        verticalScrollBar()->setValue(std::clamp(verticalScrollBar()->value(), row - wholeRows() + 1, row));
    viewport()->update();
}

void QuickView::showEvent(QShowEvent *)
{
    showCurrent();
    UpdateQuickView();
}

void QuickView::resizeEvent(QResizeEvent *)
{
    const int rows = (m_tiles.count() - 1) / tilesPerRow() + 1;
    verticalScrollBar()->setRange(0, std::max(rows - wholeRows(), 0));
    verticalScrollBar()->setPageStep(wholeRows());
    scrollContentsBy(0, 0);
}

void QuickView::scrollContentsBy(int, int)
{
    if (isVisible())
        UpdateQuickView();
    viewport()->update();
}

void QuickView::paintEvent(QPaintEvent *event)
{
    QPainter painter(viewport());
    const auto [first, end] = channelsInView();
    for (int channel = first; channel < end; ++channel) {
        if (event->region().intersects(tileRect(channel)))
            paintTile(painter, channel);
    }
}

void QuickView::paintTile(QPainter &painter, int channel) const
{
    const QuickTile &shown = m_tiles[channel];
    const QRect face = tileRect(channel).adjusted(0, 0, -1, -1);
    const QColor ground = widgets::storedColor(shown.backColor);
    painter.save();
    painter.setClipRect(tileRect(channel));
    painter.fillRect(tileRect(channel), Qt::black);
    painter.fillRect(face, ground);

    painter.setPen(widgets::readableOn(ground, widgets::storedColor(shown.textColor)));
    QRect line(face.left() + padding, face.top() + padding, face.width() - 2 * padding,
               QFontMetrics(m_headerFont).height());
    drawFitted(painter, line, m_headerFont, shown.header.trimmed());
    line.moveTop(line.bottom());
    line.setHeight(QFontMetrics(m_valueFont).height());
    drawFitted(painter, line, m_valueFont, shown.value);

    if (channel == m_channels.current()) {
        painter.setPen(QPen(QColor(ChannelTable::outlineColor), 2 * outlineWidth));
        painter.drawRect(tileRect(channel));
    }
    QTransform toTile = QTransform::fromTranslate(face.left(), face.top());
    toTile.scale(double(face.width()) / QuickTile::traceArea.width(),
                 double(face.height()) / QuickTile::traceArea.height());
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(widgets::storedColor(shown.traceColor()));
    painter.drawPolyline(toTile.map(QPolygonF(shown.trace)));
    painter.restore();
}

void QuickView::click(int channel)
{
    Q_EMIT tileClicked(channel);
    UpdateQuickView();
}

void QuickView::mouseReleaseEvent(QMouseEvent *event)
{
    const auto [first, end] = channelsInView();
    for (int channel = first; channel < end; ++channel) {
        if (event->button() == Qt::LeftButton && tileRect(channel).contains(event->pos())) {
            m_clicked = channel;
            click(channel);
            m_clicked.reset();
            return;
        }
    }
}

void QuickView::keyPressEvent(QKeyEvent *event)
{
    const std::map<int, int> moves = {
        {Qt::Key_Left, -1}, {Qt::Key_Right, 1}, {Qt::Key_Up, -tilesPerRow()}, {Qt::Key_Down, tilesPerRow()}};
    if (event->key() == Qt::Key_Space)
        click(m_channels.current());
    else if (!moves.contains(event->key()))
        QAbstractScrollArea::keyPressEvent(event);
    else if (const int next = m_channels.current() + moves.at(event->key()); m_tiles.has(next))
        m_channels.setCurrent(next);
}

void QuickView::contextMenuEvent(QContextMenuEvent *)
{
    auto *dialog = new SetQuickForm(this);
    connect(dialog, &QDialog::finished, dialog, &QObject::deleteLater);
    dialog->open();
}

} // namespace frontend
