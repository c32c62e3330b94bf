#include "nettools/boardloader/discovery.h"

#include "net/addresses.h"
#include "nettools/boardloader/boardsocket.h"
#include "platform/bytes.h"
#include "platform/time/clock.h"
#include "records/devices/r950.h"

namespace boardloader {
namespace {

using namespace records;
using enum R950Product;

constexpr quint32 boardNetwork = 0xC0A87F00; // 192.168.127.0
constexpr int lastOctet = 255, lastOctetOfScan = 79, lastOctetBeforeBuckBoost = 59, lastBuckBoostOctet = 80;
constexpr int separateBuckBoost = 1; // the style whose channels have addresses of their own
constexpr quint16 queryPort = 65533, firstUploadPort = 60000;
constexpr int queries = 3, noAnswer = -1;
constexpr int checkingLine = 6, foundLine = 8;

struct Wanted {
    std::vector<R950Product> products;
    const char *words = "";

    bool has(int product) const
    {
        return std::ranges::any_of(products, [&](R950Product each) { return int(each) == product; });
    }
};

const Wanted anyChannelBoard{
    {Controller, Brick, MiniBrick, Pic, R560Controller, R560Brick, R560ComboController, R560ComboBrick},
    "C:1, B:2,4, A:3, P:16"};
const Wanted controller{{Controller, Pic, R560Controller, R560ComboController}, "1, 10, 32"};
const Wanted brick{{Brick, MiniBrick, Pic, R560Brick, R560ComboBrick}, "2, 4, 16 or 33"};
const Wanted buckBoost{{Brick, MiniBrick, Pic}, "2, 4, 16 or 33"};
const Wanted auxiliary{{Auxiliary, MiniAuxiliary}, "3, 5"};
const Wanted countedController{{Controller, Pic}}, countedBrick{{Brick, MiniBrick}};

quint32 addressOf(int octet)
{
    return boardNetwork | quint8(octet);
}

QString textOf(int octet)
{
    return platform::addressText(addressOf(octet));
}

// The milliseconds that two pings took, if both were answered.
std::optional<int> ping(int octet)
{
    const quint64 start = platform::tick64();
    if (!net::PingHost(textOf(octet)) || !net::PingHost(textOf(octet)))
        return std::nullopt;
    return int(platform::tick64() - start);
}

struct Discovery {
    const TTrevikSystem &system;
    const HardwareConfig &config;
    const Pace &pace;
    Log &log;
    const std::function<void()> &between;
    BoardSocket &UdpCom;
    std::vector<UploadOrder> found;

    int ask(platform::Endpoint board, QByteArrayView request, qsizetype productAt)
    {
        UdpCom.send(board, request);
        const auto reply = UdpCom.receive(std::chrono::steady_clock::now() + pace.query);
        return reply ? platform::valueAt<u8>(*reply, productAt) : noAnswer;
    }

    int QueryProductId(int octet, bool isAux = false)
    {
        const quint32 address = addressOf(octet);
        if (isAux
            && ask({address, r950MeasurementPort}, platform::bytesOf(TPCMsg()), offsetof(TPCMsg, AsBytes))
                   == int(Auxiliary))
            return int(Auxiliary);
        return ask({address, config.port}, platform::bytesOf(TCPDU()), offsetof(R950LoaderReply, product));
    }

    // Ends the board's line.
    bool judge(int octet, int product, const Wanted &wanted, int digits = 1)
    {
        log.last() += " -- pdt-id: ";
        if (!wanted.has(product)) {
            log.last() += QString("%1: Error <bad id>, wants %2").arg(product).arg(wanted.words);
            return false;
        }
        log.last() += QString::asprintf("%.*d", digits, product);
        const platform::Endpoint board{addressOf(octet), config.port};
        if (std::ranges::find(found, board, &UploadOrder::board) == found.end())
            found.push_back(
                {board, product, ProductImage(system, product), quint16(firstUploadPort + found.size())});
        return true;
    }

    bool probe(const QString &name, int octet, const Wanted &wanted)
    {
        between();
        const std::optional<int> time = ping(octet);
        log.add(QString("[%1]\tping: %2, resp: %3")
                    .arg(name, textOf(octet), time ? QString("%1 ms").arg(*time) : "None"));
        if (!time)
            return false;
        int product = noAnswer;
        for (int query = 0; query < queries && !wanted.has(product); ++query)
            product = QueryProductId(octet, &wanted == &auxiliary);
        return judge(octet, product, wanted);
    }

    // Boards with consecutive addresses; `name` gets the number from 1.
    void probeRow(const std::function<QString(int)> &name, int firstOctet, int count, const Wanted &wanted)
    {
        for (int index = 0; index < count && firstOctet <= lastOctet - index; ++index)
            probe(name(index + 1), firstOctet + index, wanted);
    }

    void scanMultiSystem()
    {
        const int last = system.BuckBoostStyle != 0 ? lastOctetBeforeBuckBoost : lastOctetOfScan;
        int bricks = 0, controllers = 0;
        for (int octet = std::max(0, config.firstProcessorOctet); octet <= last; ++octet) {
            log.line(checkingLine) = "Checking... Address " + textOf(octet);
            between();
            if (const std::optional<int> time = ping(octet)) {
                log.line(foundLine) = "Found...";
                log.add("pinging: " + textOf(octet) + QString::asprintf(", resp: %.2d ms", *time));
                int product = noAnswer;
                for (int query = 0;
                     query < queries && !countedController.has(product) && !countedBrick.has(product);
                     ++query) {
                    log.line(checkingLine) += u'.';
                    product = QueryProductId(octet);
                }
                controllers += countedController.has(product);
                bricks += countedBrick.has(product);
                judge(octet, product, anyChannelBoard, 2);
            }
            if (bricks == config.bricks && controllers == config.controllerBoards)
                return;
        }
    }

    void probeBuckBoost()
    {
        const std::optional<int> first = lastOctetOf(system.FirstBuckBoostAddr);
        if (!first || *first < 0 || *first >= lastBuckBoostOctet) {
            log.add(" -- invalid buck-boost address in system.ini");
            return;
        }
        int channels = 0;
        for (int octet = *first; octet <= lastBuckBoostOctet && channels < config.bricks; ++octet)
            channels += probe(QString("Buck-Boost-Chan%1").arg(channels), octet, buckBoost);
    }

    void run()
    {
        if (config.isMultiSystem) {
            scanMultiSystem();
        } else {
            const int first = std::min(config.firstProcessorOctet, lastOctet + 1);
            probeRow([](int) { return "Ctlr"; }, first, config.controllerBoards, controller);
            probeRow([](int k) { return QString("Brk%1").arg(k); }, first + 1, config.bricks, brick);
        }
        if (system.BuckBoostStyle == separateBuckBoost)
            probeBuckBoost();
        probeRow([](int k) { return QString("Aux%1").arg(k); }, config.firstAuxOctet, config.auxBoards,
                 auxiliary);
    }
};

} // namespace

std::vector<UploadOrder> DiscoverBoards(const TTrevikSystem &system, const HardwareConfig &config,
                                        const Pace &pace, Log &log, const std::function<void()> &between)
{
    log.add();
    log.add("-- Discover Board(s)");
    Result<BoardSocket> socket = BoardSocket::open(queryPort);
    if (!socket) {
        log.add("-- " + socket.error());
        return {};
    }
    Discovery discovery{system, config, pace, log, between, *socket};
    discovery.run();
    return std::move(discovery.found);
}

} // namespace boardloader
