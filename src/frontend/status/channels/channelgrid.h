#pragma once

#include "frontend/status/channels/channeltable.h"

namespace frontend {

// Operators find a channel by its place: whole boards of eight in a column, or else a single row.
int gridRowsFor(int rowsThatFit, int channelCount);

// A cell for each channel, column by column.
class ChannelGrid : public ChannelTable
{
    Q_OBJECT

public:
    explicit ChannelGrid(ChannelModel &channels);

    int GridRows() const;

protected:
    int channelAt(int row, int column) const override;
    QItemSelectionRange cellsOf(int channel) const override;
    void resizeEvent(QResizeEvent *event) override;

private:
    class Cells;

    void SetGridSize();

    Cells *m_cells;
};

} // namespace frontend
