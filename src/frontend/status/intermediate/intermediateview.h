#pragma once

#include "frontend/status/channels/channeltable.h"

namespace frontend {

// The tab "Intermediate": a row of values for each channel.
class IntermediateView : public ChannelTable
{
    Q_OBJECT

public:
    explicit IntermediateView(ChannelModel &channels);

    // Once a second while the tab is shown. Only the rows that can be seen are computed.
    void UpdateIntermediate();

protected:
    int channelAt(int row, int) const override { return row; }
    QItemSelectionRange cellsOf(int channel) const override;
    void scrollContentsBy(int dx, int dy) override;
    void resizeEvent(QResizeEvent *event) override;

private:
    class Rows;

    Rows *m_rows;
};

} // namespace frontend
