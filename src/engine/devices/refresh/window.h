#pragma once

#include "widgets/views/table.h"
#include "widgets/windows/dialog.h"

namespace engine::devices::refresh {

// Lists the channels whose refresh is active.
class TSMBRefreshForm : public widgets::Dialog
{
public:
    TSMBRefreshForm();

    void UpdateGrid();

private:
    widgets::Column column(const QString &title, const QString &widest, QString (*text)(int channel));
    void addCommand(const QString &name, const QString &caption, void (*command)(int channel));
    std::optional<int> failedChannel() const; // that of the current row
    void enableCommands();

    std::vector<int> m_channels;
    widgets::TableModel *m_model;
    QTableView *m_grid;
};

} // namespace engine::devices::refresh
