#pragma once

#include "engine/base/timing/sequence.h"
#include "widgets/views/table.h"
#include "widgets/windows/dialog.h"

namespace engine::instruments {

// Lists the devices that the DHCP server knows. The rows fill in one by one.
class TIPForm : public widgets::Dialog
{
public:
    TIPForm();

private:
    void RefreshDeviceTable();
    void refreshRow(int row);

    std::vector<QStringList> m_rows;
    widgets::TableModel *m_model;
    base::Sequence m_refresh;
};

} // namespace engine::instruments
