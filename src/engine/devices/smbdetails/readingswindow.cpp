/*
 * Builds the two pages of the readings window and keeps its channel, board and position boxes in
 * step. A change of place or page, or the timer, calls the derived refresh(), which uses
 * showBoards() and showBusType() and fills the two field grids. The tables hold no texts of their
 * own: their cells look into the rows and summaries kept here, so these are replaced first and the
 * model is refreshed after.
 */
#include "engine/devices/smbdetails/readingswindow.h"

#include "engine/base/state/channelnumbers.h"
#include "engine/devices/smbdetails/clientstates.h"
#include "engine/devices/smbsetup/assignment.h"
#include "records/position.h"

#include <QHeaderView>
#include <QPainter>
#include <QStyledItemDelegate>
#include <QTabWidget>
#include <QTimer>

namespace engine::devices::smb {
namespace {

using base::shared;
using records::smbPositionsPerBoard;

constexpr int refreshMs = 1000;
// These must match the order of the columns in makeGrid() and makeBoardsPage().
constexpr int dataColumn = 3, boardStatusColumn = 3;
// In the order in which the constructor adds the tabs.
enum Page { PositionPage, BoardsPage };

void setQuietly(QSpinBox *spin, int value)
{
    // Without the blocker, the channel box and the place boxes would answer each other's changes,
    // and each step would refresh the window.
    const QSignalBlocker blocker(spin);
    spin->setValue(value);
}

widgets::Cell fieldStatusCell(const QString &status)
{
    // Any text but exactly "OK" counts as a fault, even an empty one.
    return status == u"OK" ? widgets::Cell(status, Qt::black, lime) : widgets::Cell(status, Qt::white, red);
}

// Draws how far the programming of a module has come behind its status.
class ProgressCells : public QStyledItemDelegate
{
public:
    using Progress = std::function<std::optional<int>(int row)>;

    ProgressCells(QObject *parent, Progress progress)
        : QStyledItemDelegate(parent), m_progress(std::move(progress))
    {}

    void paint(QPainter *painter, const QStyleOptionViewItem &option, const QModelIndex &index) const override
    {
        QStyledItemDelegate::paint(painter, option, index);
        const std::optional<int> done = m_progress(index.row());
        // The bar needs a white ground. A status with another colour, or with none set, is left as
        // the base class drew it.
        if (!done || index.data(Qt::BackgroundRole).value<QColor>() != Qt::white)
            return;
        QRect bar = option.rect;
        // Multiplied before dividing, since these are integers: 18 of 36 steps in a cell of 200
        // pixels give 100. More steps than the maximum fill the cell.
        bar.setWidth(bar.width() * std::min(*done, programmingSteps) / programmingSteps);
        painter->save();
        // Multiplying turns white into green and leaves black text black, so the status stays
        // readable under the bar.
        painter->setCompositionMode(QPainter::CompositionMode_Multiply);
        painter->fillRect(bar, Qt::green);
        painter->restore();
    }

private:
    Progress m_progress;
};

} // namespace

ReadingsWindow::ReadingsWindow(const QString &name, int boards)
    : Dialog(name, "Smart Battery Readings"), m_boardCount(boards)
{
    m_pages = add(new QTabWidget, 1);
    m_pages->setObjectName("PageControl");
    m_pages->addTab(makePositionPage(), "Position");
    m_pages->addTab(makeBoardsPage(), "Boards");
    addButton("CloseBtn", "&Close", [this] { reject(); });
    GetHeaderBtn = addButton("GetHeaderBtn", "Get Header", [this] { getHeader(); });
    RefreshBtn = addButton("RefreshBtn", "Refresh Scanlist", [this] { refreshScanList(); });

    // The minimum is the number shown for channel 0, so subtracting it gives the channel's index.
    connect(ChanSpinEdit, &QSpinBox::valueChanged, this,
            [this](int number) { SelectPosition(number - ChanSpinEdit->minimum()); });
    for (QSpinBox *spin : {SBbrdSpinEdit, SBposSpinEdit})
        connect(spin, &QSpinBox::valueChanged, this, &ReadingsWindow::followPlace);
    // Connected only after the tabs are added. The first addTab() already emits currentChanged,
    // and refresh() is still pure virtual during this constructor.
    connect(m_pages, &QTabWidget::currentChanged, this, &ReadingsWindow::refresh);
    auto *UpdateDispTimer = new QTimer(this);
    UpdateDispTimer->callOnTimeout(this, &ReadingsWindow::refresh);
    // The first tick needs the event loop, so it comes when the derived window is complete.
    UpdateDispTimer->start(refreshMs);
    resize(fontMetrics().averageCharWidth() * 140, fontMetrics().height() * 38);
}

QLineEdit *ReadingsWindow::reading(const QString &name, const QString &hint)
{
    QLineEdit *field = widgets::readOnlyField(name);
    field->setToolTip(hint);
    return field;
}

QWidget *ReadingsWindow::makePositionPage()
{
    const int first = int(base::shownNumber(0));
    auto *choice = new widgets::Form;
    ChanSpinEdit = choice->add(
        "Channel", widgets::spinBox("ChanSpinEdit", first, first + base::channelCount() - 1, first));
    // Boards are shown from 1; the extra 0 stands for no board and makes place() return board -1.
    SBbrdSpinEdit = choice->add("SB board", widgets::spinBox("SBbrdSpinEdit", 0, m_boardCount, 0));
    SBposSpinEdit = choice->add("SB position", widgets::spinBox("SBposSpinEdit", 1, smbPositionsPerBoard, 1));
    QWidget *top = widgets::row({choice, makeReadings(), widgets::stretch});
    top->setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed);
    QWidget *page = widgets::column(
        {top, makeGrid("SMBhdrGrid", "Header", m_header), makeGrid("SMBGrid", "Data", m_data)});
    const int margin = fontMetrics().height() / 2;
    page->layout()->setContentsMargins(margin, margin, margin, margin);
    return page;
}

QWidget *ReadingsWindow::makeReadings()
{
    m_times = new widgets::Form;
    LastUpdateEdit =
        m_times->add("Secs since last data",
                     reading("LastUpdateEdit", "Seconds since last successful read of all fields"));
    LastHdrEdit = m_times->add("Secs since last header", reading("LastHdrEdit"));

    m_client = new widgets::Form;
    ClientStatEdit = m_client->add("Client status", reading("ClientStatEdit"));
    ClientStatEdit->setMinimumWidth(
        fontMetrics().horizontalAdvance(" Scanlist downloaded - Scanlist sent waiting "));
    BusVEdit =
        m_client->add("Bus/Logic voltage", reading("BusVEdit", "Bus and logic input level voltage (V)"));
    return widgets::row({m_times, m_client});
}

QWidget *ReadingsWindow::makeGrid(const QString &name, const QString &title, FieldGrid &grid)
{
    // The cells keep a reference to the grid, a member of the window, and read the row when it is
    // drawn. A changed row needs no new model.
    const auto text = [&grid](QString FieldReading::*part) {
        return [&grid, part](int row) { return grid.rows[std::size_t(row)].*part; };
    };
    grid.model = new widgets::TableModel({
        {.title = "Designator",
         .cell = text(&FieldReading::designator),
         .widest = "RelativeStateOfCharge(RSOC)"},
        {.title = "Dev Addr", .cell = text(&FieldReading::device)},
        {.title = "Reg Addr", .cell = text(&FieldReading::registerNumber)},
        {.title = "Data", .cell = text(&FieldReading::data)},
        {.title = "Status",
         .cell = [&grid](int row) { return fieldStatusCell(grid.rows[std::size_t(row)].status); },
         .widest = "Reading Header"},
    });
    QTableView *view = widgets::tableView(name, grid.model);
    view->horizontalHeader()->setSectionResizeMode(dataColumn, QHeaderView::Stretch);
    return grid.frame = widgets::group(title, view);
}

void ReadingsWindow::FieldGrid::show(std::vector<FieldReading> shown)
{
    // The rows must be in place before the model learns their number, as its cells index them
    // unchecked.
    rows = std::move(shown);
    model->refresh(int(rows.size()));
}

QWidget *ReadingsWindow::makeBoardsPage()
{
    const auto part = [this](auto PositionSummary::*member) {
        return [this, member](int row) { return widgets::Cell(m_summaries[std::size_t(row)].*member); };
    };
    // A place without a channel gets an empty cell.
    const auto channelText = [this](int row) {
        const std::optional<int> channel = m_summaries[std::size_t(row)].channel;
        return channel ? QString::number(base::shownNumber(*channel)) : QString();
    };
    m_boards = new widgets::TableModel({
        {.title = "SB module", .cell = [](int row) { return QString::number(placeOfRow(row).board + 1); }},
        {.title = "SB position",
         .cell = [](int row) { return QString::number(placeOfRow(row).position + 1); }},
        {.title = "Test channel", .cell = channelText},
        {.title = "Status", .cell = part(&PositionSummary::status)},
        {.title = "Last data", .cell = part(&PositionSummary::lastData), .widest = "000.00 s / 00.00 s"},
        {.title = "Last header", .cell = part(&PositionSummary::lastHeader), .widest = "In progress 00"},
    });
    QTableView *grid = widgets::tableView("BoardGrid", m_boards);
    grid->horizontalHeader()->setSectionResizeMode(boardStatusColumn, QHeaderView::Stretch);
    // The delegate's row is also the index into m_summaries, which showBoards() fills in the order
    // of placeOfRow().
    grid->setItemDelegateForColumn(boardStatusColumn, new ProgressCells(grid, [this](int row) {
                                       return m_summaries[std::size_t(row)].progress;
                                   }));
    connect(grid, &QTableView::doubleClicked, this, [this](const QModelIndex &cell) {
        // Both boxes are set quietly, so that no place made of the new board and the old position
        // is shown. followPlace() then brings the channel box along and refreshes.
        setQuietly(SBbrdSpinEdit, placeOfRow(cell.row()).board + 1);
        setQuietly(SBposSpinEdit, placeOfRow(cell.row()).position + 1);
        m_pages->setCurrentIndex(PositionPage);
        followPlace();
    });
    return grid;
}

Place ReadingsWindow::place() const
{
    return {SBbrdSpinEdit->value() - 1, SBposSpinEdit->value() - 1};
}

std::optional<int> ReadingsWindow::firstChannelOn(Place place)
{
    // Several channels may share a place; the first one stands for all.
    const std::vector<int> channels = channelsOn(place);
    return channels.empty() ? std::nullopt : std::optional(channels.front());
}

bool ReadingsWindow::isOnPositionPage() const
{
    return m_pages->currentIndex() == PositionPage;
}

void ReadingsWindow::SelectPosition(int channel)
{
    // An unknown channel leaves the boxes as they are, but the window is still refreshed. SMBbrd
    // already counts from 1, while SMBpos counts from 0 and needs the 1 added.
    if (shared().positions.has(channel)) {
        setQuietly(ChanSpinEdit, int(base::shownNumber(channel)));
        setQuietly(SBbrdSpinEdit, shared().positions[channel].SMBbrd);
        setQuietly(SBposSpinEdit, shared().positions[channel].SMBpos + 1);
    }
    refresh();
}

void ReadingsWindow::followPlace()
{
    // If no channel uses the place, the channel box keeps its last number.
    if (const std::optional<int> channel = firstChannelOn(place()))
        setQuietly(ChanSpinEdit, int(base::shownNumber(*channel)));
    refresh();
}

void ReadingsWindow::showBoards()
{
    // The summaries of all positions are made only while their page is open. Turning to that page
    // calls refresh(), so they are there at once.
    if (isOnPositionPage())
        return;
    m_summaries.clear();
    for (int row = 0; row < m_boardCount * smbPositionsPerBoard; ++row)
        m_summaries.push_back(summaryOf(placeOfRow(row)));
    m_boards->refresh(int(m_summaries.size()));
    m_pages->currentWidget()->update(); // a progress bar grows under the same text
}

void ReadingsWindow::showBusType(int busType)
{
    // On the boards page both buttons are hidden, whatever the bus type. Hdq8 has a scan list to
    // refresh but no header.
    GetHeaderBtn->setVisible(isOnPositionPage() && busType == SmbAndI2c);
    RefreshBtn->setVisible(isOnPositionPage() && (busType == SmbAndI2c || busType == Hdq8));
    m_header.frame->setVisible(busType == SmbAndI2c);
    m_times->setRowVisible(LastHdrEdit, busType == SmbAndI2c);
}

} // namespace engine::devices::smb
