/*
 * Checks the links on which the drivers talk to chambers, over TCP, UDP, HTTP and serial ports,
 * and also the log file and the Modbus frames. The link tests share a fixture with a chamber, a
 * stop source and the wire made from them; they start a simulated unit, open a link to it and ask.
 * Several of them are about what must not happen: taking a reply meant for another request,
 * sharing a gateway, or waiting on after a stop.
 */
#include "chamber/core/links/httplink.h"
#include "chamber/core/links/udplink.h"
#include "chamber/core/logfile.h"
#include "chamber/core/modbus/rtu.h"
#include "chamber/core/modbus/tcp.h"
#include "chamber/tests/bench/bench.h"

#include <QEventLoop>

using namespace chamber;
using namespace test;
using namespace std::chrono_literals;
using simulator::TextUnit;

namespace {

// The request comes without its end, which is put back here: "first" is answered with "first\r\n".
QByteArray echo(TextUnit &, const QByteArray &request)
{
    return request + "\r\n";
}

// The wire takes the stop token and the address of the chamber when it is made, so both have to be
// declared before it.
struct Links : testing::Test {
    Chamber chamber;
    std::stop_source stop;
    Wire wire{stop.get_token(), &chamber};
    QString address = platform::addressText(ChamberBench::addressOf(1));
};

} // namespace

TEST_F(Links, ALateReplyNeverAnswersTheNextRequest)
{
    const auto unit = ChamberBench::onTcp<TextUnit>(1, 7777, "\r\n", echo);
    // The reply comes after 300 ms while the first request waits only 100 ms, so it is still under
    // way when the link connects again.
    unit->with([](auto &peer) { peer.faults = {.lateReplies = 1, .delay = 300ms}; });
    TcpLink link(wire);
    must(link.connect(address, 7777));
    EXPECT_FALSE(link.ask("first\r\n", upTo("\r\n"), 100ms));
    must(link.connect(address, 7777));
    EXPECT_EQ(must(link.ask("second\r\n", upTo("\r\n"))), "second\r\n");

    must(link.ask("third\r\n", upTo("\r\n")));
    unit->with([](auto &peer) { peer.powerCycle(); });
    // The power cut has ended the connection. ask() fails and does not connect again by itself;
    // that is left to the caller.
    EXPECT_FALSE(link.ask("fourth\r\n", upTo("\r\n")));
    EXPECT_FALSE(link.isConnected());
}

TEST_F(Links, GatewaysMayShareAPortButProgramsNoGateway)
{
    constexpr quint16 port = 6767;
    const auto gateway = [](int number) {
        return ChamberBench::onUdp<TextUnit>(number, port, "\r\n", [number](TextUnit &, const QByteArray &) {
            return QByteArray::number(number);
        });
    };
    const auto first = gateway(1), second = gateway(2);
    UdpLink one(wire), two(wire);
    must(one.open(address, port, port));
    must(two.open(platform::addressText(ChamberBench::addressOf(2)), port, port));
    // Both links use the same port. As each gateway answers with its own number, a reply that went
    // to the wrong link would show, also in the second round.
    for (int time = 0; time < 2; ++time) {
        EXPECT_EQ(must(one.ask("?\r\n", 10s)), "1");
        EXPECT_EQ(must(two.ask("?\r\n", 10s)), "2");
    }
    UdpLink other(wire);
    // Refused as long as the first link has this gateway, and allowed once it is closed.
    EXPECT_FALSE(other.open(address, port, port));
    one.close();
    must(other.open(address, port, port));
    EXPECT_EQ(must(other.ask("?\r\n", 10s)), "1");
}

TEST_F(Links, ADriverThatEndsWaitsForNoReply)
{
    const auto unit = ChamberBench::onTcp<TextUnit>(1, 7777, "\r\n", echo);
    unit->with([](auto &peer) { peer.faults.silent = true; });
    // Asks for the end after 100 ms, while the request below would wait for 100 s. The limit of 50
    // s lies far from both, so a slow machine does not matter.
    std::jthread ending([this] {
        std::this_thread::sleep_for(100ms);
        stop.request_stop();
    });
    TcpLink link(wire);
    must(link.connect(address, 7777));
    const auto begun = Clock::now();
    EXPECT_FALSE(link.ask("?\r\n", upTo("\r\n"), 100s));
    EXPECT_LT(Clock::now() - begun, 50s);
}

TEST_F(Links, HttpGivesContentOrSaysWhatIsWrong)
{
    const auto server =
        ChamberBench::onTcp<TextUnit>(1, 80, "\r\n\r\n", [](TextUnit &, const QByteArray &request) {
            const bool isKnown = request.startsWith("GET /state ");
            return QByteArray(isKnown ? "HTTP/1.1 200 OK" : "HTTP/1.1 404 Not Found")
                   + "\r\nContent-Length: 4\r\n\r\n23.5";
        });
    std::jthread([&] { // as on a line of its own
        // Never executed: making it gives this new thread the event dispatcher that Qt's network
        // classes need.
        const QEventLoop dispatcher;
        HttpLink link(wire);
        EXPECT_EQ(must(link.get(QUrl("http://" + address + "/state"))), "23.5");
        // The 404 carries the same four bytes of content, so the status has to decide and not the
        // content. At port 81 below nothing is simulated.
        EXPECT_FALSE(link.get(QUrl("http://" + address + "/other")));
        EXPECT_FALSE(link.get(QUrl("http://" + address + ":81/state")));
    })
        .join();
}

TEST_F(Links, ASerialPortKnowsParityAndSevenBits)
{
    const auto unit = must(simulator::SerialChamber<TextUnit>::start(3, "\r\n", echo));
    unit->answersInPieces = true;
    std::jthread([&] {
        const QEventLoop dispatcher;
        SerialLink link(wire);
        // The text is ASCII and so fits into seven bits; it has to come back unchanged, even in
        // pieces.
        must(link.open(3, {.baud = 19200, .parity = platform::Parity::Even, .sevenDataBits = true}));
        EXPECT_EQ(must(link.ask("T?\r\n", {})), "T?\r\n");
    }).join();
}

TEST(LogFile, MakesRoomWhenItIsLong)
{
    // One byte over the limit, so the first write has to move the content away and the second has
    // to find room.
    const QString path = putFile("C:\\Data\\Chambers.log", QByteArray(LogFile::longest + 1, 'x'));
    LogFile log(path);
    log.write("first");
    log.write("second");
    EXPECT_THAT(contentOf(path).toStdString(), testing::MatchesRegex(".*\tfirst\r\n.*\tsecond\r\n"));
    // Exactly the size from before, so "first" was not added until the file had been moved.
    EXPECT_EQ(contentOf(path + ".old").size(), LogFile::longest + 1);
}

TEST(Modbus, FramesAreThoseOfTheWire)
{
    using namespace modbus;
    const auto hex = [](const QByteArray &bytes) { return bytes.toHex(' ').toUpper(); };
    // 360 is 0x0168, sent high byte first. The CRC at the end goes low byte first, as Modbus RTU
    // has it.
    EXPECT_EQ(hex(rtuRequest(1, 3, 360, 2)), "01 03 01 68 00 02 44 2B");
    // 23.5 is 0x41BC0000 as a float. With the low register first, 0000 goes out before 41BC.
    EXPECT_EQ(hex(rtuWrite(2, 2160, floatBytes(23.5f, FloatOrder::LowRegisterFirst))),
              "02 10 08 70 00 02 04 00 00 41 BC AD EE");
    // The length 9 counts the bytes that follow it: unit, function, two for the address, two for
    // the count, the byte count and two of data. The byte count of 4 stands as given and isn't
    // worked out from the data.
    EXPECT_EQ(hex(encode({.unit = 9,
                          .function = WriteSeveral,
                          .first = 8,
                          .count = 2,
                          .data = registerBytes(215),
                          .byteCount = 4},
                         1)),
              "00 01 00 00 00 09 09 10 00 08 00 02 04 00 D7");

    QByteArray arrived = QByteArray::fromHex("000100000005010302 0007 000200000005 010302 0008 0003");
    EXPECT_EQ(contentOf(replyTo(2)(arrived).value()).value().toHex(), "0008")
        << "the first answers another request";
    // Two frames of 11 bytes are taken from the 24 that arrived. The 0003 left over begins the
    // next frame and has to stay for the following call.
    EXPECT_EQ(arrived.size(), 2);
}
