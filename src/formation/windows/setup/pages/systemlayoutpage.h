#pragma once

#include "formation/windows/common/shell.h"

#include <QWidget>

class QComboBox;
class QLineEdit;
class QSpinBox;

namespace widgets {
class TileGrid;
}

namespace formation {

// Edits the grid of tray locations, and gives it to the shell.
class SystemLayoutPage : public QWidget
{
    Q_OBJECT

public:
    explicit SystemLayoutPage(Shell &shell);

    bool isModified() const { return SystemModified; }

protected:
    void showEvent(QShowEvent *event) override;

private:
    QWidget *makeSystemFields();
    QWidget *makePlaceFields();
    formats::TTrayPos &currentPlace();
    void showSystem();
    void showPlace();
    void changePlace(const std::function<void(formats::TTrayPos &)> &change);
    void chooseTrayLayout();
    void editOutputs();
    void open();
    void save();
    void setLayout();
    void apply(FormationSystem::LayoutFile file);
    void noteFile(const QString &path);
    void readCombined();
    // False after a message for each thing that stands against it, with this at its end.
    bool requireSoundLayout(const QString &consequence);
    bool requireUntouchedTrays(const QString &consequence);

    Shell &m_shell;
    formats::TSystemLayout EditLayout;
    QString m_path;
    bool SystemModified = false;
    QWidget *m_lastField = nullptr; // that had the focus
    widgets::TileGrid *SystemGrid;
    QLineEdit *SysNameEdit, *SysChansEdit;
    QSpinBox *SysColSpinEdit, *SysRowSpinEdit, *SysTrayPosSpinEdit, *SysStartChanSpinEdit, *SysChansSpinEdit;
    QComboBox *SysTrayNameComboBox, *TraySWComboBox;
};

} // namespace formation
