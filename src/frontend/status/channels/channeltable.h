#pragma once

#include <QTableView>

namespace frontend {

class ChannelModel;

// What the channel grid and the intermediate table share: the current channel is outlined and follows the
// arrow keys, a click or a dragged block toggles the selection.
class ChannelTable : public QTableView
{
    Q_OBJECT

public:
    static constexpr QRgb outlineColor = 0xFF00FF;

Q_SIGNALS:
    void channelDoubleClicked(int channel);
    void menuRequested();
    void mouseMoved();

protected:
    ChannelTable(const QString &name, ChannelModel &channels);

    // Beyond the last channel for a cell that has none.
    virtual int channelAt(int row, int column) const = 0;
    virtual QItemSelectionRange cellsOf(int channel) const = 0;

    // Call it when the cells have moved.
    void showCurrent();
    ChannelModel &channels() const { return m_channels; }

    void keyboardSearch(const QString &) override {} // a scanner's digits would move the current channel
    void keyPressEvent(QKeyEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;
    void mouseDoubleClickEvent(QMouseEvent *event) override;
    void contextMenuEvent(QContextMenuEvent *event) override;
    void paintEvent(QPaintEvent *event) override;

private:
    std::optional<int> channelOf(const QModelIndex &index) const;
    void noteClicked(const QModelIndex &index);
    QModelIndex nearestCell(QPoint position) const;
    QItemSelectionRange draggedBlock() const;
    QRect placeOf(const QItemSelectionRange &cells) const;

    ChannelModel &m_channels;
    QPersistentModelIndex m_dragStart;
    QPersistentModelIndex m_dragEnd;
};

} // namespace frontend
