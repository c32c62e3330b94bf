#include "engine/devices/smbdetails/showsmbform.h"

#include "engine/api/devices.h"
#include "engine/base/events/guard.h"
#include "engine/base/state/arrays.h"
#include "engine/base/state/shared.h"
#include "engine/base/timing/profiling.h"
#include "engine/link/polling/waiting.h"
#include "engine/link/smartbattery/boards.h"
#include "engine/link/smartbattery/requests.h"
#include "engine/link/smartbattery/scanning.h"
#include "platform/oneof.h"
#include "widgets/controls.h"
#include "widgets/form.h"
#include "widgets/windowslot.h"

#include <QHeaderView>
#include <QLineEdit>
#include <QPainter>
#include <QProgressBar>
#include <QPushButton>
#include <QSpinBox>
#include <QStyledItemDelegate>
#include <QTabWidget>
#include <QTableView>
#include <QTimer>

namespace engine::devices {
namespace {

using base::shared;
using records::smbPositionsPerBoard;
using records::TSMBPosStatus;

constexpr int displayPlace = 100, showPlace = 1260;
constexpr int displaySlot = 85;
constexpr int refreshMs = 1000;
constexpr double scanListPause = 0.1;
constexpr int dataColumn = 3, boardStatusColumn = 3;
enum Page { PositionPage, BoardsPage };
enum BusType : quint8 { WithHeader = 1, WithoutHeader = 2 };

constinit UnitOf<widgets::WindowSlot> detailWindow;

int boardCount()
{
    return base::arrays().smbStatus.count();
}

const TSMBPosStatus &statusOf(SmbPlace place)
{
    return link::smbStatusOf(place.board, place.position);
}

std::optional<int> channelOf(SmbPlace place)
{
    return place.board >= 0 ? link::channelOnSmbPosition(place.board, place.position) : std::nullopt;
}

QLineEdit *reading(const QString &name, const QString &hint = {})
{
    QLineEdit *field = widgets::textField(name);
    field->setReadOnly(true);
    field->setToolTip(hint);
    return field;
}

void setQuietly(QSpinBox *spin, int value)
{
    const QSignalBlocker blocker(spin);
    spin->setValue(value);
}

// Draws how far the programming of a module has come behind its status.
class ProgressCells : public QStyledItemDelegate
{
public:
    using QStyledItemDelegate::QStyledItemDelegate;

    void paint(QPainter *painter, const QStyleOptionViewItem &option, const QModelIndex &index) const override
    {
        QStyledItemDelegate::paint(painter, option, index);
        const std::optional<int> done = programmingProgress(statusOf(SmbPlace::ofRow(index.row())));
        if (!done || index.data(Qt::BackgroundRole).value<QColor>() != Qt::white)
            return;
        QRect bar = option.rect;
        bar.setWidth(bar.width() * std::min(*done, smbProgrammingSteps) / smbProgrammingSteps);
        painter->save();
        painter->setCompositionMode(QPainter::CompositionMode_Multiply);
        painter->fillRect(bar, Qt::green);
        painter->restore();
    }
};

} // namespace

TShowSMBForm::TShowSMBForm(int TestChan)
    : Dialog("ShowSMBForm", "Smart Battery Readings"), m_guard(displayPlace)
{
    m_pages = add(new QTabWidget, 1);
    m_pages->setObjectName("PageControl");
    m_pages->addTab(makePositionPage(), "Position");
    m_pages->addTab(makeBoardsPage(), "Boards");
    addButton("CloseBtn", "&Close", [this] { reject(); });
    GetHeaderBtn = addButton("GetHeaderBtn", "Get Header", [this] {
        base::guarded(showPlace, [&] { link::ReloadSmbHeaderSetup(place().board, place().position); });
    });
    RefreshBtn = addButton("RefreshBtn", "Refresh Scanlist",
                           [this] { base::guarded(showPlace, [&] { refreshScanList(); }); });

    connect(ChanSpinEdit, &QSpinBox::valueChanged, this, [this](int number) { SelectPosition(number - 1); });
    for (QSpinBox *spin : {SBbrdSpinEdit, SBposSpinEdit})
        connect(spin, &QSpinBox::valueChanged, this, &TShowSMBForm::followPlace);
    connect(m_pages, &QTabWidget::currentChanged, this, &TShowSMBForm::refresh);
    auto *UpdateDispTimer = new QTimer(this);
    UpdateDispTimer->callOnTimeout(this, &TShowSMBForm::refresh);
    UpdateDispTimer->start(refreshMs);

    resize(fontMetrics().averageCharWidth() * 140, fontMetrics().height() * 38);
    setQuietly(ChanSpinEdit, TestChan + 1);
    SelectPosition(TestChan);
}

QWidget *TShowSMBForm::makePositionPage()
{
    auto *choice = new widgets::Form;
    ChanSpinEdit = choice->add("Channel", widgets::spinBox("ChanSpinEdit", 1, base::channelCount(), 1));
    SBbrdSpinEdit = choice->add("SB board", widgets::spinBox("SBbrdSpinEdit", 0, boardCount(), 0));
    SBposSpinEdit = choice->add("SB position", widgets::spinBox("SBposSpinEdit", 1, smbPositionsPerBoard, 1));
    QWidget *top = widgets::row({choice, makeReadings(), widgets::stretch});
    top->setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed);
    QWidget *page = widgets::column(
        {top, makeGrid("SMBhdrGrid", "Header", m_header), makeGrid("SMBGrid", "Data", m_data)});
    const int margin = fontMetrics().height() / 2;
    page->layout()->setContentsMargins(margin, margin, margin, margin);
    return page;
}

QWidget *TShowSMBForm::makeReadings()
{
    m_times = new widgets::Form;
    LastUpdateEdit =
        m_times->add("Secs since last data",
                     reading("LastUpdateEdit", "Seconds since last successful read of all fields"));
    LastHdrEdit = m_times->add("Secs since last header", reading("LastHdrEdit"));

    m_client = new widgets::Form;
    ClientStatEdit = m_client->add("Client status", reading("ClientStatEdit"));
    ClientStatEdit->setMinimumWidth(fontMetrics().horizontalAdvance(" Boot loader running 0000 "));
    ProgressBar = m_client->add(" ", new QProgressBar);
    ProgressBar->setObjectName("ProgressBar");
    ProgressBar->setMaximum(smbProgrammingSteps);
    BusVEdit =
        m_client->add("Bus/Logic voltage", reading("BusVEdit", "Bus and logic input level voltage (V)"));
    BusTEdit = m_client->add(" ", reading("BusTEdit"));
    return widgets::row({m_times, m_client});
}

QWidget *TShowSMBForm::makeGrid(const QString &name, const QString &title, FieldGrid &grid)
{
    const auto text = [&grid](QString SmbFieldRow::*part) {
        return [&grid, part](int row) { return grid.rows[std::size_t(row)].*part; };
    };
    grid.model = new widgets::TableModel({
        {.title = "Designator",
         .cell = text(&SmbFieldRow::designator),
         .widest = "RelativeStateOfCharge(RSOC)"},
        {.title = "Dev Addr", .cell = text(&SmbFieldRow::device)},
        {.title = "Reg Addr", .cell = text(&SmbFieldRow::registerNumber)},
        {.title = "Data", .cell = text(&SmbFieldRow::data)},
        {.title = "Status",
         .cell = [&grid](int row) { return smbFieldStatusCell(grid.rows[std::size_t(row)].status); },
         .widest = "Reading Header"},
    });
    QTableView *view = widgets::tableView(name, grid.model);
    view->horizontalHeader()->setSectionResizeMode(dataColumn, QHeaderView::Stretch);
    return grid.frame = widgets::group(title, view);
}

void TShowSMBForm::FieldGrid::show(std::vector<SmbFieldRow> shown)
{
    rows = std::move(shown);
    model->refresh(int(rows.size()));
}

QWidget *TShowSMBForm::makeBoardsPage()
{
    const auto channelText = [](int row) {
        const std::optional<int> channel = channelOf(SmbPlace::ofRow(row));
        return channel ? QString::number(*channel + 1) : QString();
    };
    m_boards = new widgets::TableModel({
        {.title = "SB module",
         .cell = [](int row) { return QString::number(SmbPlace::ofRow(row).board + 1); }},
        {.title = "SB position",
         .cell = [](int row) { return QString::number(SmbPlace::ofRow(row).position + 1); }},
        {.title = "Test channel", .cell = channelText},
        {.title = "Status", .cell = [](int row) { return positionStatusCell(SmbPlace::ofRow(row)); }},
        {.title = "Last data", .cell = [](int row) { return lastDataText(statusOf(SmbPlace::ofRow(row))); }},
        {.title = "Last header",
         .cell = [](int row) { return lastHeaderText(statusOf(SmbPlace::ofRow(row))); },
         .widest = "In progress 00"},
    });
    QTableView *grid = widgets::tableView("BoardGrid", m_boards);
    grid->horizontalHeader()->setSectionResizeMode(boardStatusColumn, QHeaderView::Stretch);
    grid->setItemDelegateForColumn(boardStatusColumn, new ProgressCells(grid));
    connect(grid, &QTableView::doubleClicked, this, [this](const QModelIndex &cell) {
        setQuietly(SBbrdSpinEdit, SmbPlace::ofRow(cell.row()).board + 1);
        setQuietly(SBposSpinEdit, SmbPlace::ofRow(cell.row()).position + 1);
        m_pages->setCurrentIndex(PositionPage);
        followPlace();
    });
    return grid;
}

SmbPlace TShowSMBForm::place() const
{
    return {SBbrdSpinEdit->value() - 1, SBposSpinEdit->value() - 1};
}

void TShowSMBForm::SelectPosition(int channel)
{
    if (shared().positions.has(channel)) {
        setQuietly(SBbrdSpinEdit, shared().positions[channel].SMBbrd);
        setQuietly(SBposSpinEdit, shared().positions[channel].SMBpos + 1);
    }
    refresh();
}

void TShowSMBForm::followPlace()
{
    if (const std::optional<int> channel = channelOf(place()))
        setQuietly(ChanSpinEdit, *channel + 1);
    refresh();
}

// No event is processed meanwhile, so the window can't be closed while the board's scanning is off.
void TShowSMBForm::refreshScanList()
{
    const auto [board, position] = place();
    if (board < 0 || statusOf(place()).HeaderState != link::NoHeaderScan || statusOf(place()).Busy)
        return;
    const auto showProgress = [this](const char *stage) {
        RefreshBtn->setText(QString("Refresh Scanlist") + stage);
        RefreshBtn->repaint();
    };
    showProgress(" 1");
    link::SendSmbBoardEnable(board, false);
    showProgress(" 2");
    link::WaitPolling(scanListPause);
    showProgress(" 3");
    link::SendSmbScanList(board, position);
    showProgress(" 4");
    link::WaitPolling(scanListPause);
    link::SendSmbBoardEnable(board, true);
    showProgress(" 6");
    link::WaitPolling(scanListPause);
    showProgress("");
}

void TShowSMBForm::refresh()
{
    m_guard.run([this] {
        const base::ProfileBracket bracket(displaySlot);
        if (m_pages->currentIndex() == BoardsPage) {
            m_boards->refresh(boardCount() * smbPositionsPerBoard);
            m_pages->currentWidget()->update(); // a progress bar grows under the same text
        }
        showPosition();
    });
}

void TShowSMBForm::showPosition()
{
    const auto [board, position] = place();
    const int generation = link::smbGeneration(board);
    setWindowTitle("Smart Battery Readings"
                   + (generation > 1 ? QString(" SMB%1").arg(generation) : QString()));
    m_client->setRowVisible(ClientStatEdit, generation > 1);
    m_client->setRowVisible(BusVEdit, generation > 2);
    m_client->setRowVisible(BusTEdit, generation > 2);

    const std::optional<int> channel = channelOf(place());
    const bool hasFields = channel && link::smbSetupOf(board, position).num_of_fields > 0;
    const int bus = hasFields ? link::smbSetupOf(board, position).bus_type : +WithHeader;
    const bool isOnPage = m_pages->currentIndex() == PositionPage;
    GetHeaderBtn->setEnabled(hasFields
                             && shared().positions[*channel].Stat == records::ChannelState::Available);
    GetHeaderBtn->setVisible(isOnPage && bus == WithHeader);
    RefreshBtn->setVisible(isOnPage && platform::isOneOf(bus, WithHeader, WithoutHeader));
    m_header.frame->setVisible(bus == WithHeader);
    m_times->setRowVisible(LastHdrEdit, bus == WithHeader);
    m_client->setRowVisible(ProgressBar,
                            hasFields && generation > 1 && programmingProgress(statusOf(place())));
    if (hasFields) {
        showFields();
        return showReadings();
    }
    m_data.show({});
    m_header.show({});
    for (QLineEdit *field : {LastUpdateEdit, LastHdrEdit, ClientStatEdit, BusVEdit, BusTEdit})
        field->clear();
}

void TShowSMBForm::showFields()
{
    const auto [board, position] = place();
    const auto rowsOf = [&](const records::TSMBPosSettings &setup, SmbFieldRow (*rowOf)(SmbPlace, int)) {
        std::vector<SmbFieldRow> rows;
        while (rows.size() < link::fieldsOf(setup).size())
            rows.push_back(rowOf(place(), int(rows.size())));
        return rows;
    };
    std::vector<SmbFieldRow> data = rowsOf(link::smbSetupOf(board, position), smbDataRow);
    // During a header scan the raw bytes may be the header's.
    const bool isSamePlace = std::exchange(m_shownPlace, place()) == place();
    for (std::size_t row = 0; row < data.size() && statusOf(place()).HeaderState != link::NoHeaderScan; ++row)
        data[row].data = isSamePlace && row < m_data.rows.size() ? m_data.rows[row].data : QString();
    m_data.show(data);
    m_header.show(rowsOf(base::arrays().smbHeaderSetup[board].Pos[position], smbHeaderRow));
}

void TShowSMBForm::showReadings()
{
    const TSMBPosStatus &status = statusOf(place());
    LastUpdateEdit->setText(secondsSinceDataText(status));
    LastHdrEdit->setText(secondsSinceHeaderText(status));
    ClientStatEdit->setText(clientStateText(status));
    ClientStatEdit->setToolTip(clientVersionsText(status));
    ProgressBar->setValue(programmingProgress(status).value_or(0));
    BusVEdit->setText(busVoltageText(status));
    BusTEdit->setText(busTemperatureText(status));
}

Unit &smbDetailsUnit()
{
    return detailWindow;
}

extern "C" void ShowSMBDetails(qint32 Chan)
{
    base::guarded(showPlace, [&] {
        if (detailWindow->isVisible())
            detailWindow->close();
        else
            detailWindow->open([&] { return new TShowSMBForm(qint16(Chan)); }, Qt::NonModal);
    });
}

} // namespace engine::devices
