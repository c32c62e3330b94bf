/*
 * Keeps two kinds of edits apart until each is saved: the grid that assigns channels to positions,
 * and the setup draft of the one position in m_place. Selecting another row goes through
 * leaveRow(), which asks about unsaved work and then either loads the new row or puts the
 * selection back. The draft lives in the widgets: draft() reads it out of them, and comparing it
 * with m_savedDraft tells whether something would be lost. So noteSaved() has to follow once a
 * stored position has been shown or the draft has been saved. The derived window supplies the
 * storage.
 */
#include "engine/devices/smbsetup/setupwindow.h"

#include "engine/base/state/channelnumbers.h"
#include "formats/rootconfig.h"
#include "platform/texts/numbers.h"
#include "widgets/program.h"

#include <QPointer>
#include <QShortcut>
#include <QTabWidget>

namespace engine::devices::smb {

using namespace widgets;

SetupWindow::SetupWindow(const QString &name, const QString &title, int boards, const ListRules &rules)
    : Dialog(name, title),
      m_assignments(currentAssignments(boards)),
      m_mostExported(rules.mostExported),
      m_savedAssignments(m_assignments)
{
    makeAssignmentGrid();
    makeBusForm();
    m_module = numberDisplay("SBbrdEdit");
    m_position = numberDisplay("SBposEdit");
    m_pages = new QTabWidget;
    m_pages->setObjectName("PageControl1");
    // The order of the tabs must match enum Page, since editedPage() and showCurrentRow() go by
    // the index: 0 for the position list, 1 for the header list.
    m_pages->addTab(m_positionPage = new ScanListPage("SetupGrid", "DataBytesEdit", rules), "Position");
    m_pages->addTab(m_headerPage = new ScanListPage("SetupHeaderGrid", "HeaderDataBytesEdit", rules),
                    "Header");
    addButton(
        "CloseBtn", "&Close", [this] { close(); }, QDialogButtonBox::RejectRole);
    // The lambda calls unsavedSetup() at the time of asking, when the override of the derived
    // window applies.
    askBeforeLosing([this] { return unsavedSetup(); });
    askBeforeLosing(
        [this] { return m_assignments == m_savedAssignments ? QString() : QString("Channel assignment"); });
    connect(new QShortcut(Qt::Key_F1, this), &QShortcut::activated, this,
            [] { showHelp(formats::helpFile()); });
}

void SetupWindow::makeAssignmentGrid()
{
    // Text that is no number, such as that of an unassigned row, clears the channel. A number is
    // counted back from the way channels are shown: if channel 0 is shown as 1, "8" stores channel
    // 7. Unchanged text is accepted without touching the row or the commands.
    const auto assign = [this](int at, const QString &text) {
        if (text != m_assignments[at].text()) {
            const std::optional<qint64> number = platform::parseInt64(text);
            m_assignments[at].channel =
                number ? std::optional(int(*number - base::shownNumber(0))) : std::nullopt;
            enableCommands();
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
    // One click opens the editor, but just on cells whose flags allow it, so a channel in use
    // stays as it is.
    connect(m_assignGrid, &QTableView::clicked, this, [this](const QModelIndex &cell) {
        if (cell.flags().testFlag(Qt::ItemIsEditable))
            m_assignGrid->edit(cell);
    });
}

void SetupWindow::makeBusForm()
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
    // The slot is virtual, so a change of the bus type reaches the derived window's showBusType().
    connect(m_busType, &QComboBox::currentIndexChanged, this, &SetupWindow::showBusType);
}

QWidget *SetupWindow::listButtons()
{
    const auto onPage = [this](const char *name, const char *caption,
                               std::function<void(ScanListPage &)> change) {
        // The lambda keeps its own copy of change, because it outlives this call. On a page of the
        // derived window editedPage() is null and the click does nothing.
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

QWidget *SetupWindow::setupButtons()
{
    // The page is checked first because editedKind() answers Position even where no list is being
    // edited.
    const auto useStandard = [this] {
        if (editedPage())
            fillStandard(editedKind());
    };
    return row({button("StdSetupBtn", "Std. setup", useStandard),
                button("ImportBtn", "Import", [this] { importSetup(); }),
                button("ExportBtn", "Export", [this] { exportSetup(); }),
                button("CopyFromBtn", "Copy from", [this] { askCopyFrom(); }),
                button("CopyToBtn", "Copy to", [this] { askCopyTo(); }), stretch,
                button("SavePosBtn", "Save Position", [this] {
                    // When saving fails, the old m_savedDraft stays, so the draft still counts as
                    // unsaved.
                    if (savePosition())
                        noteSaved();
                })});
}

QPushButton *SetupWindow::saveAssignmentButton()
{
    return button("SaveBtn", "Save Assignment", [this] { saveAssignment(); });
}

QLineEdit *SetupWindow::numberDisplay(const QString &name)
{
    QLineEdit *field = readOnlyField(name);
    field->setMaximumWidth(field->fontMetrics().horizontalAdvance("00000000"));
    return field;
}

void SetupWindow::enable(std::initializer_list<const char *> names, bool enabled)
{
    for (const char *name : names)
        findChild<QWidget *>(name)->setEnabled(enabled);
}

// Runs after the derived window is built, since filling the row calls functions that are pure
// virtual here. The row is loaded explicitly, because leaveRow() does nothing when the selected
// row is already the one in m_place.
void SetupWindow::showFirstRow()
{
    connect(m_assignGrid->selectionModel(), &QItemSelectionModel::currentRowChanged, this,
            &SetupWindow::leaveRow);
    m_assignGrid->setCurrentIndex(m_assignModel->index(0, m_assignModel->columnCount() - 1));
    showCurrentRow();
}

void SetupWindow::leaveRow()
{
    // The reverse of placeOfRow(): with 8 positions per board, say, board 1 and position 2 would
    // give row 10. Equal rows mean there is nothing to leave, which is also how the jump back
    // below ends.
    const int shown = m_place.board * records::smbPositionsPerBoard + m_place.position;
    if (m_assignGrid->currentIndex().row() == shown)
        return;
    // The window may be destroyed while the question is open, so no member may be touched before
    // this pointer has been checked.
    const QPointer alive(this);
    const bool leaves = mayLose(unsavedSetup(), "Continue");
    if (!alive)
        return;
    if (leaves)
        return showCurrentRow();
    // Once the click has selected its row.
    const auto goBack = [this, shown] {
        m_assignGrid->setCurrentIndex(m_assignModel->index(shown, m_assignModel->columnCount() - 1));
    };
    // With this window as its context, the queued call is dropped if the window is gone by then.
    // It triggers leaveRow() again, which returns at once because the row equals m_place.
    QMetaObject::invokeMethod(this, goBack, Qt::QueuedConnection);
}

QString SetupWindow::unsavedSetup() const
{
    return draft() == m_savedDraft ? QString() : QString("Position setup");
}

// The order matters. m_place comes first because currentAssignment() goes by it, and noteSaved()
// comes last so that the draft is compared with what the widgets really show. A value that a spin
// box has clamped to its range therefore does not count as an edit.
void SetupWindow::showCurrentRow()
{
    const int at = m_assignGrid->currentIndex().row();
    if (at < 0)
        return;
    m_place = placeOfRow(at);
    m_module->setText(QString::number(m_place.board + 1));
    m_position->setText(QString::number(m_place.position + 1));
    m_pages->setCurrentIndex(PositionPage);
    enableCommands();
    showPlace();
    noteSaved();
}

const Assignment &SetupWindow::currentAssignment() const
{
    return m_assignments[m_place.board * records::smbPositionsPerBoard + m_place.position];
}

// Bus types count from 1, list entries from 0: with three names, type 2 selects entry 1, while 0
// and 4 both leave the box without a choice. showBusType() is called at the end because the combo
// box gives no signal when its index stays the same.
void SetupWindow::showDraft(const PositionDraft &draft)
{
    m_busType->setCurrentIndex(draft.busType <= m_busType->count() ? draft.busType - 1 : -1);
    m_clockDivisor->setValue(draft.clockDivisor);
    m_accessDelay->setValue(draft.accessDelay);
    m_busVoltage->setText(draft.busVoltage);
    m_errorChecking->setChecked(draft.errorChecking);
    m_positionPage->setRows(draft.fields);
    m_headerPage->setRows(draft.headerFields);
    showBusType();
}

// The reverse of showDraft(): a box without a choice has index -1 and gives bus type 0. The device
// address is not set here and keeps its default.
PositionDraft SetupWindow::draft() const
{
    return {.busType = m_busType->currentIndex() + 1,
            .clockDivisor = m_clockDivisor->value(),
            .accessDelay = m_accessDelay->value(),
            .busVoltage = m_busVoltage->text(),
            .errorChecking = m_errorChecking->isChecked(),
            .fields = m_positionPage->rows(),
            .headerFields = m_headerPage->rows()};
}

// The cast holds for the first two tabs alone, which the constructor fills with ScanListPage
// objects.
ScanListPage *SetupWindow::editedPage() const
{
    return m_pages->currentIndex() > HeaderPage ? nullptr
                                                : static_cast<ScanListPage *>(m_pages->currentWidget());
}

ListKind SetupWindow::editedKind() const
{
    return editedPage() == m_headerPage ? ListKind::Header : ListKind::Position;
}

} // namespace engine::devices::smb
