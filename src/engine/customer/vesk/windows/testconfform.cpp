/*
 * Edits the table of test configurations and two screen options, working on a copy of the
 * station's entries. The columns read and write m_entries by row number, so model and vector must
 * agree on the number of rows; showRows restores that after each insertion or removal and sets the
 * current row. On OK, store refuses a repeated number, saves the options, then the table, and only
 * then hands the copy to the station.
 */
#include "engine/customer/vesk/windows/testconfform.h"

#include "engine/customer/vesk/stores.h"
#include "engine/customer/vesk/testconfig.h"
#include "engine/dialogs/starts/procedurelist.h"
#include "platform/messages.h"
#include "widgets/fields/controls.h"
#include "widgets/fields/form.h"

#include <QTableView>

namespace engine::customer::vesk {

using namespace widgets;

namespace {

// The position in this list is the number kept in TTestConfig::Layout: 0 for "8 x 1", 1 for "4 x
// 2". Reordering the names would change the meaning of stored entries.
QStringList layoutNames()
{
    return {"8 x 1", "4 x 2"};
}

} // namespace

// The mode is read once, so the rights in this window stay as they were at its opening, even if
// the station's mode changes meanwhile.
TVESKTestConfForm::TVESKTestConfForm(Station &station, QWidget *parent)
    : Dialog("TVESKTestConfForm", "Test configuration", parent),
      m_station(station),
      m_entries(station.TestConfig),
      m_isEngineer(station.AdminMode == Mode::Engineering)
{
    constexpr int visibleRows = 14, shortestWaitMs = 50, longestWaitMs = 1000;
    m_model = new TableModel(makeColumns());
    m_grid = tableView("SetupGrid", m_model);
    showAllColumns(*m_grid, visibleRows);
    connect(m_grid, &QTableView::clicked, m_grid, [this](const QModelIndex &cell) {
        // Qt prints a warning when edit is called for a cell that can't be edited.
        if (cell.flags().testFlag(Qt::ItemIsEditable))
            m_grid->edit(cell);
    });
    add(row({m_grid, makeRowButtons()}), 1);

    auto *form = new Form;
    m_barcodeWait = form->add("Barcode key wait (ms)", spinBox("BCWaitSE", shortestWaitMs, longestWaitMs,
                                                               station.SetupData.BarcodeWaitTime));
    // The order of the texts has to follow the values of DigitalOutputs, as store casts the chosen
    // index back to that type.
    m_outputs = form->add("Digital output", choice("DigOutCombo", {"Normal", "Byte output"},
                                                   int(station.SetupData.DigOutOption)));
    add(row({form, stretch}));
    addOkCancel([this] { return store(); });
    // Those keys belong to the cells' editors.
    setEnterButton(nullptr);
    setEscapeButton(nullptr);
    showRows(0);
}

std::vector<Column> TVESKTestConfForm::makeColumns()
{
    Column procedure = textColumn("Test Procedure", &TTestConfig::TestProc, "The name of a procedure.000");
    procedure.choices = [](int) { return dialogs::procedureFiles(); };
    // QStringList::value gives an empty text for a number outside the list, so an unknown layout
    // shows as a blank cell.
    const Column layout{.title = "Layout",
                        .cell = [this](int row) { return layoutNames().value(m_entries[row].Layout); },
                        .store =
                            [this](int row, const QString &text) {
                                m_entries[row].Layout = int(layoutNames().indexOf(text));
                                return true;
                            },
                        .choices = [](int) { return layoutNames(); },
                        .widest = "8 x 1 and arrow"};
    std::vector<Column> columns{textColumn("Test Script #", &TTestConfig::PartNo, "0000000000000000"),
                                procedure,
                                textColumn("TN src", &TTestConfig::TrackSource, "0000000000"),
                                yesNoColumn("Kanban", &TTestConfig::Kanban),
                                layout,
                                yesNoColumn("Released", &TTestConfig::Approved)};
    // For an engineer a row locks as soon as it is released; for others the first half is already
    // true and the row stays open.
    for (Column &column : columns)
        column.isEditable = [this](int row) { return !m_isEngineer || !m_entries[row].Approved; };
    // Replaces the rule just set for the last column, so Released has to remain the last one.
    // Under the general rule an engineer could release an entry himself.
    columns.back().isEditable = [this](int) { return !m_isEngineer; };
    return columns;
}

// The lambdas keep a pointer to the member and look the row up at each call. A pointer to the text
// itself would dangle once m_entries grows and moves its elements.
Column TVESKTestConfForm::textColumn(const QString &title, QString TTestConfig::*text, const QString &widest)
{
    return {.title = title,
            .cell = [this, text](int row) { return m_entries[row].*text; },
            .store =
                [this, text](int row, const QString &typed) {
                    m_entries[row].*text = typed;
                    return true;
                },
            .widest = widest};
}

Column TVESKTestConfForm::yesNoColumn(const QString &title, bool TTestConfig::*flag)
{
    return {.title = title,
            .cell = [this, flag](int row) { return QString(m_entries[row].*flag ? "YES" : "NO"); },
            .store =
                [this, flag](int row, const QString &chosen) {
                    // Any text but "YES" counts as no.
                    m_entries[row].*flag = chosen == u"YES";
                    return true;
                },
            .choices =
                [](int) {
                    return QStringList{"YES", "NO"};
                }};
}

QWidget *TVESKTestConfForm::makeRowButtons()
{
    const auto command = [this](const QString &name, const QString &caption, std::function<void()> act) {
        return button(name, caption, [this, act = std::move(act)] {
            m_grid->setFocus(); // stores the cell that is being edited, while its row is where it was
            act();
        });
    };
    QWidget *forAdministrators = column({command("InsBtn", "Insert", [this] { insertRow(currentRow()); }),
                                         command("DelBtn", "Delete", [this] { deleteRow(); }),
                                         command("MovUpBtn", "Move Up", [this] { moveRow(-1); }),
                                         command("MovDnBtn", "Move Down", [this] { moveRow(1); })});
    // Disabling the column disables its four buttons with it. Add stands outside, because
    // engineers may use it.
    forAdministrators->setEnabled(!m_isEngineer);
    return column(
        {command("AddBtn", "Add", [this] { insertRow(int(m_entries.size())); }), forAdministrators, stretch});
}

// Without a current cell Qt gives row -1, which becomes 0. That row exists, as showRows keeps at
// least one entry.
int TVESKTestConfForm::currentRow() const
{
    return std::max(m_grid->currentIndex().row(), 0);
}

// Brings the view back in line with m_entries and selects a row, moved up to the last one if
// needed: after deleting row 4 of rows 0 to 4, count is 4 and row 3 is selected. Deleting the last
// entry leaves a blank one in its place.
void TVESKTestConfForm::showRows(int current)
{
    if (m_entries.empty())
        m_entries.emplace_back();
    const int count = int(m_entries.size());
    // The model has to know the new rows before an index into them is requested.
    m_model->refresh(count);
    m_grid->setCurrentIndex(m_model->index(std::min(current, count - 1), 0));
}

// A position equal to the size is allowed and appends, which is how Add uses it. Otherwise the
// entry at that position and those after it move down.
void TVESKTestConfForm::insertRow(int at)
{
    m_entries.emplace(m_entries.begin() + at);
    showRows(at);
}

void TVESKTestConfForm::deleteRow()
{
    const int at = currentRow();
    m_model->refresh(0); // the view may ask for any row that it knows
    m_entries.erase(m_entries.begin() + at);
    showRows(at);
}

void TVESKTestConfForm::moveRow(int by)
{
    // At either end the target is the current row itself: Move Up on row 0 gives -1, clamped to 0,
    // and the swap changes nothing.
    const int to = std::clamp(currentRow() + by, 0, int(m_entries.size()) - 1);
    std::swap(m_entries[currentRow()], m_entries[to]);
    showRows(to);
}

bool TVESKTestConfForm::store()
{
    // Closes an open cell editor, so that its text is in m_entries before the check for repeated
    // numbers.
    m_grid->setFocus();
    if (const std::optional<int> repeated = repeatedEntry(m_entries)) {
        // Selects the offending row before the message, so that the user sees which one is meant.
        showRows(*repeated);
        platform::notify({.text = "The Part No is not unique."});
        return false;
    }
    const auto outputs = DigitalOutputs(m_outputs->currentIndex());
    // Each stage runs only if the one before succeeded. If StoreTestSetup fails, the options are
    // already stored and in force, while the station keeps its old TestConfig.
    const Result<void> stored = storeScreenOptions(m_barcodeWait->value(), outputs).and_then([&] {
        m_station.SetupData.BarcodeWaitTime = m_barcodeWait->value();
        m_station.SetupData.DigOutOption = outputs;
        return StoreTestSetup(m_entries);
    });
    if (stored)
        m_station.TestConfig = m_entries;
    else
        platform::notify({.text = stored.error(), .severity = platform::Severity::Error});
    return stored.has_value();
}

} // namespace engine::customer::vesk
