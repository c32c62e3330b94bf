#pragma once

#include "labels/trayloader/core/settings.h"
#include "widgets/windows/dialog.h"

class QComboBox;
class QLineEdit;

namespace trayloader {

class TSetupForm : public widgets::Dialog
{
    Q_OBJECT

public:
    TSetupForm(const SystemSettings &settings, QWidget *parent);

    SystemSettings settings() const;

private:
    void chooseServer();
    void chooseRegime();
    void chooseLayout(int index);
    void showLayout();

    const SystemSettings m_given;
    int m_trayLayout;
    QString TrayLayoutFN;
    QLineEdit *ServerEdit, *RegimeEdit;
    QComboBox *TrayLayoutCombo;
};

} // namespace trayloader
