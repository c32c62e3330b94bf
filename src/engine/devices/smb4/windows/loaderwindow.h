#pragma once

#include "engine/devices/smb4/firmware/loader.h"
#include "widgets/views/table.h"
#include "widgets/windows/dialog.h"

class QLabel;

namespace engine::devices::smb4 {

// Shows what the firmware loader does. A download goes on without it.
class TBootloaderForm : public widgets::Dialog
{
public:
    explicit TBootloaderForm(LoaderLog &log);

private:
    void follow();
    void copy() const;

    LoaderLog &m_log;
    QLabel *m_state;
    widgets::TableModel *m_model;
    QTableView *m_grid;
};

} // namespace engine::devices::smb4
