/*
 * Shows one formation tray: a small grid of facts on top, and below it a tile for each place,
 * coloured by grade. A tray comes from the file dialog, from a barcode file or from a scanned
 * label; each way leads through load(), which fills m_tray, and then ShowTray(), which derives
 * m_places and the size of both grids from it. The cells and tiles are not stored: callbacks work
 * them out from m_tray and m_places when the views ask. So whoever changes m_tray has to see that
 * ShowTray() follows.
 */
#include "utilities/statustray/windows/statustrayform.h"

#include "platform/files/paths.h"
#include "platform/messages.h"
#include "platform/texts/text.h"
#include "platform/time/datetime.h"
#include "widgets/fields/controls.h"
#include "widgets/fields/scans/scaninput.h"
#include "widgets/views/table.h"
#include "widgets/views/tilegrid.h"
#include "widgets/windows/filedialogs.h"

#include <QHeaderView>
#include <QLabel>
#include <QMenuBar>
#include <QTimer>
#include <QVBoxLayout>

namespace statustray {
namespace {

constexpr char title[] = "Trevik View Formation Tray";
constexpr char trayFilter[] = "Trevik Tray File (*.Tray.*)",
               barcodeFilter[] = "Trevik Tray Barcode File (*.Tray_BC)", allFiles[] = "All files (*.*)";

// The operator stands behind the manufacturing code.
constexpr QLatin1StringView operatorMark("Operator: ");

// Without the mark, indexOf() gives -1 and left(-1) returns the whole text, so nothing is lost.
QString beforeOperator(const QString &text)
{
    return text.left(text.indexOf(operatorMark));
}

// "X7 Operator: 12" gives "12" here and "X7 " in beforeOperator(). A text without the mark comes
// back whole from both.
QString operatorIn(const QString &text)
{
    const qsizetype mark = text.indexOf(operatorMark);
    return mark < 0 ? text : text.sliced(mark + operatorMark.size());
}

using Row = std::array<QString, 4>;

// Always five rows of caption, value, caption, value. A location of 0 and an end time of 1 or less
// count as not set and leave their cells blank.
std::array<Row, 5> infoOf(const TrayResult &tray)
{
    const int location = tray.FormFileHdr.TrayNo;
    const platform::DateTime ended = tray.FormFileHdr.EndDateTime;
    return {Row{"System ID", tray.SystemID, "Cell type", tray.CellType},
            {"Location", location ? QString::number(location) : "", "Operator", operatorIn(tray.MfgCode)},
            {"End time", ended > 1 ? platform::formatDateTime(u"MM.dd.yyyy / hh:mm", ended) : "",
             "Manufacturing code", beforeOperator(tray.MfgCode)},
            {"File name", trayNameOf(tray.FName), "Comment", beforeOperator(tray.Comment)},
            {"Procedure", tray.ProcName, "Location", tray.LocationString}};
}

// A failed cell is red whatever its grade. Red is also the colour of a grade outside -1 to 5, so
// red alone doesn't prove a failure.
QColor colorOf(const TrayCell &cell)
{
    if (cell.isFailed())
        return Qt::red;
    switch (cell.FormCellData.L1.Grade) {
    case -1:
        return Qt::white;
    case 0:
        return {192, 192, 192};
    case 1:
        return {0, 128, 128};
    case 2:
        return Qt::yellow;
    case 3:
        return Qt::green;
    case 4:
        return Qt::blue;
    case 5:
        return {0, 0, 128};
    default:
        return Qt::red;
    }
}

} // namespace

TStatusTrayForm::TStatusTrayForm()
{
    constexpr QSize tileSize(96, 64);
    setObjectName("StatusTrayForm");
    setWindowTitle(title);
    makeMenu();

    std::vector<widgets::Column> columns;
    for (size_t column = 0; column < std::tuple_size_v<Row>; ++column) {
        // Columns 0 and 2 hold the captions and are tinted like buttons; the values in 1 and 3 get
        // an invalid colour, which sets no ground.
        const QColor ground = column % 2 == 0 ? palette().color(QPalette::Button) : QColor();
        // Column and ground are captured by value because they change with the loop. m_tray is
        // read at each call, so a refresh of the model is enough to show another tray.
        columns.push_back({.title = {}, .cell = [this, column, ground](int row) {
                               return widgets::Cell(infoOf(m_tray)[size_t(row)][column], {}, ground);
                           }});
    }
    m_info = new widgets::TableModel(std::move(columns));
    InfoGrid = widgets::tableView("InfoGrid", m_info);
    InfoGrid->horizontalHeader()->hide();
    InfoGrid->horizontalHeader()->setStretchLastSection(true);
    Grid = new widgets::TileGrid(
        "Grid", 0, [this](int place) { return tileOf(place); }, Qt::AlignHCenter);
    Grid->setTileSize(tileSize);
    Grid->setSelectionMode(QAbstractItemView::NoSelection);
    // Lies in a layout on the tile grid itself, so it takes no room of its own; ShowTray() hides
    // it while a tray is loaded.
    m_hint = new QLabel("Scan a tray's label to see its grades.");
    m_hint->setObjectName("Hint");
    (new QVBoxLayout(Grid))->addWidget(m_hint, 0, Qt::AlignCenter);

    auto *ground = new QWidget;
    auto *layout = new QVBoxLayout(ground);
    layout->addWidget(InfoGrid);
    layout->addWidget(Grid, 1);
    setCentralWidget(ground);
    Grid->setFocus();
    resize(800, 760);
    // Has to come after both grids, the model and the hint exist, as it uses them all. With the
    // empty m_tray it brings up the hint.
    ShowTray();

    // Every scan is accepted as a code; whether it belongs to a tray is only decided by
    // findScannedTray().
    new widgets::ScanInput(*this, widgets::ScanInput::never,
                           {.scanned = [this](const QString &code) { OpenScannedTray(platform::trim(code)); },
                            .textBegins = {},
                            .isCode = [](const QString &) { return true; }});
}

void TStatusTrayForm::makeMenu()
{
    QMenu *menu = menuBar()->addMenu("&File");
    const auto add = [&](const char *name, const char *caption, std::function<void()> triggered) {
        menu->addAction(widgets::action(this, {.name = name, .caption = caption}, std::move(triggered)));
    };
    add("Open1", "&Open TRAY file", [this] { openTray(); });
    add("OpenTRAYBCfile1", "Open TRAY_BC file", [this] { openBarcodeFile(); });
    menu->addSeparator();
    add("Setdefaultfolder1", "&Set global TRAY folder",
        [this] { chooseFolder(&TrayFolders::GlobalFormFilePath, trayFilter); });
    add("SetdefaultTRAYBCfolder1", "Set global TRAY_BC folder",
        [this] { chooseFolder(&TrayFolders::GlobalBarcodePath, barcodeFilter); });
    menu->addSeparator();
    add("Close1", "&Close", [this] { close(); });
}

void TStatusTrayForm::openTray()
{
    // A local folder, if there is one, goes before the global folder that the menu sets.
    const QString &local = m_folders.LocalFormFilePath;
    const auto path =
        widgets::chooseFileToOpen(this, {.start = local.isEmpty() ? m_folders.GlobalFormFilePath : local,
                                         .filters = {trayFilter, allFiles}});
    if (path)
        open(*path);
}

void TStatusTrayForm::openBarcodeFile()
{
    const auto path = widgets::chooseFileToOpen(
        this, {.start = m_folders.GlobalBarcodePath, .filters = {barcodeFilter, allFiles}});
    if (!path)
        return;
    // The barcode file is not the result itself: it leads to the path of the tray file, which is
    // then opened like a chosen one.
    if (const Result<QString> tray = resultNamedIn(m_folders, *path))
        open(*tray);
    else
        platform::warn(tray.error());
}

// The folder is set by picking any file in it. The member pointer says which of the folders to
// replace, so one method serves both menu items.
void TStatusTrayForm::chooseFolder(QString TrayFolders::*folder, const QString &filter)
{
    const auto path = widgets::chooseFileToOpen(this, {.filters = {filter, allFiles}});
    if (!path)
        return;
    // Cuts off just the file name and keeps the separator before it: "C:\Trays\A1.Tray.5" loses 9
    // characters and leaves "C:\Trays\".
    m_folders.*folder = path->chopped(platform::fileNameOf(*path).size());
    // The new folder is already in use in this window when it is stored, and stays so if storing
    // fails.
    if (const Result<void> stored = storeFolders(m_folders); !stored)
        platform::warn(stored.error());
}

void TStatusTrayForm::open(const QString &path)
{
    if (load(path))
        ShowTray();
}

// The old tray goes first: its grades must not pass for those of the scanned one. That one comes a moment
// later, so that the operator sees each scan take effect.
void TStatusTrayForm::OpenScannedTray(const QString &barcode)
{
    using namespace std::chrono_literals;
    m_tray = {};
    ShowTray();
    const Result<QString> path = findScannedTray(m_folders, barcode);
    if (!path)
        return platform::warn(path.error());
    // load() has already told the operator why. The form stays empty, as m_tray was cleared above.
    if (!load(*path))
        return;
    // The empty tray has just brought the hint back; it would otherwise ask for a scan during the
    // half second of waiting.
    m_hint->hide();
    // With the form as its context, the timer doesn't fire once the form is gone.
    QTimer::singleShot(500ms, this, &TStatusTrayForm::ShowTray);
}

bool TStatusTrayForm::load(const QString &path)
{
    // Read into a result of its own first, so that m_tray is only touched when the whole load has
    // succeeded.
    Result<TrayResult> tray = LoadTrayFile(path);
    if (tray)
        m_tray = *std::move(tray);
    else
        platform::warn("Could not load " + platform::fileNameOf(path) + "\n\n" + tray.error());
    return tray.has_value();
}

void TStatusTrayForm::ShowTray()
{
    // An empty file name is what marks the empty tray, both at the start and after a scan has
    // cleared the old one.
    const bool isLoaded = !m_tray.FName.isEmpty();
    m_hint->setVisible(!isLoaded);
    m_info->refresh(int(infoOf(m_tray).size()));
    InfoGrid->resizeColumnsToContents();
    // Just high enough for all rows and the frame above and below, so the tile grid gets the rest
    // of the window.
    InfoGrid->setFixedHeight(InfoGrid->verticalHeader()->length() + 2 * InfoGrid->frameWidth());
    // Must be renewed before the grid gets its new count, because tileOf() looks up each place in
    // it.
    m_places = m_tray.places();
    Grid->arrange(m_tray.FormFileHdr.TrayColumns, m_tray.FormFileHdr.TrayRows);
    Grid->setCount(int(m_places.size()));
    Grid->clearSelection();
    setWindowTitle(isLoaded ? QString(title) + u' ' + trayNameOf(m_tray.FName) : title);
}

widgets::Tile TStatusTrayForm::tileOf(int place) const
{
    constexpr int numberPoints = 14, textPoints = 10;
    // 0 stands for a place without a cell, which becomes a plain grey tile. Other numbers index
    // the cells directly, with no 1 subtracted; at() throws if one is out of range.
    const int number = m_places.at(size_t(place));
    if (number == 0)
        return {.ground = QColor(128, 128, 128)};
    const TrayCell &cell = m_tray.cells.at(size_t(number));
    widgets::Tile tile{
        .ground = colorOf(cell),
        .ink = widgets::readableOn(colorOf(cell), Qt::black),
        .lines = {{QString::number(number), numberPoints, true}, {gradeText(cell), textPoints}}};
    // Only failed cells get a third line, with the step, count and code at which they ended, such
    // as "12/340/5".
    if (const auto &end = cell.FormCellData.L6; cell.isFailed())
        tile.lines.push_back(
            {QString("%1/%2/%3").arg(end.EndStepNum).arg(end.EndCount).arg(end.EndStepCode), textPoints});
    return tile;
}

} // namespace statustray
