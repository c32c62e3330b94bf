/*
 * Shows the procedure names in a table, with descriptions read on demand, and lets the operator
 * choose one by click, typed letters or typed name. These ways meet in chooseRow(), which moves
 * the table's selection and then fills ProcEdit, whose text is the choice that chosen() returns
 * and chosenChanged reports. Letters typed in the table wait on a timer, so that a scanner's burst
 * that begins no listed name can be dropped before it changes the choice. setNames() fills the
 * list and decides between table and typed entry.
 */
#include "frontend/start/dialog/procedurelist.h"

#include "frontend/start/rules/folders.h"
#include "frontend/startup/files/procedurechecks.h"
#include "frontend/startup/operator/alerts.h"
#include "frontend/startup/state/state.h"
#include "platform/files/paths.h"
#include "widgets/fields/controls.h"
#include "widgets/fields/scans/scanner.h"
#include "widgets/views/table.h"

#include <QHeaderView>
#include <QKeyEvent>
#include <QScopedValueRollback>
#include <QVBoxLayout>

namespace frontend::start {

// A description is read when it is first shown: a laboratory may have thousands of procedures.
class ProcedureModel final : public QAbstractTableModel
{
public:
    enum Column { Name, Description, ColumnCount };
    using QAbstractTableModel::QAbstractTableModel;

    const QStringList &names() const { return m_names; }

    // The cache is keyed by row number, so it has to go with the old names: kept, it would show
    // the old row 3's description beside the new name in row 3. The reset also makes the table
    // drop its selection.
    void setNames(const QStringList &names)
    {
        beginResetModel();
        m_names = names;
        m_descriptions.clear();
        endResetModel();
    }

    // A regime gets the fixed banner and no file is read for it. For a procedure the first request
    // reads the file and later ones take the kept text, so a file changed meanwhile shows its old
    // description until setNames().
    QString description(int row) const
    {
        const QString &name = m_names.at(row);
        if (name.endsWith(regimeExtension, Qt::CaseInsensitive))
            return "REGIME FILE  REGIME FILE  REGIME FILE  REGIME FILE  REGIME FILE  REGIME FILE";
        if (!m_descriptions.contains(row))
            m_descriptions[row] = ReadProcDescriptionText(inProcedureFolder(name));
        return m_descriptions[row];
    }

    int rowCount(const QModelIndex &parent = {}) const override
    {
        return parent.isValid() ? 0 : int(m_names.size());
    }
    int columnCount(const QModelIndex &parent) const override { return parent.isValid() ? 0 : ColumnCount; }

    // The tooltip repeats the cell's text, so that a description cut off by the column can still
    // be read.
    QVariant data(const QModelIndex &index, int role) const override
    {
        if (!index.isValid() || (role != Qt::DisplayRole && role != Qt::ToolTipRole))
            return {};
        return index.column() == Name ? m_names.at(index.row()) : description(index.row());
    }

    QVariant headerData(int section, Qt::Orientation orientation, int role) const override
    {
        if (orientation == Qt::Horizontal && role == Qt::DisplayRole)
            return QString(section == Name ? "Procedure" : "Description");
        const bool isWidest = role == widgets::TableModel::WidestRole && section == Name;
        return isWidest ? QString("Formation of a pouch cell.000") : QVariant();
    }

private:
    QStringList m_names;
    mutable QHash<int, QString> m_descriptions;
};

namespace {

// Without a focus policy neither Tab nor a click can bring the keyboard into these fields.
QLineEdit *shownText(const QString &name)
{
    QLineEdit *field = widgets::readOnlyField(name);
    field->setFocusPolicy(Qt::NoFocus);
    return field;
}

} // namespace

ProcedureList::ProcedureList()
    : m_model(new ProcedureModel(this)),
      ProcGrid(widgets::tableView("ProcGrid", m_model)),
      ManProcNameEdit(widgets::textField("ManProcNameEdit"))
{
    ProcGrid->setSelectionBehavior(QAbstractItemView::SelectRows);
    ProcGrid->setShowGrid(false);
    ProcGrid->horizontalHeader()->setStretchLastSection(true);
    ProcGrid->horizontalHeader()->setDefaultAlignment(Qt::AlignLeft | Qt::AlignVCenter);
    // The filter sees the keys before the table does, so the table's own keyboard search doesn't
    // compete with m_letters.
    ProcGrid->installEventFilter(this);
    m_manualEntry =
        widgets::column({widgets::label("ManProcNameEditLabel", "Enter procedure name and hit enter"),
                         ManProcNameEdit, widgets::stretch});
    SysIDEdit = m_form->add("System ID", shownText("SysIDEdit"));
    ProcEdit = m_form->add("Selected procedure", shownText("ProcEdit"));

    auto *layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    layout->addWidget(ProcGrid, 1);
    layout->addWidget(m_manualEntry, 1);
    layout->addWidget(m_form);

    // Clearing the selection also sends this signal, with nothing selected; unmark() relies on
    // that not choosing a row.
    connect(ProcGrid->selectionModel(), &QItemSelectionModel::selectionChanged, this,
            [this](const QItemSelection &selected) {
                if (!selected.isEmpty())
                    chooseRow(selected.first().top());
            });
    connect(ManProcNameEdit, &QLineEdit::returnPressed, this, &ProcedureList::chooseTypedName);
    // Choosing the same procedure again leaves the text as it is and sends no chosenChanged, only
    // rowChosen.
    connect(ProcEdit, &QLineEdit::textChanged, this, &ProcedureList::chosenChanged);
    m_letterTimer.setSingleShot(true);
    m_letterTimer.callOnTimeout(this, &ProcedureList::searchTypedLetters);
}

void ProcedureList::setNames(const QStringList &names)
{
    // The names come first, as chooseNone() sets the current index within the new list.
    m_model->setNames(names);
    chooseNone();
    SysIDEdit->setText(platform::fileNameOf(paths().SysPath));
    ManProcNameEdit->clear();
    // Equal to the emptied field, so takeTypedName() sees nothing newly typed.
    m_typedAtChoice.clear();

    const bool typedOnly = settings().ManProcEntry == 1;
    ProcGrid->setHidden(typedOnly);
    m_manualEntry->setVisible(typedOnly);
    setFocusProxy(typedOnly ? static_cast<QWidget *>(ManProcNameEdit) : ProcGrid);
}

void ProcedureList::setLocked(bool locked)
{
    m_locked = locked;
    ProcGrid->setDisabled(locked);
    ManProcNameEdit->setDisabled(locked);
}

bool ProcedureList::lists(const QString &name) const
{
    return m_model->names().contains(name, Qt::CaseInsensitive);
}

// The first match wins. A locked list can be changed this way too, since disabling the table only
// stops the operator's input.
bool ProcedureList::choose(const QString &name)
{
    const QStringList &names = m_model->names();
    const auto found = std::ranges::find_if(
        names, [&](const QString &listed) { return listed.compare(name, Qt::CaseInsensitive) == 0; });
    if (found != names.end())
        chooseRow(int(found - names.begin()));
    return found != names.end();
}

// The keys start at the first row, which doesn't look chosen.
void ProcedureList::chooseNone()
{
    m_letters.clear();
    unmark();
}

// Leaves m_letters alone, unlike chooseNone(), so that a search without a match can go on with
// further letters.
void ProcedureList::unmark()
{
    ProcGrid->selectionModel()->setCurrentIndex(m_model->index(0, 0), QItemSelectionModel::Clear);
    ProcEdit->clear();
}

QString ProcedureList::chosen() const
{
    return ProcEdit->text();
}

// Takes two passes for a row that isn't selected yet: the first only makes it current, then the
// selectionChanged handler calls again with the same row, which now passes the test and is
// recorded. A row already selected is recorded at once.
void ProcedureList::chooseRow(int row)
{
    // A new selection leads here again.
    if (!ProcGrid->selectionModel()->isRowSelected(row))
        return ProcGrid->setCurrentIndex(m_model->index(row, 0));
    if (!m_isSearching)
        m_letters.clear(); // what is typed next is another name
    m_typedAtChoice = ManProcNameEdit->text();
    ProcEdit->setText(m_model->names().at(row));
    Q_EMIT rowChosen(m_model->description(row));
}

// Looks the name up only if the field differs from its text at the last choice. With "ABC" typed
// and another procedure scanned afterwards, the field still equals m_typedAtChoice, so "ABC" isn't
// looked up and the scanned choice stands.
bool ProcedureList::takeTypedName()
{
    return isLocked() || ManProcNameEdit->text() == m_typedAtChoice || chooseTypedName();
}

bool ProcedureList::chooseTypedName()
{
    const bool exists = choose(ManProcNameEdit->text().trimmed() + procedureExtension);
    if (!exists)
        alert("The entered procedure does not exist.");
    return exists;
}

// Letters wait for a moment, since they may turn out to be a scanner's.
bool ProcedureList::eventFilter(QObject *, QEvent *event)
{
    // Waiting letters are settled before the focus moves on, not when the timer fires later.
    if (event->type() == QEvent::FocusOut)
        finishSearch();
    if (event->type() == QEvent::FocusIn)
        m_letters.clear();
    if (event->type() != QEvent::KeyPress)
        return false;
    const auto *key = static_cast<QKeyEvent *>(event);
    // Keys that the letter search declines go on to the table; those it takes end here.
    if (!m_letters.add(*key, m_model->names()))
        return false;
    // It is held down, unless it came at once behind an equal letter.
    if (key->isAutoRepeat() && !m_letterTimer.isActive())
        search();
    else
        m_letterTimer.start(widgets::ScannerKeys::slowKeyMs);
    return true;
}

// With "AB12" typed so far, the keys "12" are sought if a listed name begins with "AB12", even if
// none begins with "12". Empty keys are sought as soon as the list has a name.
bool ProcedureList::isSought(const QString &keys) const
{
    const QString typed = ProcGrid->isHidden() ? ManProcNameEdit->text().trimmed() : m_letters.text();
    return std::ranges::any_of(m_model->names(), [&](const QString &name) {
        return name.startsWith(keys, Qt::CaseInsensitive)
               || (typed.endsWith(keys) && name.startsWith(typed, Qt::CaseInsensitive));
    });
}

void ProcedureList::finishSearch()
{
    if (m_letterTimer.isActive())
        searchTypedLetters();
}

// Also called by finishSearch() ahead of the timeout, hence the stop. Letters that pass for
// scanned and aren't sought are dropped and leave the choice as it was.
void ProcedureList::searchTypedLetters()
{
    m_letterTimer.stop();
    if (m_letters.isScanned(widgets::ScannerKeys::quietMs) && !isSought(m_letters.text()))
        m_letters.clear();
    else
        search();
}

void ProcedureList::search()
{
    if (m_letters.text().isEmpty())
        return;
    // While this is set, chooseRow() keeps the letters, so that the next one extends the same
    // name.
    const QScopedValueRollback searching(m_isSearching, true);
    const int row = m_letters.rowFrom(ProcGrid->currentIndex().row(), m_model->names());
    // No match removes the present choice; a row found while fits() is false changes nothing.
    if (row < 0)
        unmark();
    else if (m_letters.fits())
        chooseRow(row);
}

} // namespace frontend::start
