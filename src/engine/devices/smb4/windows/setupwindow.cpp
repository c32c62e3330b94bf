#include "engine/devices/smb4/windows/setupwindow.h"

#include "engine/devices/smb4/smb4link.h"
#include "widgets/program.h"

#include <QKeyEvent>
#include <QTabWidget>

namespace engine::devices::smb4 {
namespace {

using namespace widgets;

enum Page { PositionPage, HeaderPage, BatteryPage };
constexpr int channelColumn = 2;

QLineEdit *readOnlyField(const QString &name)
{
    QLineEdit *field = textField(name);
    field->setReadOnly(true);
    return field;
}

} // namespace

TSetupSMB4Form::TSetupSMB4Form() : Dialog("SetupSMB4Form", "Setup Smart Battery SMB4")
{
    QWidget *assignments = group("Channel Assignment", assignmentPanel());
    assignments->setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Preferred);
    add(row({assignments, group("SB Position Setup", positionPanel())}), 1);
    addButton(
        "ResetSoftBtn", "Reset SB Modules", [this] { resetModules(ResetServerSoft); },
        QDialogButtonBox::ResetRole)
        ->setToolTip("SOFT Reset");
    addButton(
        "ResetHardBtn", "Reset SB Modules", [this] { resetModules(ResetServerHard); },
        QDialogButtonBox::ResetRole)
        ->setToolTip("HARD Reset");
    addButton(
        "CloseBtn", "&Close", [this] { close(); }, QDialogButtonBox::RejectRole);

    connect(m_assignGrid->selectionModel(), &QItemSelectionModel::currentRowChanged, this,
            &TSetupSMB4Form::showCurrentRow);
    m_assignGrid->setCurrentIndex(m_assignModel->index(0, channelColumn));
}

void TSetupSMB4Form::keyPressEvent(QKeyEvent *event)
{
    if (event->key() == Qt::Key_F1)
        showHelp();
    else
        Dialog::keyPressEvent(event);
}

QWidget *TSetupSMB4Form::assignmentPanel()
{
    const auto assign = [this](int at, const QString &text) {
        if (text != m_assignments[at].text()) {
            const int number = text.toInt();
            m_assignments[at].channel = number > 0 ? std::optional(number - 1) : std::nullopt;
            showCurrentRow();
        }
        return true;
    };
    m_assignModel =
        new TableModel({{.title = "SB Module",
                         .cell = [](int at) { return Cell(QString::number(placeOfRow(at).board + 1)); }},
                        {.title = "SB Pos.",
                         .cell = [](int at) { return Cell(QString::number(placeOfRow(at).position + 1)); }},
                        {.title = "Test Channel",
                         .cell = [this](int at) { return Cell(m_assignments[at].text()); },
                         .store = assign,
                         .choices = [this](int at) { return channelChoices(m_assignments, at); },
                         .widest = "Not assigned __",
                         .isEditable = [this](int at) { return !m_assignments[at].isInUse; }}});
    m_assignModel->refresh(int(m_assignments.size()));
    m_assignGrid = tableView("AssignGrid", m_assignModel);
    showAllColumns(*m_assignGrid);
    connect(m_assignGrid, &QTableView::clicked, this, [this](const QModelIndex &cell) {
        if (cell.flags().testFlag(Qt::ItemIsEditable))
            m_assignGrid->edit(cell);
    });
    const auto useDefaults = [this] {
        const Assignment shown = m_assignments[m_assignGrid->currentIndex().row()];
        assignDefaults(m_assignments);
        m_assignModel->refresh(int(m_assignments.size()));
        if (!shown.channel)
            showCurrentRow();
    };
    return column({m_assignGrid,
                   row({button("DefaultBtn", "Default", useDefaults),
                        button("SaveBtn", "Save Assignment", [this] { saveAssignments(m_assignments); })})});
}

QWidget *TSetupSMB4Form::positionPanel()
{
    QWidget *settings = row({busPanel(), pluginPanel()});
    m_pages = new QTabWidget;
    m_pages->setObjectName("PageControl1");
    m_pages->addTab(m_positionPage = new ScanListPage("SetupGrid", "DataBytesEdit"), "Position");
    m_pages->addTab(m_headerPage = new ScanListPage("SetupHeaderGrid", "HeaderDataBytesEdit"), "Header");
    m_pages->addTab(m_batteryPage = new ScanListPage("BatteryScanlistGrid", "BatterySLDataBytesEdit"),
                    "BatteryScanlist");
    m_batteryPage->setCellsEditable(false);
    m_module = readOnlyField("SBbrdEdit");
    m_position = readOnlyField("SBposEdit");
    for (QLineEdit *field : {m_module, m_position})
        field->setMaximumWidth(fontMetrics().horizontalAdvance("000000"));
    settings->setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed);
    return column({row({new QLabel("SB Module"), m_module, new QLabel("SB Position"), m_position, stretch}),
                   settings, m_pages, listButtons(), setupButtons()});
}

QWidget *TSetupSMB4Form::busPanel()
{
    constexpr int mostClockDivisor = 512, mostAccessDelay = 255;
    m_busForm = new Form;
    m_busType = m_busForm->add("Bus type", choice("BusTypeCB", busTypeNames()));
    m_clockDivisor = m_busForm->add("Clock Freq. Divisor", spinBox("ClockFreqSE", 1, mostClockDivisor, 1));
    m_clockDivisor->setToolTip("Default value is 260");
    m_errorChecking = m_busForm->add({}, checkBox("ErrorCheckCB", "Error checking"));
    m_accessDelay = m_busForm->add("Access delay (ms)", spinBox("AccessDelaySE", 1, mostAccessDelay, 1));
    m_accessDelay->setToolTip("Time between address access. The default value is 20");
    m_busVoltage = m_busForm->add("Bus/Logic V", textField("BusVEdit"));
    connect(m_busType, &QComboBox::currentIndexChanged, this, &TSetupSMB4Form::showBusType);
    return m_busForm;
}

QWidget *TSetupSMB4Form::pluginPanel()
{
    auto *form = new Form;
    m_pluginEnabled = form->add({}, checkBox("cbQSCIEnable", "Enable QSCI DLL"));
    connect(m_pluginEnabled, &QCheckBox::clicked, this, &TSetupSMB4Form::togglePlugin);
    m_pluginFile = form->add("DLL File", readOnlyField("lbledtQSCIFile"));
    m_pluginComments = form->add("Comments", textField("lbledtQSCIComments"));
    form->add(
        {}, row({stretch, command("btnQSCISetandLoad", "Set and Load", &TSetupSMB4Form::setAndLoadPlugin)}));
    return form;
}

QWidget *TSetupSMB4Form::listButtons()
{
    const auto onPage = [this](const char *name, const char *caption,
                               std::function<void(ScanListPage &)> change) {
        return button(name, caption, [this, change] {
            if (ScanListPage *page = editedPage())
                change(*page);
        });
    };
    return row({onPage("AddBtn", "Add", &ScanListPage::addRow),
                onPage("InsBtn", "Insert", &ScanListPage::insertRow),
                onPage("DelBtn", "Delete", &ScanListPage::deleteRow),
                onPage("MovUpBtn", "Move Up", [](ScanListPage &page) { page.moveRow(-1); }),
                onPage("MovDnBtn", "Move Down", [](ScanListPage &page) { page.moveRow(1); }), stretch});
}

QWidget *TSetupSMB4Form::setupButtons()
{
    return row({command("StdSetupBtn", "Std. setup", &TSetupSMB4Form::fillStandard),
                command("ImportBtn", "Import", &TSetupSMB4Form::importSetup),
                command("ExportBtn", "Export", &TSetupSMB4Form::exportSetup),
                command("CopyFromBtn", "Copy from", &TSetupSMB4Form::copyFrom),
                command("CopyToBtn", "Copy to", &TSetupSMB4Form::copyTo), stretch,
                command("SavePosBtn", "Save Position", &TSetupSMB4Form::savePosition)});
}

QPushButton *TSetupSMB4Form::command(const QString &name, const QString &caption,
                                     void (TSetupSMB4Form::*handler)())
{
    return button(name, caption, [this, handler] { (this->*handler)(); });
}

void TSetupSMB4Form::enable(std::initializer_list<const char *> names, bool enabled)
{
    for (const char *name : names)
        findChild<QWidget *>(name)->setEnabled(enabled);
}

void TSetupSMB4Form::showCurrentRow()
{
    const int at = m_assignGrid->currentIndex().row();
    if (at < 0)
        return;
    m_place = placeOfRow(at);
    m_module->setText(QString::number(m_place.board + 1));
    m_position->setText(QString::number(m_place.position + 1));
    enable({"SavePosBtn", "CopyFromBtn", "btnQSCISetandLoad", "cbQSCIEnable"},
           m_assignments[at].channel && !m_assignments[at].isInUse);
    m_pages->setCurrentIndex(PositionPage);
    showPositionList(setupOf(m_place));
    m_headerPage->setRows(draftOf(setupOf(m_place)).headerFields);
}

void TSetupSMB4Form::showDraft(const PositionDraft &draft)
{
    m_busType->setCurrentIndex(draft.busType - 1);
    m_clockDivisor->setValue(draft.clockDivisor);
    m_accessDelay->setValue(draft.accessDelay);
    m_busVoltage->setText(draft.busVoltage);
    m_errorChecking->setChecked(draft.errorChecking);
    m_positionPage->setRows(draft.fields);
    m_headerPage->setRows(draft.headerFields);
    showBusType();
}

void TSetupSMB4Form::showPositionList(const PositionSetup &setup)
{
    PositionDraft shown = draftOf(setup);
    shown.headerFields = m_headerPage->rows();
    showDraft(shown);

    const bool hasPlugin = setup.plugin.QSCI_Configured;
    m_pages->setTabText(PositionPage, hasPlugin ? "Software Scanlist" : "Position");
    m_pages->setTabVisible(BatteryPage, hasPlugin);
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

PositionDraft TSetupSMB4Form::draft() const
{
    return {.busType = m_busType->currentIndex() + 1,
            .clockDivisor = m_clockDivisor->value(),
            .accessDelay = m_accessDelay->value(),
            .busVoltage = m_busVoltage->text(),
            .errorChecking = m_errorChecking->isChecked(),
            .fields = m_positionPage->rows(),
            .headerFields = m_headerPage->rows()};
}

ScanListPage *TSetupSMB4Form::editedPage() const
{
    return m_pages->currentIndex() == BatteryPage ? nullptr
                                                  : static_cast<ScanListPage *>(m_pages->currentWidget());
}

} // namespace engine::devices::smb4
