#include "utilities/dhcp/windows/dhcpform.h"

#include "formats/config/installation.h"
#include "formats/rootconfig.h"
#include "platform/bytes.h"
#include "platform/files/files.h"
#include "platform/files/inichange.h"
#include "platform/messages.h"
#include "platform/network/ethernet.h"
#include "platform/uithread.h"

#include <QPlainTextEdit>

#include <future>

namespace dhcp {
namespace {

using namespace std::chrono_literals;
using records::IpRequest;

constexpr int ticksOfRest = 2, firstLook = 10, ticksBetweenLooks = 5, mostMemoLines = 1000;

QString systemFolder()
{
    const auto root = formats::readIncompleteRootConfig();
    const QString folder = root && !root->rootFolder.isEmpty() ? root->systemFolder() : QString();
    return platform::fileExists(folder + "\\System.ini") ? folder : QString();
}

bool warnUnless(const auto &result)
{
    if (!result)
        qCWarning(lcDhcp).noquote() << result.error();
    return result.has_value();
}

} // namespace

TTrevikDHCPForm::TTrevikDHCPForm() : m_memo(new QPlainTextEdit)
{
    setObjectName("TrevikDHCPForm");
    setWindowTitle("Trevik DHCP Server");
    m_memo->setObjectName("Memo");
    m_memo->setReadOnly(true);
    m_memo->setMaximumBlockCount(mostMemoLines);
    auto *layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    layout->addWidget(m_memo);
    resize(310, 121);

    HideTimer.setSingleShot(true);
    HideTimer.callOnTimeout(this, [this] { HideTimerTimer(); });
    ReqTimer.callOnTimeout(this, [this] { ReqTimerTimer(); });
    ReqTimer.start(1s);
}

TTrevikDHCPForm::~TTrevikDHCPForm()
{
    UDP.reset();
    // Its thread may be waiting for this one.
    const auto ended = std::async(std::launch::async, [this] { m_engineLink.reset(); });
    platform::waitServingCalls([&] { return ended.wait_for(0s) == std::future_status::ready; });
}

void TTrevikDHCPForm::start()
{
    show();
    if (const auto ready = InitIP(); !ready) {
        HaltIt = true;
        platform::complain(QString("TvkIP initialization failed!\n\n" + ready.error()).trimmed());
    }
    HideTimer.start(100ms);
}

Result<void> TTrevikDHCPForm::InitIP()
{
    qCDebug(lcDhcp, "TVKIP: <Func::InitIP>: Initializing TVKIP");
    SystemPath = systemFolder();
    qCDebug(lcDhcp, "TVKIP: SystemPath <%s>", qUtf8Printable(SystemPath));
    if (SystemPath.isEmpty()) {
        platform::complain("Failed to acquire system path!");
        return failure(QString());
    }
    QString adapter;
    const auto read = platform::changeIni(SystemPath + "\\System.ini", [&](platform::IniFile &ini) {
        adapter = platform::trim(ini.readString(u"System_Settings", u"Net_Adapter_Name"));
        platform::settle(ini, u"TvkIP", u"ExitOnTvkTest", WatchTvkTest);
    });
    if (!read)
        return read;
    if (adapter.isEmpty()) {
        platform::complain("Invalid LAN Adapter name!");
        return failure(QString());
    }
    return findOwnAddress(adapter)
        .and_then([this](const ServerAddress &own) {
            m_server = own;
            m_clients.emplace(SystemPath, own.MyIPaddr);
            return m_clients->load();
        })
        .and_then([this] { return listen(); })
        .map([this] { serveEngine(); });
}

Result<ServerAddress> TTrevikDHCPForm::findOwnAddress(const QString &adapterName) const
{
    qCDebug(lcDhcp, "TVKIP: Adapter Name[1]: <%s>", qUtf8Printable(adapterName));
    const auto adapters = platform::listAdapters();
    if (!adapters)
        return failure(adapters.error());
    const auto adapter = std::ranges::find(*adapters, adapterName, &platform::Adapter::name);
    if (adapter == adapters->end())
        return failure(QString("There is no network adapter \"%1\". Choose the tester's with "
                               "\"Set Net Adapter\" in its maintenance window.")
                           .arg(adapterName));
    qCDebug(lcDhcp, "TVKIP: Adapter Desc[A]: <%s>", qUtf8Printable(adapter->description));
    const ServerAddress own{IPStrToAddr(adapter->address), IPStrToAddr(adapter->mask)};
    if (own.MyIPaddr == TIPAddr{} || adapter->isLeased)
        return failure(QString("The network adapter \"%1\" needs a fixed address.").arg(adapterName));
    qCDebug(lcDhcp, "TVKIP: MyIPAddr: <%s>", qUtf8Printable(adapter->address));
    qCDebug(lcDhcp, "TVKIP: SubNet: <%s>", qUtf8Printable(adapter->mask));
    return own;
}

Result<void> TTrevikDHCPForm::listen()
{
    TIPAddr everybody = m_server.MyIPaddr;
    everybody.back() = 255;
    QString reason;
    auto socket = std::make_unique<net::THxUdp>();
    socket->OnNotify = [&reason](const QString &text) { reason = text; };
    socket->OnDataAvailable = [this](const QByteArray &bytes, const QString &remoteIp, const QString &port) {
        RequestQueue.push({bytes.left(sizeof(TDHCP)), remoteIp, port});
    };
    const auto set = socket->SetDestinationPort("68")
                         .and_then([&] { return socket->SetDestinationAddress(IPAddrToStr(everybody)); })
                         .and_then([&] { return socket->SetListeningPort("67"); });
    if (!set)
        return set;
    if (!socket->Listening())
        return failure("Port 67 can't be had: " + reason
                       + "\nNo other DHCP server may run on this computer, and this one needs the capability "
                         "CAP_NET_BIND_SERVICE (see docs/real-boards.md).");
    socket->OnNotify = {};
    UDP = std::move(socket);
    return {};
}

// Devices get their addresses even if the engine can't ask for them.
void TTrevikDHCPForm::serveEngine()
{
    auto block = platform::SharedMemory::open(records::ipClientBlockName, sizeof(TClient));
    if (warnUnless(block))
        m_answer = std::move(*block);
    auto link =
        platform::RequestServer::serve(records::ipRequestName, [this](qint64 request, qint64 argument) {
            platform::callOnUi([&] { answerEngine(request, argument); });
        });
    if (warnUnless(link))
        m_engineLink = std::move(*link);
}

void TTrevikDHCPForm::answerEngine(qint64 request, qint64 argument)
{
    if (request == qint64(IpRequest::Stop) && argument == records::ipStopConfirmation) {
        HaltIt = true;
        HideTimer.start(50ms);
        return;
    }
    if (!m_answer)
        return;
    const std::vector<TClient> &clients = m_clients->ClientList;
    const auto answer = [this](const auto &value) {
        std::ranges::copy(platform::bytesOf(value), m_answer->bytes().begin());
    };
    const auto answerClient = [&](size_t index) {
        answer(index < clients.size() ? clients[index] : TClient{});
    };
    if (request == qint64(IpRequest::ReloadFixedAddresses) && argument == 1)
        warnUnless(m_clients->LoadFixedAddresses());
    else if (request == qint64(IpRequest::Count))
        answer(quint32(clients.size()));
    else if (request == qint64(IpRequest::ByIndex))
        answerClient(quint32(argument));
    else if (request == qint64(IpRequest::ByBoardAddress))
        answerClient(size_t(m_clients->GetClientNumFromRAWAddr(quint16(argument))));
}

// After a rest it takes up to three ticks until a request is answered, and then there is one at each. Those
// of strangers, which come from every network of this computer, take nobody's turn.
void TTrevikDHCPForm::ReqTimerTimer()
{
    if (WaitTime < ticksOfRest) {
        ++WaitTime;
    } else if (RequestQueue.empty()) {
        WaitTime = 0;
    } else {
        for (bool isServed = false; !isServed && !RequestQueue.empty();) {
            const Waiting next = std::move(RequestQueue.front());
            RequestQueue.pop();
            isServed = handle(next.datagram, next.remoteIp, next.port);
        }
    }
    if (WatchTvkTest)
        SelfTerminate();
}

bool TTrevikDHCPForm::handle(const QByteArray &datagram, const QString &remoteIp, const QString &port)
{
    m_memo->appendPlainText("Listening at port " + UDP->ListeningPort());
    m_memo->appendPlainText("Message from " + remoteIp + " at port " + port);
    m_memo->appendPlainText(remoteIp);
    qCDebug(lcDhcp, "Processing request");
    bool isServed = false;
    const Handled handled = ManageDHCPRequest(*m_clients, m_server, platform::valueAt<TDHCP>(datagram),
                                              [&](QByteArrayView reply) {
                                                  isServed = true;
                                                  (void)UDP->SendData(reply); // the device asks again
                                              });
    QStringList lines;
    if (const auto &client = handled.assigned) {
        lines << "New DHCP assigment:"
              << "IP address:  " + IPAddrToStr(client->ClientIPAddr)
              << "MAC address: " + macText(client->ClientMACAddr)
              << "Device type: " + describe(client->ClientType);
    }
    if (!handled.problem.isEmpty())
        lines << handled.problem;
    if (!lines.isEmpty())
        ShowIt(lines.join(u'\n'));
    return isServed;
}

void TTrevikDHCPForm::SelfTerminate()
{
    if (UpTime++ < firstLook)
        return;
    UpTime = ticksBetweenLooks;
    if (formats::isRunning(formats::Tester::TG))
        return;
    qCDebug(lcDhcp, "Trevik DHCP Server closing...");
    close();
}

void TTrevikDHCPForm::HideTimerTimer()
{
    hide();
    if (HaltIt)
        closed();
}

void TTrevikDHCPForm::ShowIt(const QString &text)
{
    m_memo->setPlainText(text);
    showNormal();
    raise();
    activateWindow();
}

void TTrevikDHCPForm::closeEvent(QCloseEvent *event)
{
    QWidget::closeEvent(event);
    closed();
}

} // namespace dhcp
