/*
 * Shows a window with the live values of a channel's balancer boards, one column for each board,
 * and lets the user clear their errors or start a chart. The channel chosen in ChanCB steers
 * everything: refresh reads it, fills the grid and enables the buttons to match. It runs once at
 * the end of the constructor, then every second and on each change of channel.
 * ShowCellBalanceDetails opens the window and closes it again.
 */
#include "engine/devices/balancer/windows/cellbalancedetailform.h"

#include "engine/api/devices.h"
#include "engine/base/events/guard.h"
#include "engine/base/state/channelnumbers.h"
#include "engine/devices/balancer/balancedetails.h"
#include "engine/devices/balancer/cellbalance.h"
#include "platform/messages.h"
#include "widgets/fields/controls.h"
#include "widgets/views/table.h"
#include "widgets/windows/dialog.h"
#include "widgets/windows/windowslot.h"

#include <QHeaderView>
#include <QScrollBar>
#include <QStandardItemModel>
#include <QTimer>

namespace engine::devices {
namespace {

constexpr int detailsPlace = 1290; // that of the balancers
constexpr std::chrono::seconds refreshPeriod{1};
constexpr int boardsInView = 3;

constinit UnitOf<widgets::WindowSlot> slot;

class TCellBalanceDetailForm : public widgets::Dialog
{
public:
    explicit TCellBalanceDetailForm(int TestChan);

private:
    QWidget *makeGrid();
    // The entry shows a channel's display number and carries the channel itself as data. Without
    // entries the answer is -1.
    int channel() const { return ChanCB->currentIndex() < 0 ? -1 : ChanCB->currentData().toInt(); }
    void refresh();
    void UpdateBoardGrid();
    void clearErrors();
    void showChart();

    QComboBox *ChanCB = widgets::choice("ChanCB", {});
    QStandardItemModel *m_cells = new QStandardItemModel(this);
    QPushButton *ClearErrorBtn, *ChartBtn;
    QTimer Timer;
};

TCellBalanceDetailForm::TCellBalanceDetailForm(int TestChan)
    : Dialog("CellBalanceDetailForm", "Cell Balance Details")
{
    for (const int each : balancedChannels())
        ChanCB->addItem(QString::number(base::shownNumber(each)), each);
    // A channel that isn't in the list falls back to the first entry.
    ChanCB->setCurrentIndex(std::max(ChanCB->findData(TestChan), 0));
    add(widgets::row({widgets::label("ChanLabel", "Channel"), ChanCB, widgets::stretch}));
    add(makeGrid(), 1);

    ClearErrorBtn = addButton("ClearErrorBtn", "Clear Errors", [this] { clearErrors(); });
    ChartBtn = addButton("ChartBtn", "Charts && Details", [this] { showChart(); });
    setEscapeButton(addButton(
        "CloseBtn", "Close", [this] { reject(); }, QDialogButtonBox::RejectRole));

    // Connected only now, since refresh needs both buttons, which don't exist while the box is
    // being filled.
    connect(ChanCB, &QComboBox::currentIndexChanged, this, &TCellBalanceDetailForm::refresh);
    Timer.callOnTimeout(this, &TCellBalanceDetailForm::refresh);
    Timer.start(refreshPeriod);
    refresh();
}

QWidget *TCellBalanceDetailForm::makeGrid()
{
    // The captions also give the model its rows, which the height below is measured from.
    m_cells->setVerticalHeaderLabels(balancerCaptions());
    QTableView *grid = widgets::tableView("Grid", m_cells);
    grid->setEditTriggers(QAbstractItemView::NoEditTriggers);
    grid->verticalHeader()->show();
    // The sample text sets the width of every column, so columns don't jump when a state changes.
    const int boardWidth = fontMetrics().horizontalAdvance("  Slaves out of sync  VV");
    grid->horizontalHeader()->setDefaultSectionSize(boardWidth);
    // Called directly instead of through refresh, as the buttons have yet to be made.
    UpdateBoardGrid();

    const int frame = 2 * grid->frameWidth();
    // Room for three boards side by side and for all rows. The height of the scroll bar is
    // included, so a fourth board doesn't cover the last row.
    grid->setMinimumSize(grid->verticalHeader()->sizeHint().width() + boardsInView * boardWidth + frame,
                         grid->horizontalHeader()->sizeHint().height() + grid->verticalHeader()->length()
                             + grid->horizontalScrollBar()->sizeHint().height() + frame);
    return grid;
}

void TCellBalanceDetailForm::refresh()
{
    base::guarded(detailsPlace, [this] {
        UpdateBoardGrid();
        ClearErrorBtn->setEnabled(mayClearBalancerErrors(channel()));
        ChartBtn->setEnabled(mayChartBalancing(channel()));
    });
}

void TCellBalanceDetailForm::UpdateBoardGrid()
{
    const std::vector<int> boards = balancersOf(channel());
    // Follows the channel, so columns of the one shown before vanish or are overwritten.
    m_cells->setColumnCount(int(boards.size()));
    for (int column = 0; const int board : boards) {
        // The number is the board's index in BalanceData, counted from 0.
        m_cells->setHeaderData(column, Qt::Horizontal, QString("Board %1").arg(board));
        // The texts have to come in the order of balancerCaptions, since the row is all that ties
        // them together.
        for (int row = 0; const QString &text : balancerTexts(BalanceData()[std::size_t(board)]))
            m_cells->setData(m_cells->index(row++, column), text);
        ++column;
    }
}

void TCellBalanceDetailForm::clearErrors()
{
    base::guarded(detailsPlace, [this] { clearBalancerErrors(channel()); });
    // Shows the outcome at once instead of up to a second later.
    refresh();
}

// The button goes grey on success, so a second click can't start another chart straight away; a
// failure is shown to the user and leaves it enabled.
void TCellBalanceDetailForm::showChart()
{
    if (const Result<void> started = startBalancerChart(channel()); started)
        ChartBtn->setEnabled(false); // until the next refresh
    else
        platform::notify({.text = started.error(), .severity = platform::Severity::Error});
}

} // namespace

Unit &cellBalanceDetailUnit()
{
    return slot;
}

// Works as a switch: a call while the window is visible closes it, whatever channel is passed.
// Only the low 16 bits of Chan count, read as a signed number, so 65535 becomes -1.
extern "C" void ShowCellBalanceDetails(qint32 Chan)
{
    base::guarded(detailsPlace, [&] {
        if (slot->isVisible())
            slot->close();
        else
            slot->open([&] { return new TCellBalanceDetailForm(qint16(Chan)); }, Qt::NonModal);
    });
}

} // namespace engine::devices
