/*
 * Builds a dialog in which each balancer board gets the last part of its address and a test
 * channel. The constructor copies the boards into m_rows, and the table's callbacks read and
 * change those rows, so edits stay in the window until the save callback receives them. A board
 * can be edited only while its present channel is free, and a text is stored only if it is among
 * the choices at that moment.
 */
#include "engine/devices/balancer/windows/setupwindow.h"

#include "engine/base/state/availability.h"
#include "engine/base/state/channelnumbers.h"
#include "engine/base/state/shared.h"
#include "platform/messages.h"
#include "records/channelstate.h"
#include "widgets/fields/controls.h"
#include "widgets/fields/form.h"
#include "widgets/views/table.h"

#include <QHeaderView>
#include <QLineEdit>
#include <QTableView>

namespace engine::devices {
namespace {

constexpr int lastAddress = 254;

// The row is ignored, so channels that other boards have are offered too; the parameter is there
// to fit the table's choices callback.
QStringList freeChannels(int)
{
    QStringList numbers;
    for (int channel = 0; channel < base::channelCount(); ++channel) {
        if (isFreeForBalancers(channel))
            numbers << QString::number(base::shownNumber(channel));
    }
    return numbers;
}

} // namespace

bool isFreeForBalancers(int channel)
{
    return channel < 0 || base::stateOf(channel) == records::ChannelState::Available;
}

BalancerSetupWindow::BalancerSetupWindow(const BalancerSetup &setup, Save save)
    : Dialog("CellBalanceForm", "Setup Cell Balancers"), m_range(setup.IPAddressRange)
{
    // Rows keep the order of BalanceData, and the Board column shows the row's index.
    for (const TBalancerBoard &board : setup.BalanceData)
        m_rows.push_back({board.OctetAddr, board.TestChan});

    auto *form = add(new widgets::Form);
    form->add("IP address range", widgets::readOnlyField("IPEdit", m_range + "XXX"));
    form->add("Port", widgets::readOnlyField("PortEdit", QString::number(setup.DestPort)));
    add(widgets::group("Cell Balance Boards", makeGrid()), 1);

    // A failed save leaves the window open with the rows as edited, so that the user can try
    // again.
    const auto saveAndClose = [this, save] {
        if (const Result<void> saved = save(m_rows))
            accept();
        else
            platform::notify({.text = saved.error(), .severity = platform::Severity::Error});
    };
    setEnterButton(addButton("SaveBtn", "&Save", saveAndClose, QDialogButtonBox::AcceptRole));
    setEscapeButton(addButton(
        "CancelBtn", "Cancel", [this] { reject(); }, QDialogButtonBox::RejectRole));
}

QWidget *BalancerSetupWindow::makeGrid()
{
    const auto isFree = [this](int row) { return isFreeForBalancers(at(row).channel); };
    const auto storeAddress = [this](int row, const QString &text) {
        const bool isListed = freeAddresses(row).contains(text);
        at(row).lastPart = isListed ? text.section(u'.', -1).toInt() : at(row).lastPart;
        return isListed;
    };
    const auto storeChannel = [this](int row, const QString &text) {
        const bool isListed = freeChannels(row).contains(text);
        at(row).channel = isListed ? int(base::channelOfShown(text.toInt())) : at(row).channel;
        return isListed;
    };
    auto *model = new widgets::TableModel({
        {.title = "Board", .cell = [](int row) { return QString::number(row); }},
        {.title = "IP address",
         .cell = [this](int row) { return m_range + QString::number(at(row).lastPart); },
         .store = storeAddress,
         .choices = [this](int row) { return freeAddresses(row); },
         .widest = "192.168.127.254 VVV",
         .isEditable = isFree},
        {.title = "Test channel",
         .cell =
             [this](int row) {
                 const int channel = at(row).channel;
                 return QString::number(channel < 0 ? 0 : base::shownNumber(channel));
             },
         .store = storeChannel,
         .choices = freeChannels,
         .isEditable = isFree},
    });
    model->refresh(int(m_rows.size()));

    QTableView *grid = widgets::tableView("CellBalancerGrid", model);
    grid->horizontalHeader()->setStretchLastSection(true);
    grid->setSizeAdjustPolicy(QAbstractScrollArea::AdjustToContentsOnFirstShow);
    // A single click opens the editor. The indexWidget test keeps a cell that is already being
    // edited from being opened again.
    connect(grid, &QTableView::clicked, [grid, isFree](const QModelIndex &cell) {
        if (!isFree(cell.row()))
            platform::notify({channelNotAvailableText});
        else if (cell.flags() & Qt::ItemIsEditable && !grid->indexWidget(cell))
            grid->edit(cell);
    });
    return grid;
}

QStringList BalancerSetupWindow::freeAddresses(int row)
{
    QStringList addresses;
    // The loop goes past 254 if the row's own part does, so a stored 255 stays among its choices.
    // If two rows hold 1 and 2, the second is offered 2, 3 and so on, but not 1.
    for (int part = 1; part <= std::max(lastAddress, at(row).lastPart); ++part) {
        if (part == at(row).lastPart || std::ranges::count(m_rows, part, &BalancerAssignment::lastPart) == 0)
            addresses << m_range + QString::number(part);
    }
    return addresses;
}

} // namespace engine::devices
