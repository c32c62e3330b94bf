/*
 * Gathers what a group report needs in one dialog and prints it. InitReport fills the dialog from
 * chosen data files and openSettings from a saved settings file, and both end in showSettings.
 * What is typed into the two main grids goes straight into m_settings, but the notes, the
 * exclusions and the precision stay in their widgets until takeEntries, so that has to run before
 * anything is saved, opened or printed. Printing goes from the checks in PrnBtnClick through
 * makeReport, which copies the entries, and readGroup, which measures the files, to
 * printGroupReport. m_tested and m_settings.cells run in parallel by index.
 */
#include "datamgmt/reports/cellgroup/groupform.h"

#include "datamgmt/core/content/chartkind.h"
#include "datamgmt/core/files/datafilesearch.h"
#include "datamgmt/frame/boxes.h"
#include "datamgmt/reports/cellgroup/grouppages.h"
#include "datamgmt/reports/cellgroup/headerimageform.h"
#include "datamgmt/reports/dialog/reportpart.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/texts/numbers.h"
#include "platform/time/localdates.h"
#include "widgets/fields/controls.h"
#include "widgets/fields/form.h"
#include "widgets/views/table.h"

#include <QCalendarWidget>
#include <QHeaderView>
#include <QPlainTextEdit>

namespace datamgmt {
namespace {

using Settings = GroupSettings;

// The info file is looked up by the label of a row; it holds the pick lists and the path of the
// default logo.
constexpr char reportName[] = "KVEL Report 009", infoFile[] = "KVELReport009.info";

constexpr int anyNumber = std::numeric_limits<int>::min();

// How a row of the common grid gets its value: Image and Date by a click that opens a chooser,
// None from the program alone, the others by typing or picking in the cell.
enum class Entry { None, Image, Text, List, Date, Number, WholeNumber };

// The grid's columns, the click and storeCommon all ask this one function, so they agree on each
// row. A row added to the settings without a case here becomes free text.
Entry entryOf(int commonRow)
{
    switch (commonRow) {
    case Settings::CompanyLogo:
        return Entry::Image;
    case Settings::ReportDate:
    case Settings::Channels:
        return Entry::None;
    case Settings::CellBatteryPack:
    case Settings::Chemistry:
    case Settings::SponsorPart:
    case Settings::Manufacturer:
    case Settings::ProjectEngineer:
    case Settings::EnvironmentalTest:
    case Settings::Connection:
    case Settings::DutyCycle:
        return Entry::List;
    case Settings::DateManufacture:
    case Settings::DateReceipt:
    case Settings::DateONDrain:
    case Settings::DateOFFDrain:
        return Entry::Date;
    case Settings::NumberCells:
        return Entry::WholeNumber;
    case Settings::DischargeDepth:
        return Entry::Number;
    default:
        return Entry::Text;
    }
}

// An empty list is shown as one, too: its entries are added to the info file by hand.
QStringList choicesOf(int commonRow)
{
    // The key is the label shown in the grid, so a changed label no longer finds its list.
    const QStringList entries = infoList(infoFile, Settings::labelOf(commonRow));
    return entries.isEmpty() ? QStringList(QString()) : entries;
}

// What rounds to nothing would divide by zero.
double usableMass(double mass)
{
    // Half of the last place of the three decimals that massText shows. 0.0004 would read 0.000
    // and becomes 1, while 0.0006 stays as it is and reads 0.001. Because of std::abs a tiny
    // negative mass becomes 1 as well.
    return std::abs(mass) < 0.0005 ? 1 : mass;
}

// All that belongs to the cells of `present`.
void keepCells(Settings &opened, const Settings &present)
{
    // Called when the user takes the general settings of a file but not its cells. The notes and
    // exclusions speak of particular cells, so they stay with them.
    opened.cells = present.cells;
    opened.notes = present.notes;
    opened.exclusions = present.exclusions;
    // InitReport derives these four when it reads the cells, so they would describe other cells if
    // they came from the opened file.
    for (const int row :
         {Settings::ReportDate, Settings::SystemID, Settings::NumberCells, Settings::Channels})
        opened.common[size_t(row)] = present.common[size_t(row)];
}

std::optional<double> measureOf(const QString &text)
{
    return widgets::typedNumber(text);
}

} // namespace

TKVELReport009::TKVELReport009(Shell &shell, bool UseDataFilePositiveMass, QWidget *parent)
    : Dialog("KVELReport009", "KVELReport009", parent),
      m_shell(shell),
      UseDataFilePositiveMass(UseDataFilePositiveMass)
{
    // The grids have to exist before the layout below takes them in.
    m_commonGrid = makeCommonGrid();
    m_cellGrid = makeCellGrid();
    m_scaleGrid = scaleView(m_settings.scaling);
    auto *left = widgets::group("Common data", m_commonGrid);
    auto *right = widgets::column({widgets::group("Cell data", m_cellGrid), makeOptions(),
                                   widgets::group("Scaling and precission", m_scaleGrid)});
    add(widgets::row({left, right}), 1);

    setEnterButton(addButton("PrnBtn", "Print", [this] { PrnBtnClick(); }));
    addButton("SaveBtn", "Save", [this] { SaveBtnClick(); });
    addButton("OpenBtn", "Open", [this] { openSettings(); });
    setEscapeButton(addButton(
        "CancelBtn", "Cancel", [this] { reject(); }, QDialogButtonBox::RejectRole));
}

QTableView *TKVELReport009::makeCommonGrid()
{
    auto *model = new widgets::TableModel(
        {{.title = "Field", .cell = [](int row) { return Settings::labelOf(row); }},
         {.title = "Data",
          .cell = [this](int row) { return m_settings.common[size_t(row)]; },
          .store = [this](int row, const QString &text) { return storeCommon(row, text); },
          .choices = choicesOf,
          .hasChoices = [](int row) { return entryOf(row) == Entry::List; },
          .widest = "A project engineer",
          .isEditable =
              [](int row) {
                  // Images and dates are set through CommonGridClick, and the None rows are filled
                  // in by InitReport, so none of these opens an editor.
                  const Entry entry = entryOf(row);
                  return entry != Entry::None && entry != Entry::Image && entry != Entry::Date;
              }}});
    model->refresh(Settings::commonRows);
    QTableView *view = widgets::tableView("CommonGrid", model);
    widgets::showAllColumns(*view, 20);
    // Only the data column reacts; a click on the name of a field does nothing.
    connect(view, &QTableView::clicked, this, [this](const QModelIndex &index) {
        if (index.column() == 1)
            CommonGridClick(index.row());
    });
    return view;
}

QTableView *TKVELReport009::makeCellGrid()
{
    // Looked up by column number, so the order has to follow the columns of Settings::Cell, and
    // there must be a title for each of them.
    const QStringList titles = {
        "Channel",     "Name",       "Serial",      "Pre-Height",  "Pre-Width", "Pre-Thick.", "Pre-Weight",
        "Post-Height", "Post-Width", "Post-Thick.", "Post-Weight", "Resistor",  "",           "P.A. Mass(g)"};
    std::vector<widgets::Column> columns;
    for (int column = 0; column < Settings::cellColumns; ++column) {
        // Channel, name, resistor and path come from the data file and can't be edited here. The
        // serial, the eight dimensions and weights and the mass are entered by hand.
        const bool isEdited =
            column == Settings::Mass || (column >= Settings::Serial && column <= Settings::Post_Weight);
        columns.push_back(
            {.title = titles[column],
             .cell = [this, column](int row) { return m_settings.cells[size_t(row)][size_t(column)]; },
             .store = isEdited ? std::function([this, column](int row, const QString &text) {
                 return storeCell(row, column, text);
             })
                               : nullptr,
             .widest = column == Settings::Name ? "A cell of lot 7" : "000.000"});
    }
    QTableView *view = widgets::tableView("CellGrid", new widgets::TableModel(std::move(columns)));
    // The path stays in the row, where readCells brings it up to date, but it is of no use to the
    // reader of the grid.
    view->setColumnHidden(Settings::FName, true);
    view->setMinimumHeight(view->verticalHeader()->defaultSectionSize() * 6);
    return view;
}

QWidget *TKVELReport009::makeOptions()
{
    m_VCOGrid = VCOView(m_settings.VCOs);
    m_usesPrecision = widgets::checkBox("PrecisionBox", "Use custom precision");
    m_usesPrecision->setToolTip("compared voltage values will be formatted to selected decimal places");
    m_precision = widgets::spinBox("PrecEdit", 0, 6, 3);
    m_sample = widgets::label("PrecLbl");
    connect(m_usesPrecision, &QCheckBox::toggled, this, [this] { showPrecision(); });
    connect(m_precision, &QSpinBox::valueChanged, this, [this] { showPrecision(); });
    // Neither signal has fired yet, so without this call the decimals and the sample would be
    // visible although the box is not checked.
    showPrecision();
    m_notes = new QPlainTextEdit;
    m_notes->setObjectName("TestNotesMemo");
    // Tab moves on to the next field instead of writing a tab into the notes.
    m_notes->setTabChangesFocus(true);
    auto *exclusions = new widgets::Form;
    m_exclusions = exclusions->add("Valid Inital Exclusions", widgets::textField("VIXEdit"));
    auto *precision = widgets::column({m_usesPrecision, m_precision, m_sample, widgets::stretch});
    return widgets::row({widgets::group("[VCO] Options", widgets::row({m_VCOGrid, precision})),
                         widgets::group("Test notes", widgets::column({m_notes, exclusions}))});
}

// Shows at once what the chosen number of decimals does to a voltage: with 3 the second line reads
// 1.499, with 2 it reads 1.5. The mask has six optional places because the spin box goes up to 6.
void TKVELReport009::showPrecision()
{
    constexpr double sample = 1.499455409;
    const bool isUsed = m_usesPrecision->isChecked();
    m_precision->setVisible(isUsed);
    m_sample->setVisible(isUsed);
    m_sample->setText("V: 1.499455409\n"
                      + platform::formatMask(u"V: 0.######", roundedVoltage(sample, m_precision->value())));
}

// Rows of another kind are edited in the cell itself, so a click on them needs nothing here.
void TKVELReport009::CommonGridClick(int row)
{
    if (entryOf(row) == Entry::Image)
        chooseImage();
    else if (entryOf(row) == Entry::Date)
        chooseDate(row);
}

void TKVELReport009::chooseImage()
{
    // ImagePath is static and outlives each form. Without this an emptied field would open with
    // the image chosen before.
    if (m_settings.common[Settings::CompanyLogo].isEmpty())
        TImageForm::ImagePath.clear();
    TImageForm form(this);
    runModal(form);
    // Taken over however the form was closed. The grid shows the bare file name, while CheckLogo
    // and the printing use the full path kept in ImagePath.
    m_settings.ImagePath = TImageForm::ImagePath;
    m_settings.common[Settings::CompanyLogo] = platform::fileNameOf(m_settings.ImagePath);
    refresh(*m_commonGrid);
}

// Returns while the calendar is still open; the date is stored later, when a day is activated. The
// popup deletes itself on closing, so no pointer to it is kept.
void TKVELReport009::chooseDate(int row)
{
    auto *calendar = new QCalendarWidget(this);
    calendar->setObjectName("MonthCalendar");
    calendar->setWindowFlags(Qt::Popup);
    calendar->setAttribute(Qt::WA_DeleteOnClose);
    // A text that is no date in the short format, an empty one included, leaves the calendar at
    // its own default day.
    const QDate date = QLocale().toDate(m_settings.common[size_t(row)], platform::shortDateFormat());
    if (date.isValid())
        calendar->setSelectedDate(date);
    // Captures row and calendar by value, because this function has long returned when a day is
    // chosen.
    connect(calendar, &QCalendarWidget::activated, this, [=, this](QDate day) {
        m_settings.common[size_t(row)] = platform::dateText(day);
        refresh(*m_commonGrid);
        calendar->close();
    });
    const QRect cell = m_commonGrid->visualRect(m_commonGrid->model()->index(row, 1));
    // Above the last rows, so that it stays on the screen.
    const int above = row >= Settings::DateONDrain ? calendar->sizeHint().height() + cell.height() : 0;
    // The starting point is the lower edge of the cell. A calendar 200 high over a cell 24 high is
    // moved up by 224, so that it ends where the cell begins and doesn't cover it.
    calendar->move(m_commonGrid->viewport()->mapToGlobal(cell.bottomLeft()) - QPoint(0, above));
    calendar->show();
    calendar->setFocus();
}

bool TKVELReport009::storeCommon(int row, const QString &text)
{
    // Numbers pass through a check that may refuse them; other rows are stored as they were typed.
    const std::optional<QString> entry = entryOf(row) == Entry::Number ? numberEntry(text)
                                         : entryOf(row) == Entry::WholeNumber
                                             ? wholeNumberEntry(text, anyNumber)
                                             : text;
    // A refused entry leaves the old text in place, and the result tells the grid so.
    if (entry)
        m_settings.common[size_t(row)] = *entry;
    return entry.has_value();
}

bool TKVELReport009::storeCell(int row, int column, const QString &text)
{
    // The serial is the one whole number among the editable columns; makeReport reads it back with
    // toInt.
    const std::optional<QString> entry =
        column == Settings::Serial ? wholeNumberEntry(text, anyNumber) : numberEntry(text);
    if (entry)
        m_settings.cells[size_t(row)][size_t(column)] = *entry;
    return entry.has_value();
}

std::optional<TestedCells> TKVELReport009::readHeads(const QStringList &files)
{
    return loadRecord<TestedCells>(parentWidget(), files, readTestedCells);
}

// Without masses from the data files each cell starts at 1.000, which makes its specific capacity
// equal to its capacity until somebody types a mass. makeReport compares the grid with this very
// text, so both have to go on using the same format.
QString TKVELReport009::massText(const TestedCell &cell) const
{
    return platform::formatFixed(UseDataFilePositiveMass ? usableMass(cell.Mass) : 1, 3);
}

// Builds one row for each tested cell, in the same order as m_tested. When nothing can be read it
// returns before it has changed anything.
bool TKVELReport009::InitReport(const QStringList &files)
{
    const std::optional<TestedCells> tested = readHeads(files);
    if (!tested)
        return false;
    m_tested = tested->cells;
    m_settings.cells.clear();
    for (const TestedCell &cell : m_tested) {
        // The serial and the measures are not set here; they wait for the user.
        Settings::Cell row;
        row[Settings::Chan] = QString::number(cell.Chan);
        row[Settings::Name] = cell.Name;
        row[Settings::Resistor] = cell.Resistor ? platform::formatFixed(*cell.Resistor, 3) : QString();
        row[Settings::FName] = cell.FName;
        row[Settings::Mass] = massText(cell);
        m_settings.cells.push_back(std::move(row));
    }
    // The first entry under the logo's label is the default image. If there is no such file, the
    // image last used in this run stays.
    const QString logo = infoList(infoFile, Settings::labelOf(Settings::CompanyLogo)).value(0);
    if (platform::fileExists(logo))
        TImageForm::ImagePath = logo;
    m_settings.ImagePath = TImageForm::ImagePath;
    m_settings.common[Settings::CompanyLogo] = platform::fileNameOf(m_settings.ImagePath);
    m_settings.common[Settings::ReportDate] = platform::dateText(QDate::currentDate());
    m_settings.common[Settings::SystemID] = tested->SystemID;
    // Counts the readable cells alone, though the grid lists the others too.
    m_settings.common[Settings::NumberCells] =
        QString::number(std::ranges::count(m_tested, true, &TestedCell::isReadable));
    m_settings.common[Settings::Channels] = tested->Channels;
    showSettings();
    return true;
}

bool TKVELReport009::openSettings()
{
    const std::optional<QString> path = settingsFile().choose(this);
    if (!path)
        return false;
    const Result<QStringList> lines = platform::readLines(*path);
    if (!orComplain(lines))
        return false;
    // Comes before the copy, because keepCells may carry the notes and exclusions over, and these
    // are still in their widgets.
    takeEntries();
    // The lines are applied to a copy of the present settings, so cancelling the question below
    // leaves m_settings as it was, and what the lines don't set keeps its present value.
    Settings opened = m_settings;
    takeLines(opened, *lines);
    const platform::Button answer = chooseFilesOfSettings(
        opened.files(), m_settings.files(), "the chosen cells, what was entered for them and the notes");
    if (answer == platform::Button::Cancel)
        return false;
    // Yes takes the cells of the file, Cancel has already returned, and any other answer keeps the
    // present cells.
    const bool takesCells = answer == platform::Button::Yes;
    if (!takesCells)
        keepCells(opened, m_settings);
    // Assigned into the same object, so the lambdas of the grids, which go through this dialog,
    // see the new values at the next refresh.
    m_settings = std::move(opened);
    TImageForm::ImagePath = m_settings.ImagePath;
    // Cells that were kept still match m_tested, so only new ones need their files read.
    if (takesCells)
        readCells();
    showSettings();
    return true;
}

void TKVELReport009::readCells()
{
    for (Settings::Cell &cell : m_settings.cells)
        cell[Settings::FName] = currentPath(cell[Settings::FName]);
    // The cells whose files are gone keep what was measured by hand.
    const std::optional<TestedCells> tested = readHeads(m_settings.files());
    // One empty entry for each cell, so that makeReport can index m_tested even if no file could
    // be read.
    m_tested.assign(m_settings.cells.size(), {});
    if (tested)
        m_tested = tested->cells;
    // The masses from the settings file stand if masses aren't taken from the data files or if the
    // reading failed.
    for (size_t i = 0; UseDataFilePositiveMass && tested && i < m_tested.size(); ++i)
        m_settings.cells[i][Settings::Mass] = massText(m_tested[i]);
}

void TKVELReport009::showSettings()
{
    refresh(*m_commonGrid);
    // The number of cells may have changed, so this model is told its new row count; the other
    // grids are just repainted with what they have.
    static_cast<widgets::TableModel *>(m_cellGrid->model())->refresh(int(m_settings.cells.size()));
    refresh(*m_VCOGrid);
    refresh(*m_scaleGrid);
    m_notes->setPlainText(m_settings.notes);
    m_exclusions->setText(m_settings.exclusions);
}

// The counterpart of showSettings for the fields that have no store function. With the box
// unchecked, decimals is empty, which stands for voltages compared without rounding.
void TKVELReport009::takeEntries()
{
    finishEditing(*this);
    m_settings.notes = m_notes->toPlainText();
    m_settings.exclusions = m_exclusions->text();
    m_settings.decimals = m_usesPrecision->isChecked() ? std::optional(m_precision->value()) : std::nullopt;
}

void TKVELReport009::SaveBtnClick()
{
    takeEntries();
    // Without cells there is no first name to take, and cells[0] would be out of range.
    const QString name = m_settings.cells.empty() ? QString() : m_settings.cells[0][Settings::Name];
    settingsFile().save(this, name, linesOf(m_settings));
}

// Accepts an existing file that ends in .bmp, in capitals or not. Otherwise the message tells
// apart an empty path, a file of another kind and a file that isn't there.
bool TKVELReport009::CheckLogo() const
{
    const QString &path = m_settings.ImagePath;
    const bool isThere = platform::fileExists(path);
    if (isThere && platform::extensionOf(path).compare(".bmp", Qt::CaseInsensitive) == 0)
        return true;
    tell(path.isEmpty() ? "Invalid image path.\nImage path can not be empty!\n"
                          "Click the field beside \"Company Logo\" to choose one."
         : isThere      ? QString("The header image must be a bitmap (.bmp), which %1 is not.").arg(path)
                        : QString("Image file[%1], does not found!").arg(path),
         platform::Severity::Warning);
    return false;
}

// Takes a copy of the settings and turns the texts of the grid into numbers. Returns nothing,
// after a message, as soon as one mass isn't a number. The measured part of each cell stays empty
// for PrnBtnClick to fill.
std::optional<GroupReport> TKVELReport009::makeReport()
{
    GroupReport report{.settings = m_settings, .VCOs = m_settings.VCOs.values()};
    // Rounded here once, so the report's headings show the same voltages that readGroup compares
    // with.
    for (double &VCO : report.VCOs)
        VCO = roundedVoltage(VCO, m_settings.decimals);
    AutoColors colors;
    colors.next(); // the first cell has the second colour
    for (size_t i = 0; i < m_settings.cells.size(); ++i) {
        const Settings::Cell &row = m_settings.cells[i];
        // Each post column lies four behind its pre column, as the titles show: Pre-Height is
        // column 3, Post-Height 7. Moving a column breaks this.
        const auto measure = [&row](int pre) {
            return GroupReport::Cell::Measure{measureOf(row[size_t(pre)]), measureOf(row[size_t(pre) + 4])};
        };
        GroupReport::Cell cell{.Chan = row[Settings::Chan].toInt(),
                               .Serial = row[Settings::Serial].toInt(),
                               .Height = measure(Settings::Pre_Height),
                               .Width = measure(Settings::Pre_Width),
                               .Thick = measure(Settings::Pre_Thick),
                               .Weight = measure(Settings::Pre_Weight),
                               .Resistor = m_tested[i].Resistor,
                               .Color = printing::TColor(colors.next())};
        // The grid shows it rounded, until somebody types another.
        const bool isOfFile = UseDataFilePositiveMass && row[Settings::Mass] == massText(m_tested[i]);
        // A file mass of 12.34567 is shown as 12.346. As long as that text is unchanged the full
        // value is used, otherwise what was typed.
        const std::optional<double> mass =
            isOfFile ? m_tested[i].Mass : widgets::typedNumber(row[Settings::Mass]);
        if (!mass) {
            tell("Invalid Positive Active Mass encountered!", platform::Severity::Error);
            return {};
        }
        // A typed 0 becomes 1 here, so the specific capacities can be divided by the mass.
        cell.PAMass = usableMass(*mass);
        report.cells.push_back(std::move(cell));
    }
    return report;
}

// The quick checks and the masses come first, so that a missing logo or a mistyped number is
// reported before the data files are read.
void TKVELReport009::PrnBtnClick()
{
    takeEntries();
    if (!CheckLogo())
        return;
    if (m_settings.cells.empty() || m_settings.cells[0][Settings::Name].isEmpty())
        return tell("Invalid value in \"Cell Data\" grid, Name = \"EMPTY!\"", platform::Severity::Warning);
    // Only a question, since the title page, the notes, the curves over time and the dimensions
    // are printed without voltages too.
    if (m_settings.VCOs.values().empty()
        && !confirm("VCO grid has no data! this may result in incomplete report generated.\n"
                    "Would you like to continue?"))
        return;
    std::optional<GroupReport> report = makeReport();
    if (!report)
        return;
    // The same list as in the report, in the same order: entry i of atVCO belongs to
    // report.VCOs[i].
    const GroupOptions options{.VCOs = report->VCOs, .decimals = m_settings.decimals};
    using Cells = std::vector<std::optional<MeasuredCell>>;
    std::optional<Cells> measured = loadRecord<Cells>(
        this, m_settings.files(), [&](ReportReading &reading) { return readGroup(reading, options); });
    if (!measured)
        return;
    // Matched by position: readGroup gives one entry for each file, and the report's cells follow
    // the rows these files come from. A file that couldn't be read leaves its cell without
    // measurements.
    for (size_t i = 0; i < report->cells.size(); ++i)
        report->cells[i].measured = std::move((*measured)[i]);
    // An image that can't be read by now becomes a null image and doesn't stop the printing.
    report->logo = QImage::fromData(platform::readFile(m_settings.ImagePath).value_or(QByteArray()));
    printReport({.title = reportName, .parent = this}, [&](printing::TMWPrintObject &Prn) -> Result<void> {
        printGroupReport(*report, Prn);
        return {};
    });
}

} // namespace datamgmt
