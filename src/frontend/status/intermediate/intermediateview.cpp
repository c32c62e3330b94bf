/*
 * Keeps a table with one row of computed values per channel and limits the work to the rows in
 * view. UpdateIntermediate finds the visible range and passes it to Rows::refresh, which
 * recomputes those rows and signals the ones that changed. Rows out of view keep their former
 * values until scrolling or resizing brings them in, so both events trigger an update of their
 * own. A change in the channel model does the same while the tab is visible.
 */
#include "frontend/status/intermediate/intermediateview.h"

#include "frontend/status/channels/channelmodel.h"
#include "frontend/status/intermediate/rows.h"
#include "frontend/status/values/peek.h"
#include "widgets/fields/controls.h"

namespace frontend {

class IntermediateView::Rows final : public QAbstractTableModel
{
public:
    // Sized once from the channel count, and refresh and data index it without a check; row and
    // channel number are the same.
    Rows(const ChannelModel &channels, QObject *parent)
        : QAbstractTableModel(parent), m_channels(channels), m_rows(channels.count())
    {}

    void refresh(int first, int last)
    {
        // The exchange stores the new captions and compares the old ones, so the header is redrawn
        // just when a caption changes.
        if (const QStringList captions = intermediateCaptions();
            std::exchange(m_captions, captions) != captions)
            Q_EMIT headerDataChanged(Qt::Horizontal, 0, columnCount() - 1);
        for (int channel = first; channel <= last; ++channel) {
            const IntermediateRow row = intermediateRow(m_channels, channel);
            // An unchanged row sends no signal, which spares the view a redraw every second.
            if (std::exchange(m_rows[channel], row) != row)
                Q_EMIT dataChanged(index(channel, 0), index(channel, columnCount() - 1));
        }
    }

    int rowCount(const QModelIndex & = {}) const override { return int(m_rows.size()); }
    int columnCount(const QModelIndex & = {}) const override { return IntermediateColumn::Count; }

    QVariant data(const QModelIndex &index, int role) const override
    {
        const widgets::Cell &cell = m_rows[index.row()][index.column()];
        // A cell without a valid ground takes the theme's button colours; a coloured one gets a
        // text colour that readableOn chooses for its ground.
        const bool isColored = cell.ground.isValid();
        switch (role) {
        case Qt::DisplayRole:
            return cell.text;
        case Qt::ForegroundRole:
            return isColored ? widgets::readableOn(cell.ground, cell.textColor)
                             : QApplication::palette().buttonText().color();
        case Qt::BackgroundRole:
            return isColored ? cell.ground : QApplication::palette().button().color();
        case Qt::TextAlignmentRole:
            return int(intermediateAlignment(index.column()) | Qt::AlignVCenter);
        default:
            return {};
        }
    }

    QVariant headerData(int section, Qt::Orientation orientation, int role) const override
    {
        if (orientation != Qt::Horizontal)
            return {};
        if (role == Qt::ToolTipRole
            && (section == IntermediateColumn::Capacity || section == IntermediateColumn::Energy))
            return QString(byMassHint);
        return role == Qt::DisplayRole ? m_captions.value(section) : QVariant();
    }

private:
    const ChannelModel &m_channels;
    QStringList m_captions = intermediateCaptions();
    std::vector<IntermediateRow> m_rows;
};

IntermediateView::IntermediateView(ChannelModel &channels)
    : ChannelTable("IntermediateGrid", channels), m_rows(new Rows(channels, this))
{
    setModel(m_rows);
    setAccessibleName("Values of the channels");
    setTextElideMode(Qt::ElideMiddle); // data files of one start differ at the end of their names
    QFont bold = font();
    bold.setBold(true);
    horizontalHeader()->setFont(bold);
    horizontalHeader()->setStretchLastSection(true);
    const QString value = "Capacity [mAh]";
    const QStringList widest = {"Channel", "000000", "Step", "Discharge", "Suspended*",
                                value,     value,    value,  value,       "A long procedure name.000"};
    // Measured in bold, the font of the headings, plus one line height as padding. The sample
    // texts stand in column order, so a new column needs its sample at the same place.
    for (int column = 0; column < widest.size(); ++column)
        setColumnWidth(column, QFontMetrics(bold).horizontalAdvance(widest[column]) + fontMetrics().height());
    showCurrent();
    // A click shows its effect at once.
    connect(&channels, &ChannelModel::cellsChanged, this, [this] {
        if (isVisible())
            UpdateIntermediate();
    });
}

void IntermediateView::UpdateIntermediate()
{
    // rowAt gives -1 below the last row, and then the range runs to the end: ten rows in a tall
    // window give 0 to 9. Without rows the range is 0 to -1 and nothing is computed.
    const int last = rowAt(viewport()->height() - 1);
    m_rows->refresh(std::max(0, rowAt(0)), last < 0 ? m_rows->rowCount() - 1 : last);
}

QItemSelectionRange IntermediateView::cellsOf(int channel) const
{
    return {m_rows->index(channel, IntermediateColumn::Cycle),
            m_rows->index(channel, IntermediateColumn::DataFile)};
}

void IntermediateView::scrollContentsBy(int dx, int dy)
{
    // The base class must scroll first, since rowAt answers for the new position only afterwards.
    ChannelTable::scrollContentsBy(dx, dy);
    if (isVisible())
        UpdateIntermediate();
}

void IntermediateView::resizeEvent(QResizeEvent *event)
{
    ChannelTable::resizeEvent(event);
    UpdateIntermediate();
}

} // namespace frontend
