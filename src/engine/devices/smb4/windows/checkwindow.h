#pragma once

#include "engine/devices/smb4/firmware/check.h"
#include "widgets/views/table.h"
#include "widgets/windows/dialog.h"

namespace engine::devices::smb4 {

class TCheckFWForm : public widgets::Dialog
{
public:
    explicit TCheckFWForm(const FirmwareCheck &check);

    // After each tick of the check. Closes the window when every board is ready.
    void follow();

private:
    const FirmwareCheck &m_check;
    widgets::TableModel *m_model;
};

} // namespace engine::devices::smb4
