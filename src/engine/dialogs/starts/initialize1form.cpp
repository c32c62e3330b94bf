/*
 * Shows the tests that wait to be started in a table, where the operator edits them and then
 * confirms or cancels them all. DisplayIt builds a sheet of the waiting starts, carries over the
 * entries of a window that is already open and puts a new window in its place. Inside the form
 * m_sheet is the real data, while the boxes under "Values" are a draft that reaches it through
 * "Set this" or "Set all". m_takenBoxes remembers the boxes' last settled state, which is how a
 * forgotten draft is noticed on OK.
 */
#include "engine/dialogs/starts/initialize1form.h"

#include "engine/base/events/notices.h"
#include "engine/base/state/shared.h"
#include "engine/dialogs/starts/sheetprint.h"
#include "engine/start/files/channelfiles.h"
#include "platform/files/inifile.h"
#include "platform/messages.h"
#include "platform/texts/text.h"
#include "platform/time/localdates.h"
#include "records/position.h"
#include "records/system.h"
#include "widgets/fields/controls.h"
#include "widgets/fields/form.h"
#include "widgets/program.h"
#include "widgets/views/table.h"
#include "widgets/windows/dialog.h"
#include "widgets/windows/windowslot.h"

namespace engine::dialogs {
namespace {

using namespace widgets;

constexpr int maxCycle = 65534, maxFirstNumber = 999'999'999, maxDigits = 20;
constexpr int leadAndConditioningNames = 2; // of RANDOM_As_Default_Name
constexpr QStringView optionsSection = u"Misc_Options", digitsKey = u"Init_Screen_01_Digits";

constinit UnitOf<WindowSlot> slot;

Result<platform::IniFile> systemIni()
{
    return platform::IniFile::load(base::systemFile(u"System.ini"));
}

// Loads the file afresh and changes one key, so that the other settings are saved as they stand
// there now. If loading fails, nothing is written.
Result<void> storeDigits(int digits)
{
    return systemIni().and_then([&](platform::IniFile ini) {
        ini.writeInt(optionsSection, digitsKey, digits);
        return ini.save(base::systemFile(u"System.ini"));
    });
}

class TInitialize1Form : public Dialog
{
public:
    explicit TInitialize1Form(StartSheet sheet);

    const StartSheet &sheet() const { return m_sheet; }
    void reject() override;

private:
    QString heading() const;
    QTableView *makeGrid();
    QWidget *makeValueBoxes();
    QWidget *makeNameBoxes();
    QStringList boxes() const;
    Result<void> checkBoxes() const;
    void loadRow(const StartRow &row);
    void setRow(StartRow &row) const;
    void setRows(int first, int count);
    void enterNames();

    StartSheet m_sheet;
    QStringList m_takenBoxes; // as they were last loaded from a row or set
    // Must stay declared above m_digits, which starts with this value, since members are
    // initialised in the order of their declaration. It is 3 when the file cannot be loaded or
    // lacks the key.
    int InitScreen01Digits = systemIni().value_or(platform::IniFile()).readInt(optionsSection, digitsKey, 3);
    TableModel *m_model = nullptr;
    QTableView *m_grid = nullptr;
    QSpinBox *m_initCycle = spinBox("InitCycleEdit", 0, maxCycle, 0);
    QSpinBox *m_numCycles = spinBox("NumCyclesEdit", 0, maxCycle, 0);
    QLineEdit *m_fileName = textField("FileNameEdit");
    QLineEdit *m_cRate = new NumberField("CRateEdit", {.min = 0}, 0);
    QComboBox *m_gain = choice("VGainCombo", gainTexts());
    QLineEdit *m_comment = textField("CommentEdit");
    QLineEdit *m_parallelR = new NumberField("ParallelREdit", {.min = 0}, 0);
    QLineEdit *m_autoName = textField("AutoNameEdit");
    QSpinBox *m_first = spinBox("FirstEdit", 0, maxFirstNumber, 1);
    QSpinBox *m_digits = spinBox("DigitsEdit", 0, maxDigits, InitScreen01Digits);
    QComboBox *m_leads = choice("LeadCombo", {"Ignore", "2-Lead", "4-Lead"});
    QComboBox *m_conditioning = choice("ConditCombo", {"Ignore", "Day 1", "Day 2"});
};

TInitialize1Form::TInitialize1Form(StartSheet sheet)
    : Dialog("TInitialize1Form", "Test Initialization"), m_sheet(std::move(sheet))
{
    setWindowFlag(Qt::WindowStaysOnTopHint);
    QLabel *headingLabel = add(label("HeadingLabel", heading()));
    headingLabel->setWordWrap(true);
    m_grid = add(makeGrid(), 1);
    add(row({group("Values", makeValueBoxes()), group("Names of the selected rows", makeNameBoxes())}));
    // A copy: the tester goes on while the printer is asked, and may refill the window.
    addButton("PrintBtn", "&Print", [this, text = headingLabel->text()] {
        base::orWarn(printSheet(StartSheet(m_sheet), QString(text)));
    });
    // The starts are confirmed only after the boxes have passed their check; a draft that is not
    // in the table stops here with a warning.
    addOkCancel(
        [this] { return base::orWarn(checkBoxes().and_then([this] { return confirmStarts(m_sheet); })); });

    m_grid->selectAll();
    // NoUpdate moves the current cell without touching the selection, so all rows stay selected
    // and "Enter names" covers the whole table at first.
    m_grid->selectionModel()->setCurrentIndex(m_model->index(0, 0), QItemSelectionModel::NoUpdate);
    // The boxes take the values of the last row but the name of the first. Both need at least one
    // row, which DisplayIt ensures by not opening the window for an empty sheet.
    loadRow(m_sheet.rows.back());
    m_fileName->setText(start::withoutExtension(m_sheet.rows.front().testName));
    m_autoName->setText(m_fileName->text());
    // The name was changed after loadRow() took its snapshot. Without a new one an untouched
    // window would be refused on OK as having an open draft.
    m_takenBoxes = boxes();
    // A click on the row that is current already causes no row change, so it needs its own
    // connection; it is how the operator drops a draft for that row.
    connect(m_grid, &QTableView::clicked, this,
            [this](QModelIndex cell) { loadRow(m_sheet.rows[cell.row()]); });
    connect(m_grid->selectionModel(), &QItemSelectionModel::currentRowChanged, this,
            [this](QModelIndex cell) {
                // The index is invalid when the table loses its current cell, and then there is no
                // row to load.
                if (cell.isValid())
                    loadRow(m_sheet.rows[cell.row()]);
            });
}

// The waiting starts are cancelled while the sheet is still at hand, before the base class ends
// the dialog.
void TInitialize1Form::reject()
{
    cancelStarts(m_sheet);
    Dialog::reject();
}

QString TInitialize1Form::heading() const
{
    // The clock is read once, so that date and time cannot fall on different sides of midnight.
    const QDateTime now = QDateTime::currentDateTime();
    // The last row stands for the whole sheet here: the procedure named is that of its channel.
    const QString procedure =
        platform::trimmedText(base::shared().positions[m_sheet.rows.back().channel].ProcName);
    return QString("System ID: %1  Date: %2  Time: %3  Test: %4")
        .arg(base::shared().paths.SystemID, platform::dateText(now.date()), platform::timeText(now.time()),
             procedure + start::procedureExtension);
}

QTableView *TInitialize1Form::makeGrid()
{
    std::vector<Column> columns;
    for (const SheetColumn &source : m_sheet.columns) {
        // The index is taken before the column is appended below, so it equals the column's
        // position in m_sheet.columns.
        Column column{.title = source.title, .cell = [this, index = int(columns.size())](int row) {
                          return m_sheet.cell(row, index);
                      }};
        // `text` points to the member of StartRow that the column edits. A column without one gets
        // no store function and is only read, through m_sheet.cell().
        if (source.text) {
            column.store = [this, text = source.text](int row, const QString &typed) {
                m_sheet.rows[row].*text = typed;
                return true;
            };
        }
        if (source.text == &StartRow::gain)
            column.choices = [](int) { return gainTexts(); };
        if (source.text == &StartRow::testName || source.text == &StartRow::comment)
            column.widest = QString(28, u'0');
        else
            column.widest = "0.000000";
        columns.push_back(column);
    }
    m_model = new TableModel(columns);
    QTableView *grid = tableView("Grid", m_model);
    m_model->refresh(int(m_sheet.rows.size()));
    // enterNames() turns the selection into a top row and a count, which is right only for an
    // unbroken block of whole rows.
    grid->setSelectionMode(QAbstractItemView::ContiguousSelection);
    grid->setSelectionBehavior(QAbstractItemView::SelectRows);
    grid->setTextElideMode(Qt::ElideMiddle);
    showAllColumns(*grid, 10);
    return grid;
}

QWidget *TInitialize1Form::makeValueBoxes()
{
    auto *form = new Form;
    form->add("&Init Cycle:", m_initCycle);
    form->add("Num C&ycles:", m_numCycles);
    form->add("Test &Name:", m_fileName);
    form->add("A&mps C:", m_cRate, "A");
    // Gain and parallel resistance are shown only if the sheet has a column for them. A hidden box
    // still exists, and boxes(), loadRow() and setRow() treat it like the others.
    form->setRowVisible(form->add("V &gain:", m_gain), m_sheet.has(&StartRow::gain));
    form->add("Comm&ent:", m_comment);
    form->setRowVisible(form->add("Parallel &R:", m_parallelR, "Ohm"), m_sheet.has(&StartRow::parallelR));
    return column(
        {form, stretch,
         row({stretch,
              button("SetThisBtn", "Set &this", [this] { setRows(m_grid->currentIndex().row(), 1); }),
              button("SetAllBtn", "Set &all", [this] { setRows(0, m_model->rowCount()); })})});
}

QWidget *TInitialize1Form::makeNameBoxes()
{
    // The lists for lead and conditioning are shown under this one setting, but enterNames() reads
    // them in either case.
    const bool offersSuffixes = base::settings().RANDOM_As_Default_Name == leadAndConditioningNames;
    auto *form = new Form;
    form->add("A&uto name:", m_autoName);
    form->add("&First:", m_first);
    form->add("&Digits:", m_digits);
    form->setRowVisible(form->add("&Lead:", m_leads), offersSuffixes);
    form->setRowVisible(form->add("Condit.", m_conditioning), offersSuffixes);
    return column(
        {form, stretch, row({stretch, button("EnterNamesBtn", "Enter name&s", [this] { enterNames(); })})});
}

// The texts of all boxes in a fixed order, to be compared as a whole with m_takenBoxes. An entry
// that is typed and then changed back counts as no change.
QStringList TInitialize1Form::boxes() const
{
    return {m_initCycle->text(),   m_numCycles->text(), m_fileName->text(), m_cRate->text(),
            m_gain->currentText(), m_comment->text(),   m_parallelR->text()};
}

// They may be meant for one row or for all.
Result<void> TInitialize1Form::checkBoxes() const
{
    if (boxes() == m_takenBoxes)
        return {};
    return failure("What you have entered under \"Values\" is not in the table yet. Press \"Set this\" or "
                   "\"Set all\" to use it, or click a row to drop it.");
}

void TInitialize1Form::loadRow(const StartRow &row)
{
    // A text that is no whole number becomes 0, and the box limits the rest to its range, so 70000
    // cycles would show as 65534.
    m_initCycle->setValue(row.initCycle.toInt());
    m_numCycles->setValue(row.numCycles.toInt());
    m_fileName->setText(start::withoutExtension(row.testName));
    m_cRate->setText(row.cRate);
    m_gain->setCurrentText(row.gain);
    m_comment->setText(row.comment);
    m_parallelR->setText(row.parallelR);
    // Taken from the boxes and not from the row, as a box may show a value in another form, such
    // as 7 for "007", which must not count as a draft.
    m_takenBoxes = boxes();
}

void TInitialize1Form::setRow(StartRow &row) const
{
    row.initCycle = QString::number(m_initCycle->value());
    row.numCycles = QString::number(m_numCycles->value());
    nameRow(row, m_fileName->text());
    row.cRate = m_cRate->text();
    row.gain = m_gain->currentText();
    row.comment = m_comment->text();
    row.parallelR = m_parallelR->text();
}

// "Set this" passes the current row and 1, "Set all" passes 0 and the number of rows. Without a
// current row `first` is -1: the loop would run from 0 to below 0, so no row is changed.
void TInitialize1Form::setRows(int first, int count)
{
    for (int index = std::max(first, 0); index < first + count; ++index) {
        setRow(m_sheet.rows[index]);
        m_model->refreshRow(index);
    }
    // The draft is in the table now, so checkBoxes() lets OK through again.
    m_takenBoxes = boxes();
}

void TInitialize1Form::enterNames()
{
    // exchange() stores the new number of digits and returns the old one, so the file is written
    // only after a change. If that fails, the names below still use the new number.
    if (std::exchange(InitScreen01Digits, m_digits->value()) != m_digits->value())
        base::orWarn(storeDigits(InitScreen01Digits));
    const QModelIndexList selected = m_grid->selectionModel()->selectedRows();
    if (selected.isEmpty())
        return;
    // selectedRows() promises no order, so the topmost row is searched for. Selected rows 4, 2 and
    // 3 give a top of 2 and a span of three rows.
    const int top = std::ranges::min(selected, {}, &QModelIndex::row).row();
    nameRows(std::span(m_sheet.rows).subspan(top, selected.size()),
             {m_autoName->text(), m_first->value(), InitScreen01Digits, Leads(m_leads->currentIndex()),
              m_conditioning->currentIndex()});
    m_model->refresh(m_model->rowCount());
}

} // namespace

Unit &initialize1Unit()
{
    return slot;
}

void DisplayIt(bool UsePR)
{
    // The channels that are listed already must not lose their resistance to a later start without one.
    const auto *open = slot->window<TInitialize1Form>();
    StartSheet sheet = sheetOfWaitingStarts(UsePR || (open && open->sheet().has(&StartRow::parallelR)));
    // `open` points to the window that is closed next, so its entries have to be copied into the
    // new sheet before that.
    if (open)
        keepEntries(sheet, open->sheet());
    slot->close();
    // With no rows, or no display to show them on, there is nobody to ask, and the pending flag is
    // raised at once.
    if (sheet.rows.empty() || !hasDisplay())
        *base::shared().startPending = records::wordTrue;
    else
        slot->open([&] { return new TInitialize1Form(sheet); }, Qt::NonModal);
}

bool ChanShown(int channel)
{
    const auto *form = slot->window<TInitialize1Form>();
    // If the slot holds no such window, no channel is held back.
    return form && form->sheet().holdsBack(channel);
}

} // namespace engine::dialogs
