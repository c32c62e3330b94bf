#pragma once

#include "labels/trayloader/core/settings.h"
#include "widgets/windows/dialog.h"

namespace trayloader {

class TMainForm : public widgets::Dialog
{
    Q_OBJECT

public:
    TMainForm();

protected:
    void closeEvent(QCloseEvent *event) override;

private:
    void loadCells();
    void setUp();

    SystemSettings m_settings;
};

} // namespace trayloader
