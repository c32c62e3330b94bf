/*
 * Shows the channels as a grid that is filled column by column, so that channel = column * rows +
 * row. Cells reads texts and colours from the ChannelModel and holds the row count, which the view
 * also uses to turn cells into channels and back. A resize chooses a new row count from the
 * height; the model is then reset and the current channel's cell is sought again.
 */
#include "frontend/status/channels/channelgrid.h"

#include "frontend/status/channels/channelmodel.h"
#include "widgets/fields/controls.h"

#include <QHeaderView>
#include <QScrollBar>

namespace frontend {
namespace {

constexpr int rowsAtLoad = 16;
constexpr int rowStep = 8;

} // namespace

class ChannelGrid::Cells final : public QAbstractTableModel
{
public:
    Cells(ChannelModel &channels, QObject *parent) : QAbstractTableModel(parent), m_channels(channels)
    {
        m_bold.setBold(true);
        // One by one, since painting all cells of a large tester takes longer than a board should wait.
        connect(&channels, &ChannelModel::cellsChanged, this, [this](const std::set<int> &changed) {
            for (const int channel : changed) {
                // With 16 rows, channel 35 is in row 35 % 16 = 3 of column 35 / 16 = 2.
                const QModelIndex cell = index(channel % m_rows, channel / m_rows);
                Q_EMIT dataChanged(cell, cell);
            }
        });
    }

    void setRows(int rows)
    {
        // The reset makes all old indexes invalid, so the caller has to set the current cell
        // again.
        beginResetModel();
        m_rows = rows;
        endResetModel();
    }

    int rowCount(const QModelIndex & = {}) const override { return m_rows; }
    // Rounds up: 40 channels in 16 rows need 39 / 16 + 1 = 3 columns.
    int columnCount(const QModelIndex & = {}) const override { return (m_channels.count() - 1) / m_rows + 1; }

    QVariant data(const QModelIndex &index, int role) const override
    {
        const int channel = index.column() * m_rows + index.row();
        // The last column may be partly empty: of 40 channels in 16 rows, the third column holds
        // 8, and its other 8 cells stay blank.
        if (!m_channels.has(channel))
            return {};
        const ChannelCell &cell = m_channels.cell(channel);
        const QColor ground = widgets::storedColor(cell.backColor);
        switch (role) {
        case Qt::DisplayRole:
            return cell.text;
        case Qt::ForegroundRole:
            return widgets::readableOn(ground, widgets::storedColor(cell.textColor));
        case Qt::FontRole: // a completed channel has the same colours
            return stateOf(channel) == ChannelState::Selected ? QVariant(m_bold) : QVariant();
        case Qt::BackgroundRole:
            return ground;
        default:
            return {};
        }
    }

private:
    const ChannelModel &m_channels;
    int m_rows = rowsAtLoad;
    QFont m_bold;
};

int gridRowsFor(int rowsThatFit, int channelCount)
{
    // Rounds down to whole steps of 8: 21 rows that fit become 16. If only 7 fit, the result would
    // be 0 and is raised to 1, which also keeps the divisions by the row count valid.
    return std::max(1, std::min(rowsThatFit / rowStep * rowStep, channelCount));
}

ChannelGrid::ChannelGrid(ChannelModel &channels)
    : ChannelTable("msgrd", channels), m_cells(new Cells(channels, this))
{
    setModel(m_cells);
    setAccessibleName("Channels");
    setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    horizontalHeader()->hide();

    const QFontMetrics metrics = fontMetrics();
    const QString widest = QString::number(shownNumber(channels.count() - 1)) + " Suspended*";
    horizontalHeader()->setDefaultSectionSize(metrics.horizontalAdvance(widest) + metrics.height());
    // This can't be done in the base constructor, where channelAt and cellsOf are still pure
    // virtual; it also needs the model set above.
    showCurrent();
}

int ChannelGrid::GridRows() const
{
    return m_cells->rowCount();
}

int ChannelGrid::channelAt(int row, int column) const
{
    return column * GridRows() + row;
}

QItemSelectionRange ChannelGrid::cellsOf(int channel) const
{
    return QItemSelectionRange(m_cells->index(channel % GridRows(), channel / GridRows()));
}

void ChannelGrid::resizeEvent(QResizeEvent *event)
{
    SetGridSize();
    ChannelTable::resizeEvent(event);
}

// Room for the scroll bar is always kept, or its coming would change the rows that made it come.
void ChannelGrid::SetGridSize()
{
    const int room = contentsRect().height() - horizontalScrollBar()->sizeHint().height();
    const int rows = gridRowsFor(room / verticalHeader()->defaultSectionSize(), channels().count());
    // Most small changes of height end here; a needless reset would lose the current cell and a
    // drag under way.
    if (rows == GridRows())
        return;
    m_cells->setRows(rows);
    showCurrent();
}

} // namespace frontend
