#pragma once

#include "frontend/status/quick/quicktile.h"

#include <QAbstractScrollArea>

namespace frontend {

class ChannelModel;

// The tab "Quick": a tile for each channel, scrolled by whole rows. A right click opens its settings.
class QuickView : public QAbstractScrollArea
{
    Q_OBJECT

public:
    explicit QuickView(ChannelModel &channels, QWidget *parent = nullptr);

    // Once a second while it is shown; only for the tiles in view.
    void UpdateQuickView();
    QString tabCaption() const { return quickTabCaption(); }
    QString tabHint() const { return quickTabHint(); }

    // As last refreshed, and its place in the viewport.
    const QuickTile &tile(int channel) const { return m_tiles[channel]; }
    QRect tileRect(int channel) const;

Q_SIGNALS:
    void tileClicked(int channel);

protected:
    void showEvent(QShowEvent *event) override;
    void resizeEvent(QResizeEvent *event) override;
    void scrollContentsBy(int dx, int dy) override;
    void paintEvent(QPaintEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
    void contextMenuEvent(QContextMenuEvent *event) override;

private:
    int tilesPerRow() const;
    int wholeRows() const;
    std::pair<int, int> channelsInView() const; // the first, and the one after the last
    void click(int channel);
    void showCurrent();
    void paintTile(QPainter &painter, int channel) const;

    ChannelModel &m_channels;
    Array<QuickTile> m_tiles;
    QFont m_headerFont;
    QFont m_valueFont;
    QSize m_tileSize;
    std::optional<int> m_clicked; // for as long as the click acts
};

} // namespace frontend
