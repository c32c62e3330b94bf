#include "engine/remote/server/server.h"

#include "engine/api/remote.h"
#include "engine/base/events/guard.h"
#include "engine/base/timing/clocks.h"
#include "engine/base/timing/maintimer.h"
#include "engine/base/timing/profiling.h"
#include "engine/remote/direct/directmode.h"
#include "engine/remote/events.h"
#include "engine/remote/json/jsonrpc.h"
#include "engine/remote/requests/commands/choice.h"
#include "engine/remote/requests/files/transfers.h"
#include "engine/remote/server/arrival.h"
#include "engine/remote/server/log.h"
#include "engine/remote/server/settings.h"
#include "engine/remote/server/turns.h"
#include "net/tcpserver.h"
#include "net/udp.h"

namespace engine::remote {
namespace {

constexpr int tickMs = 1000;

struct Connection {
    Client client;
    QByteArray rest; // of the last arrival, without its end
};

struct StreamPort {
    std::unique_ptr<net::THxTcpServer> socket;
    std::map<int, Connection> connections; // by descriptor
};

struct TTvkNetForm {
    ~TTvkNetForm() { close(); }

    // While one socket waits for its thread, the others may still hand over what they have.
    void close()
    {
        for (StreamPort *port : {&JSON, &TCP}) {
            port->connections.clear();
            port->socket.reset();
        }
        UDP.reset();
        unopened.clear();
        turns.clear();
    }

    Turns turns;
    QTimer WDTimer;
    quint64 lastTickMs = 0;
    std::array<qint64, 3> RxMsgCounts{};
    std::unique_ptr<net::THxUdp> UDP;
    StreamPort TCP, JSON;
    // Tried again every second: any program may hold such a port for a while, without knowing.
    std::vector<std::function<Result<void>()>> unopened;
};

constinit UnitOf<TTvkNetForm> server;

void enqueue(const Arrival &arrival)
{
    const Order order = arrival.protocol.orderIn(arrival.bytes);
    // A box may hold up the start-up, and until its end a running test looks like a free channel.
    if (base::hasMainTimerStarted() && !server->turns.isFullFor(arrival.client, order))
        server->turns.add(
            {arrival.client, [arrival](Treatment treatment) { serve(arrival, treatment); }, order});
}

void sendDatagram(const Client &client, const QByteArray &bytes)
{
    net::THxUdp *udp = server->UDP.get();
    if (udp && (udp->GetDestinationAddress() == client.Address || udp->SetDestinationAddress(client.Address))
        && (udp->GetDestinationPort() == client.Port || udp->SetDestinationPort(client.Port)))
        std::ignore = udp->SendData(bytes);
}

Result<void> openDatagramPort(int number)
{
    server->UDP = std::make_unique<net::THxUdp>();
    net::THxUdp &udp = *server->UDP;
    udp.OnDataAvailable = [&udp, number](const QByteArray &bytes, const QString &address,
                                         const QString &port) {
        const Client client{Client::Udp, address, port};
        enqueue({binaryProtocol(), client, number, udp.GetLastReceiveReceivedCNT(), bytes,
                 [client](const QByteArray &reply) { sendDatagram(client, reply); }});
        server->turns.serveWhatMay();
    };
    udp.OnNotify = [](const QString &) {}; // the result tells
    return udp.SetListeningPort(QString::number(number)).and_then([&] {
        udp.OnNotify = {};
        return udp.Listening() ? Result<void>() : failure("Another program may be using it.");
    });
}

// A reply that had to wait may find its descriptor given to another client.
void sendOnConnection(StreamPort &port, int descriptor, const Client &client, const QByteArray &bytes)
{
    if (const auto found = port.connections.find(descriptor);
        found != port.connections.end() && found->second.client == client)
        std::ignore = port.socket->SendData(bytes, descriptor);
}

// Done behind the requests that the client has sent before it left.
void forget(const Client &client)
{
    server->turns.add({client, [client](Treatment) {
                           LogOutUser(client);
                           endTransfer(client);
                           leaveChoice(client);
                       }});
    server->turns.serveWhatMay();
}

Result<void> openStreamPort(StreamPort &port, int number, Client::Transport transport,
                            const Protocol &protocol)
{
    port.socket = std::make_unique<net::THxTcpServer>();
    net::THxTcpServer &socket = *port.socket;
    socket.OnNewClient = [&, transport](int descriptor) {
        port.connections[descriptor] = {{transport, socket.GetClientAddress(descriptor).value_or(QString()),
                                         socket.GetClientPort(descriptor).value_or(QString())},
                                        {}};
    };
    socket.OnDataAvailable = [&, number](const QByteArray &bytes, int descriptor) {
        Connection &connection = port.connections[descriptor];
        const auto sendReply = [&port, descriptor, client = connection.client](const QByteArray &reply) {
            sendOnConnection(port, descriptor, client, reply);
        };
        for (const QByteArray &request : protocol.requestsIn(bytes, connection.rest))
            enqueue({protocol, connection.client, number, socket.GetLastReceiveReceivedCNT(), request,
                     sendReply});
        server->turns.serveWhatMay();
    };
    socket.OnClientAborted = [&](int descriptor) {
        if (const auto gone = port.connections.extract(descriptor))
            forget(gone.mapped().client);
    };
    return socket.SetPort(QString::number(number)).and_then([&] { return socket.Listen(); });
}

void openPort(const char *name, int number, const std::function<Result<void>()> &open)
{
    const Result<void> opened = open();
    if (opened)
        return;
    base::reportFailure(Place::StartTvkNet,
                        QString("The %1 port %2 of the remote control could not be opened. %3")
                            .arg(name, QString::number(number), opened.error()));
    server->unopened.push_back(open);
}

void WDTimerTimer()
{
    constexpr int tickWasSlow = 205, slowMs = 100;
    const quint64 begin = base::GetTickCount64ms();
    const quint64 last = std::exchange(server->lastTickMs, begin);
    // A tick that is late comes before most of the requests that have waited with it.
    const quint64 heardUntil = begin > last + tickMs + slowMs ? last : begin;
    base::guarded(Place::ServiceTimer, [&] {
        const base::ProfileBracket bracket(ProfileSlot::ServiceTimer);
        CheckDirectModeWatchdog(heardUntil);
        endIdleTransfers(heardUntil);
        std::erase_if(server->unopened, [](const auto &open) { return open().has_value(); });
        flushLog();
    });
    if (const auto ms = qint32(base::GetTickCount64ms() - begin); ms > slowMs)
        base::ReportSysEvent({.SysEventID = tickWasSlow, .P1 = ms, .Chan = 0});
}

std::array<qint64, 3> receiveStamps()
{
    const auto stampOf = [](const net::TBaseThread *socket) {
        return socket ? socket->GetLastReceiveReceivedCNT() : 0;
    };
    return {stampOf(server->UDP.get()), stampOf(server->TCP.socket.get()),
            stampOf(server->JSON.socket.get())};
}

} // namespace

Unit &serverUnit()
{
    return server;
}

void StartTvkNet()
{
    CloseTvkNet();
    const Ports ports = ReadPortSettings();
    openPort("UDP", ports.udp, [=] { return openDatagramPort(ports.udp); });
    openPort("TCP", ports.tcp,
             [=] { return openStreamPort(server->TCP, ports.tcp, Client::Tcp, binaryProtocol()); });
    openPort("JSON", ports.json,
             [=] { return openStreamPort(server->JSON, ports.json, Client::Json, json::protocol()); });
    setLogging(false);
    if (!server->WDTimer.isActive()) {
        server->WDTimer.callOnTimeout(WDTimerTimer);
        server->lastTickMs = base::GetTickCount64ms();
        server->WDTimer.start(tickMs);
    }
}

// The timer goes on: a channel in direct mode has now surely lost its client.
extern "C" void CloseTvkNet()
{
    base::guarded(Place::StartTvkNet, [] {
        server->close();
        flushLog();
    });
}

bool isServingRequest()
{
    return server->turns.isServing();
}

void ResetRxMsgCheck()
{
    server->RxMsgCounts = receiveStamps();
}

bool RxMsgCheck()
{
    return server->RxMsgCounts != receiveStamps();
}

} // namespace engine::remote
