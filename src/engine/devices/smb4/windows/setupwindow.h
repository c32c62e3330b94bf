#pragma once

#include "engine/devices/smb4/setup/assignment.h"
#include "engine/devices/smb4/windows/scanlistpage.h"
#include "widgets/controls.h"
#include "widgets/dialog.h"
#include "widgets/form.h"

class QTabWidget;

namespace engine::devices::smb4 {

// Which channel reads which battery, and what each position reads. Nothing counts until it is saved.
// setupwindow.cpp lays it out and shows positions; setupcommands.cpp has what its buttons do.
class TSetupSMB4Form : public widgets::Dialog
{
public:
    TSetupSMB4Form();

protected:
    void keyPressEvent(QKeyEvent *event) override;

private:
    QWidget *assignmentPanel();
    QWidget *positionPanel();
    QWidget *busPanel();
    QWidget *pluginPanel();
    QWidget *listButtons();
    QWidget *setupButtons();
    QPushButton *command(const QString &name, const QString &caption, void (TSetupSMB4Form::*handler)());
    void enable(std::initializer_list<const char *> names, bool enabled);

    void showCurrentRow();
    void showDraft(const PositionDraft &draft);
    void showPositionList(const PositionSetup &setup); // with its bus settings and plug-in
    void showBusType();
    void enableRowButtons(bool enabled);
    PositionDraft draft() const;
    ScanListPage *editedPage() const; // null for the battery's list

    void savePosition();
    void importSetup();
    void exportSetup();
    void fillStandard();
    void copyFrom();
    void copyTo();
    void copyToChannel(int channel, const PositionDraft &source, const TQSCIPosSettings &plugin);
    void togglePlugin();
    void disablePlugin(Place place);
    void setAndLoadPlugin();
    void resetModules(bool (*reset)(int board));

    Assignments m_assignments = currentAssignments();
    Place m_place; // the one that is being edited

    widgets::TableModel *m_assignModel;
    QTableView *m_assignGrid;
    QLineEdit *m_module, *m_position;
    QTabWidget *m_pages;
    ScanListPage *m_positionPage, *m_headerPage, *m_batteryPage;
    widgets::Form *m_busForm;
    QComboBox *m_busType;
    QSpinBox *m_clockDivisor, *m_accessDelay;
    QLineEdit *m_busVoltage;
    QCheckBox *m_errorChecking, *m_pluginEnabled;
    QLineEdit *m_pluginFile, *m_pluginComments;
};

} // namespace engine::devices::smb4
