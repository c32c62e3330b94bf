#include "editors/canprofile/windows/mainform.h"

#include "editors/canprofile/core/dbcimport.h"
#include "editors/canprofile/core/profilecheck.h"
#include "editors/canprofile/core/profilefile.h"
#include "formats/rootconfig.h"
#include "formula_builder/dialog/formulabuilder.h"
#include "platform/files/files.h"
#include "platform/messages.h"
#include "platform/texts/numbers.h"
#include "widgets/fields/controls.h"
#include "widgets/fields/form.h"
#include "widgets/views/table.h"
#include "widgets/windows/filedialogs.h"
#include "widgets/windows/logout.h"
#include "widgets/windows/longwork.h"

#include <QAbstractItemDelegate>
#include <QCloseEvent>

namespace canedit {
namespace {

using platform::Button;
using platform::Severity;

const QString profileFilter = "CAN Profiles (*.CAN)";

bool isProfile(const QString &path)
{
    return path.endsWith(u".CAN", Qt::CaseInsensitive) && platform::fileExists(path);
}

// A box has no room for hundreds.
QString listed(QStringList names, const QString &separator = ", ")
{
    constexpr qsizetype mostNamed = 20;
    if (const qsizetype more = names.size() - mostNamed; more > 0)
        names = names.first(mostNamed) << QString("and %1 more").arg(more);
    return names.join(separator);
}

QString leftOutText(const DbcSignals &found)
{
    const std::pair<const char *, const QStringList &> reasons[] = {
        {"These signals are left out, since the tester can't read floating-point numbers: %1.",
         found.floatingPoint},
        {"These signals are left out, since the tester hears only frames of eight bytes: %1.", found.unheard},
        {"These signals are left out, since their lines in the file can't be read: %1.", found.unclear},
    };
    QStringList sentences;
    for (const auto &[sentence, names] : reasons) {
        if (!names.isEmpty())
            sentences << QString(sentence).arg(listed(names));
    }
    return sentences.join("\r\n");
}

void tellNamesOutsideFormulas(const SignalRows &rows)
{
    if (const QStringList names = namesOutsideFormulas(rows); !names.isEmpty())
        platform::inform(QString("Formulas can't read these signals: %1. They know only names of letters, "
                                 "digits and \"_\". Plain end conditions work on them.")
                             .arg(names.join(", ")));
}

void tellLostSigns(const SignalRows &rows)
{
    QStringList formulas;
    for (const SignalRow &signal : withoutTheirSign(rows))
        formulas << signal[Signal] + ": " + signedX(signal[Bits].toInt());
    if (!formulas.isEmpty())
        platform::warn(
            "The tester reads these signals without their sign, which it knows only with 8, 16, 32 "
            "and 64 bits. Write this in place of X under \"Calculate\":\r\n"
            + listed(formulas, "\r\n"));
}

void tellWhatBecomesOf(const QString &typed, Column column, const std::optional<QString> &taken)
{
    const auto tell = [&](const char *sentence) {
        platform::notify({.text = QString(sentence).arg(typed, taken.value_or(QString())),
                          .severity = platform::Severity::Warning});
    };
    if (!taken && !typed.trimmed().isEmpty())
        tell("\"%1\" is no whole number. Hexadecimal ones begin with 0x.");
    else if (column == ID && platform::parseInt64(typed) > largestID)
        tell("The ID %1 is too high and became %2. DBC files add 2147483648 to IDs of 29 bits: take that "
             "off.");
}

std::vector<widgets::Column> columnsOf(SignalRows &rows, const std::function<void()> &changed)
{
    struct Look {
        const char *title, *widest;
        QStringList choices;
    };
    const Look looks[ColumnCount] = {
        {"ID", "5368709119", {}},
        {"Signal", "BatteryTemperature", {}},
        {"ByteNum", "", {}},
        {"Bits", "9999", {}},
        {"Bit0", "9999", {}},
        {"Byte order", "Little endian xx", {littleEndian, bigEndian}},
        {"Sign", "Unsigned xx", {isSigned, isUnsigned}},
        {"Calculate", "0.0001*IF(X<2048,X,X-4096)", {}},
        {"Unit", "Unit xx", {}},
        {"Comment", "Mean of all cell temperatures", {}},
        {"Write data", "MAX(VOLT, 4.2)", {}},
    };
    std::vector<widgets::Column> columns;
    for (int n = 0; n < ColumnCount; ++n) {
        const auto column = Column(n);
        widgets::Column &made = columns.emplace_back();
        made.title = looks[n].title;
        made.widest = looks[n].widest;
        made.cell = [&rows, column](int row) { return widgets::Cell(rows[size_t(row)][column]); };
        if (column == WriteData)
            continue;
        made.store = [&rows, column, changed](int row, const QString &text) {
            const std::optional<QString> taken = typedCell(column, text);
            tellWhatBecomesOf(text, column, taken);
            if (!taken)
                return false;
            rows[size_t(row)][column] = *taken;
            changed();
            return true;
        };
        if (!looks[n].choices.isEmpty())
            made.choices = [choices = looks[n].choices](int) { return choices; };
    }
    return columns;
}

} // namespace

TTvkCANEditForm::TTvkCANEditForm(const QString &path)
    : Dialog("TvkCANEditForm", "TvkCAN Edit"),
      m_rootFolder(formats::readIncompleteRootConfig().value_or(formats::RootConfig()).rootFolder),
      m_name(widgets::readOnlyField("ProfileEdit")),
      m_description(widgets::textField("DescriptionEdit")),
      m_model(new widgets::TableModel(columnsOf(m_rows, [this] { Modified = true; }))),
      CANGrid(widgets::tableView("CANGrid", m_model))
{
    setWindowFlags(Qt::Window);
    auto *form = new widgets::Form;
    form->add("Profile:", m_name);
    form->add("Description:", m_description);
    add(form);
    add(CANGrid, 1);
    add(widgets::group("Rows", rowButtons()));
    addButton("OpenBtn", "&Open", [this] { open(); });
    addButton("ImportBtn", "&Import DBC", [this] { importDBC(); });
    addButton("SaveBtn", "&Save", [this] { save(); });
    addButton("CloseBtn", "&Close", [this] { close(); });

    connect(m_description, &QLineEdit::textEdited, this, [this] { Modified = true; });
    connect(CANGrid->selectionModel(), &QItemSelectionModel::currentChanged, this,
            &TTvkCANEditForm::enterCell);
    connect(CANGrid, &QTableView::clicked, this, [this](const QModelIndex &cell) {
        Modified = true;
        editWriteData(cell);
    });
    connect(CANGrid, &QTableView::activated, this, &TTvkCANEditForm::editWriteData);
    showRows(SignalRows(1));
    widgets::showAllColumns(*CANGrid, 12);
    CANGrid->setFocus();
    widgets::closeBeforeLogout(*this, [this] { return Modified; });
    if (isProfile(path))
        ReadProfile(path);
}

QWidget *TTvkCANEditForm::rowButtons()
{
    using widgets::button;
    return widgets::row({
        button("AddBtn", "Add", [this] { insertRow(m_rows.size()); }),
        button("InsertBtn", "Insert", [this] { insertRow(currentRow()); }),
        button("DeleteBtn", "Delete", [this] { deleteRow(); }),
        button("MoveUpBtn", "Move Up", [this] { moveRow(-1); }),
        button("MoveDownBtn", "Move Down", [this] { moveRow(1); }),
        button("OrderBtn", "Order", [this] { order(); }),
        widgets::stretch,
    });
}

void TTvkCANEditForm::open()
{
    if (!mayLose("open another file"))
        return;
    if (const auto path = widgets::chooseFileToOpen(
            this, {.title = "Open", .start = m_rootFolder + "\\CAN", .filters = {profileFilter}}))
        ReadProfile(*path);
}

void TTvkCANEditForm::ReadProfile(const QString &path)
{
    const widgets::OpenedFile opened(path);
    Result<Profile> profile = readProfile(path);
    if (!profile)
        return platform::warn(profile.error());
    m_opened = opened;
    m_name->setText(fileNameOf(path));
    m_description->setText(profile->description);
    showRows(std::move(profile->rows));
    Modified = false;
    if (profile->missing > 0)
        platform::warn(QString("%1 is cut off: %2 of its signals are missing, and shown without a name.")
                           .arg(fileNameOf(path))
                           .arg(profile->missing));
}

void TTvkCANEditForm::importDBC()
{
    if (!mayLose("open another file"))
        return;
    const auto path = widgets::chooseFileToOpen(
        this, {.title = "Import DBC", .filters = {"DBC file (*.dbc)", "All files (*.*)"}});
    if (!path)
        return;
    const Result<QStringList> lines = platform::readLines(*path);
    if (!lines)
        return platform::warn(lines.error());
    const QString name = fileNameOf(*path);
    m_name->setText(name.contains(u'.') ? name.section(u'.', 0, -2) : name);
    DbcSignals found = ImportDBC(*lines);
    Modified = !found.rows.empty();
    showRows(std::move(found.rows));
    const QString leftOut = leftOutText(found);
    if (!leftOut.isEmpty())
        platform::warn(leftOut);
    else if (!Modified)
        platform::warn(name
                       + (found.lacksNodes
                              ? " lacks the line \"BU_:\", below which the messages stand. Add it "
                                "above them, and import the file again."
                              : " has no signals."));
    if (!found.multiplexed.isEmpty())
        platform::warn(
            QString("These signals take turns in their message, and the tester takes whichever was "
                    "sent last for each of them: %1.")
                .arg(listed(found.multiplexed)));
    constexpr size_t many = 10;
    if (m_rows.size() >= many)
        platform::warn(
            QString("The %1 file has %2 signals. Handling of large numbers of signals will decrease the "
                    "performance of the tester program. Please consider to remove not needed signals from "
                    "the list.")
                .arg(name)
                .arg(m_rows.size()));
}

void TTvkCANEditForm::save()
{
    const std::optional<size_t> leftOut = firstLeftOutRow(m_rows);
    if (!runTest() || !mayLeaveOut(leftOut))
        return;
    const auto path = widgets::chooseFileToSave(this, {.title = "Save",
                                                       .start = m_rootFolder + "\\CAN\\" + m_name->text(),
                                                       .filters = {profileFilter},
                                                       .defaultSuffix = "CAN"});
    if (!path || !m_opened.mayReplace(*path))
        return;
    if (const Result<void> written = writeProfile(*path, {m_description->text(), m_rows}); !written)
        return platform::warn(written.error());
    m_opened = widgets::OpenedFile(*path);
    m_name->setText(fileNameOf(*path));
    Modified = leftOut.has_value();
    tellNamesOutsideFormulas(m_rows);
    tellLostSigns(m_rows);
}

bool TTvkCANEditForm::runTest()
{
    bool goesOn = true;
    std::optional<Fault> fault;
    {
        widgets::ProgressBox progress(this, "Testting expressions.....");
        fault = TestExpressions(m_rows, [&](double done) { return goesOn = progress.goOn(done); });
    }
    m_model->refresh(int(m_rows.size()));
    if (!fault)
        return goesOn;
    platform::warn(fault->sentence);
    select(fault->row, fault->column);
    Modified = true;
    return false;
}

bool TTvkCANEditForm::mayLeaveOut(std::optional<size_t> row) const
{
    if (!row)
        return true;
    const QString name = m_rows[*row][Signal];
    return platform::confirmCarefully(
        QString("Row %1 has no ID and ends the profile. Row %2%3 would not be saved, nor what is below it. "
                "Do you want to continue?")
            .arg(profileLength(m_rows) + 1)
            .arg(*row + 1)
            .arg(name.isEmpty() ? QString() : " (" + name + ")"));
}

bool TTvkCANEditForm::mayLose(const QString &whenDoing) const
{
    return !Modified
           || platform::confirmCarefully("The data have been modified and will be lost if you " + whenDoing
                                         + ". Do you want to continue?");
}

void TTvkCANEditForm::closeEvent(QCloseEvent *event)
{
    if (QWidget *editor = CANGrid->indexWidget(CANGrid->currentIndex())) // something is being typed
        Q_EMIT CANGrid->itemDelegate()->commitData(editor);
    event->setAccepted(mayLose("close the application"));
}

void TTvkCANEditForm::insertRow(size_t row)
{
    m_rows.insert(m_rows.begin() + qsizetype(row), SignalRow());
    changed();
    select(row, ID);
}

void TTvkCANEditForm::deleteRow()
{
    const size_t row = currentRow();
    if (m_rows.size() == 1)
        m_rows.front() = {};
    else
        m_rows.erase(m_rows.begin() + qsizetype(row));
    changed();
}

void TTvkCANEditForm::moveRow(int by)
{
    const size_t row = currentRow(), other = row + size_t(by);
    if (other >= m_rows.size()) // also above the first
        return;
    std::swap(m_rows[row], m_rows[other]);
    changed();
    select(other, Column(std::max(0, CANGrid->currentIndex().column())));
}

void TTvkCANEditForm::order()
{
    const SignalRows before = m_rows;
    orderSignals(m_rows);
    if (m_rows != before)
        changed();
}

void TTvkCANEditForm::enterCell(const QModelIndex &cell)
{
    if (!cell.isValid() || cell.column() != ID)
        return;
    proposeSignal(m_rows, size_t(cell.row()));
    m_model->refreshRow(cell.row());
}

void TTvkCANEditForm::editWriteData(const QModelIndex &cell)
{
    if (cell.column() != WriteData)
        return;
    QString &formula = m_rows[size_t(cell.row())][WriteData];
    const auto edited = formulas::editFormula(
        this,
        {.type = formulas::FunctionType::Limit, .tester = {.rootFolder = m_rootFolder}, .formula = formula});
    if (!edited)
        return;
    formula = edited->formula;
    changed();
}

void TTvkCANEditForm::showRows(SignalRows rows)
{
    m_rows = std::move(rows);
    if (m_rows.empty())
        m_rows.resize(1);
    m_model->refresh(int(m_rows.size()));
}

void TTvkCANEditForm::changed()
{
    Modified = true;
    m_model->refresh(int(m_rows.size()));
}

void TTvkCANEditForm::select(size_t row, Column column)
{
    CANGrid->setCurrentIndex(m_model->index(int(row), column));
    CANGrid->setFocus();
}

size_t TTvkCANEditForm::currentRow() const
{
    return size_t(std::max(0, CANGrid->currentIndex().row()));
}

} // namespace canedit
