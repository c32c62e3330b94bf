#include "engine/devices/smb4/windows/setupwindow.h"

#include "engine/devices/smb4/smb4link.h"
#include "platform/texts/numbers.h"
#include "records/smartbattery/smb4fields.h"

#include <QTabWidget>

namespace engine::devices::smb4 {
namespace {

using namespace widgets;

ListRules listRules()
{
    constexpr int nearlyFullBytes = 1000;
    return {.dataTypes = smb4TypeNames(),
            .mostFields = records::smbMaxFields,
            .mostExported = records::smbMaxFields,
            .enter = enterCell,
            .amount = [](const FieldRows &rows) {
                const int bytes = dataAmount(rows, records::smb4FieldHead);
                return ListRules::Amount{platform::formatFixed(100.0 * bytes / rawScanBytes, 1),
                                         bytes > nearlyFullBytes};
            }};
}

} // namespace

TSetupSMB4Form::TSetupSMB4Form()
    : SetupWindow("SetupSMB4Form", "Setup Smart Battery SMB4", boardCount(), listRules())
{
    QWidget *assignments = group("Channel Assignment", assignmentPanel());
    assignments->setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Preferred);
    add(row({assignments, group("SB Position Setup", positionPanel())}), 1);
    const auto resetButton = [this](const QString &name, bool (*reset)(int board), const QString &kind) {
        QPushButton *made = button(name, "Reset SB Modules", [this, reset] { resetModules(reset); });
        made->setToolTip(kind);
        return made;
    };
    add(row({new QLabel("SOFT Reset"), resetButton("ResetSoftBtn", ResetServerSoft, "SOFT Reset"),
             new QLabel("HARD Reset"), resetButton("ResetHardBtn", ResetServerHard, "HARD Reset"), stretch}));
    showFirstRow();
}

QWidget *TSetupSMB4Form::assignmentPanel()
{
    const auto useDefaults = [this] {
        assignDefaults(m_assignments);
        m_assignModel->refresh(int(m_assignments.size()));
        enableCommands();
    };
    return column(
        {m_assignGrid, row({button("DefaultBtn", "Default", useDefaults), saveAssignmentButton()})});
}

QWidget *TSetupSMB4Form::positionPanel()
{
    QWidget *settings = row({m_busForm, pluginPanel()});
    m_pages->addTab(m_batteryPage =
                        new ScanListPage("BatteryScanlistGrid", "BatterySLDataBytesEdit", listRules()),
                    "BatteryScanlist");
    m_batteryPage->setCellsEditable(false);
    settings->setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed);
    return column({row({new QLabel("SB Module"), m_module, new QLabel("SB Position"), m_position, stretch}),
                   settings, m_pages, listButtons(), setupButtons()});
}

QWidget *TSetupSMB4Form::pluginPanel()
{
    auto *form = new Form;
    m_pluginEnabled = form->add({}, checkBox("cbQSCIEnable", "Enable QSCI DLL"));
    connect(m_pluginEnabled, &QCheckBox::clicked, this, &TSetupSMB4Form::togglePlugin);
    m_pluginFile = form->add("DLL File", readOnlyField("lbledtQSCIFile"));
    m_pluginComments = form->add("Comments", textField("lbledtQSCIComments"));
    form->add({},
              row({stretch, button("btnQSCISetandLoad", "Set and Load", [this] { setAndLoadPlugin(); })}));
    return form;
}

void TSetupSMB4Form::enableCommands()
{
    enable({"SavePosBtn", "CopyFromBtn", "btnQSCISetandLoad", "cbQSCIEnable"},
           currentAssignment().channel && !currentAssignment().isInUse);
}

void TSetupSMB4Form::showPlace()
{
    showPositionList(setupOf(m_place));
    m_headerPage->setRows(draftOf(setupOf(m_place)).headerFields);
}

void TSetupSMB4Form::showPositionList(const PositionSetup &setup)
{
    PositionDraft shown = draftOf(setup);
    shown.headerFields = m_headerPage->rows();
    showDraft(shown);

    const bool hasPlugin = setup.plugin.QSCI_Configured;
    m_pages->setTabText(PositionPage, hasPlugin ? "Software Scanlist" : "Position");
    m_pages->setTabVisible(m_pages->indexOf(m_batteryPage), hasPlugin);
    m_positionPage->setCellsEditable(!hasPlugin);
    m_batteryPage->setRows(hasPlugin ? rowsOf(setup.batteryList, ListKind::Battery) : FieldRows(1));
    m_pluginEnabled->setChecked(hasPlugin);
    m_pluginFile->setText(hasPlugin ? setup.plugin.QSCI_DLL_Path : QString());
    m_pluginComments->setText(hasPlugin ? setup.plugin.QSCI_Comments : QString());
    enable({"ImportBtn", "ExportBtn", "StdSetupBtn"}, !hasPlugin);
    enableRowButtons(!hasPlugin || setup.plugin.QSCI_Loaded);
}

void TSetupSMB4Form::showBusType()
{
    const bool isHdq = m_busType->currentIndex() + 1 == Hdq8;
    m_busForm->setRowVisible(m_clockDivisor, !isHdq);
    m_busForm->setRowVisible(m_errorChecking, isHdq || m_errorChecking->isChecked());
    m_pages->setTabVisible(HeaderPage, !isHdq);
}

void TSetupSMB4Form::enableRowButtons(bool enabled)
{
    enable({"AddBtn", "InsBtn", "DelBtn", "MovUpBtn", "MovDnBtn"}, enabled);
}

} // namespace engine::devices::smb4
