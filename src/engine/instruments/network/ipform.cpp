/*
 * Shows a table of the network devices with their type, version and whether they answer. A refresh
 * first asks for the number of devices, then queues one job per row on the network thread.
 * m_refresh waits for each result without blocking the window and puts the cells into m_rows, from
 * which the table model reads its texts.
 */
#include "engine/instruments/network/ipform.h"

#include "engine/instruments/network/network.h"
#include "net/addresses.h"

namespace engine::instruments {
namespace {

using enum records::ClientKind;

constexpr char noVersion[] = "N/A";

// Both multiplexer kinds share one text; a kind that isn't listed here appears as "Unknown
// device".
constexpr std::pair<records::ClientKind, const char *> kindTexts[] = {
    {ThisComputer, "This computer"},
    {ChannelController, "Channel controller"},
    {AuxController, "Aux controller"},
    {SmbController, "SMB controller"},
    {FraFixed, "FRA Trevik fixed IP"},
    {FraDhcp, "FRA Trevik DHCP IP"},
    {Mux8, "Arduino MUX controller"},
    {Mux32, "Arduino MUX controller"},
    {FanController, "TvkAeolo fan controller"},
    {NextFanController, "The next fan controller"},
    {Chambers, "EV chambers"},
    {GpibConverter, "ProLogix GPIB converter"},
    {CanController, "CAN controller"},
    {Plc, "Kostrel PLC"},
    {TdkSupply, "TDK_IP"},
    {AgilentSupply, "AgilentIP"},
    {CellBalancer, "Cell-Balancer"},
};

QString kindText(records::ClientKind kind)
{
    for (const auto &[known, text] : kindTexts) {
        if (known == kind)
            return text;
    }
    return "Unknown device";
}

// Small controllers are asked by board number, the others by IP address, which needs no further
// lookup at the server.
QString versionOf(IpLink &link, const TClient &client)
{
    switch (client.ClientType) {
    case Mux8:
    case FanController:
    case NextFanController:
        return link.PingIP(quint8(client.ClientRAWAddr), MuxCommand::Version).value_or(noVersion);
    case Mux32:
        return link.GetArduinoVersion32(addressOf(client));
    case CellBalancer:
        return link.GetCellBalancerVersion(addressOf(client));
    default:
        return noVersion;
    }
}

// Empty when the server doesn't answer.
QStringList rowOf(IpLink &link, int index)
{
    const std::optional<TClient> client = link.client(index);
    if (!client)
        return {};
    const QString address = platform::addressText(addressOf(*client));
    // The ping comes first so that a dead device doesn't also cost the much longer wait for a
    // version.
    const bool answers = net::PingHost(address);
    return {address, client->FixedIP ? "Fixed IP" : macText(client->ClientMACAddr),
            kindText(client->ClientType), answers ? versionOf(link, *client) : noVersion,
            answers ? "OK" : "Fail"};
}

} // namespace

TIPForm::TIPForm() : Dialog("IPForm", "IP Device Status")
{
    constexpr int rowsShown = 10;
    std::vector<widgets::Column> columns;
    for (const auto &[title, widest] : {std::pair{"IP address", "192.168.127.255"},
                                        {"MAC address", "DD-DD-DD-DD-DD-DD"},
                                        {"Device type", "ProLogix GPIB converter"},
                                        {"Version", "Version 10.10.10"},
                                        {"Comm. stat.", ""}}) {
        // value() gives an empty text for a row that has no cells yet, so rows can be shown before
        // their job is done.
        const auto cell = [this, column = columns.size()](int row) { return m_rows[row].value(column); };
        columns.push_back({.title = title, .cell = cell, .widest = widest});
    }
    m_model = new widgets::TableModel(std::move(columns));
    QTableView *grid = add(widgets::tableView("Grid", m_model), 1);
    grid->setSelectionBehavior(QAbstractItemView::SelectRows);
    widgets::showAllColumns(*grid, rowsShown);
    addButton("UpdateBtn", "Update", [this] { RefreshDeviceTable(); });
    setEscapeButton(addButton(
        "CloseBtn", "Close", [this] { close(); }, QDialogButtonBox::RejectRole));
    RefreshDeviceTable();
}

void TIPForm::RefreshDeviceTable()
{
    // A click during a refresh is ignored; its row jobs would otherwise mix with those still under
    // way.
    if (!m_refresh.isIdle())
        return;
    const auto count = askNetwork([](IpLink &link) { return link.clientCount(); });
    m_refresh.until([count] { return isReady(count); }).then([this, count] {
        // Without an answer from the server the old list stays.
        if (!count.get())
            return;
        // m_rows has to have its new size before the model hears of it, since the cells index it
        // unchecked. Rows that remain keep their old texts until their own job is done.
        m_rows.resize(*count.get());
        m_model->refresh(*count.get());
        for (int row = 0; row < *count.get(); ++row)
            m_refresh.then([this, row] { refreshRow(row); });
    });
}

// A job for each row, so that no multiplexer waits for the whole list.
void TIPForm::refreshRow(int row)
{
    // The job returns the cells instead of writing to m_rows, which the table may be reading
    // meanwhile.
    const auto cells = askNetwork([row](IpLink &link) { return rowOf(link, row); });
    m_refresh.until([cells] { return isReady(cells); }).then([this, cells, row] {
        // If the device couldn't be read, the row keeps what it showed before.
        if (!cells.get().isEmpty())
            m_rows[row] = cells.get();
        m_model->refreshRow(row);
    });
}

} // namespace engine::instruments
