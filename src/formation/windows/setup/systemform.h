#pragma once

#include "formation/windows/common/shell.h"
#include "widgets/windows/dialog.h"

namespace formation {

class SafetyPage;
class SystemLayoutPage;
class TrayLayoutPage;

// "System settings". Beside the main window, which goes on.
class TSystemForm : public widgets::Dialog
{
    Q_OBJECT

public:
    TSystemForm(Shell &shell, QWidget *parent);

private:
    SafetyPage *m_safety;
    SystemLayoutPage *m_system;
    TrayLayoutPage *m_tray;
};

// The window that is open, or a new one with the settings of this moment.
void showSystem(Shell &shell, QWidget *parent);

} // namespace formation
