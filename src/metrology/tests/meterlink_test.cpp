#include "metrology/meterlink.h"

#include "simulator/meter/meter.h"
#include "testing/support.h"

#include <QElapsedTimer>

namespace metrology {
namespace {

using namespace std::chrono_literals;
using simulator::Meter;

TEST(MeterReplies, CountOnlyWhenTheyAreNumbers)
{
    EXPECT_EQ(meterReading(u"+1.23456E-03"), 0.00123456);
    for (const char *line : {"", "ERROR", "+9.90000000E+37", "-9.9E37", "+1?5E+00", "1.5,1.6", "nan"})
        EXPECT_FALSE(meterReading(QString(line))) << line;
    EXPECT_EQ(ParseMeterNumber(u"+2.84375000E+017 C\n99"), "28.4");
    EXPECT_EQ(ParseMeterNumber(u"28"), "");
    EXPECT_GT(readingTime(100), 4s);
}

TEST(MeterLink, JoinsASplitReplyAndDropsTheTailOfALateOne)
{
    const auto meter =
        test::must(simulator::SimulatedMeter::start([] { return Meter::Input{.volts = 1.25}; }));
    MeterLink link;
    link.beginConnect("192.168.127.200");
    ASSERT_TRUE(test::eventually([&] { return link.isConnected(); }));
    const auto ask = [&](const char *command, std::chrono::milliseconds wait) {
        link.query(command, wait);
        test::eventually([&] { return !link.isWaiting(); });
        return link.reply();
    };

    meter->with([](Meter &device) { device.answersInPieces = true; });
    EXPECT_EQ(ask("READ?", 10s), "+1.25000000E+00");

    // The tail, "0000E+00", would pass for a reading of 0.
    meter->with([](Meter &device) { device.betweenPieces = 1500ms; });
    EXPECT_FALSE(ask("READ?", 500ms));
    meter->with([](Meter &device) { device.answersInPieces = false; });
    EXPECT_FALSE(ask("NOTHING?", 1500ms));
    EXPECT_EQ(ask("READ?", 10s), "+1.25000000E+00");

    meter->with(&Meter::powerCycle);
    EXPECT_TRUE(test::eventually([&] { return !link.isConnected(); }));
    EXPECT_FALSE(ask("READ?", 10s));
}

TEST(MeterLink, GivesUpAnAttemptToConnectAtOnce)
{
    // A listener whose queue is full neither accepts nor refuses.
    const platform::Endpoint address{Meter::usualAddress, MeterLink::scpiPort};
    std::vector<platform::Socket> sockets;
    sockets.push_back(*platform::Socket::open(platform::Socket::Kind::Tcp));
    ASSERT_TRUE(sockets.back().listen(address, 0));
    do
        sockets.push_back(*platform::Socket::open(platform::Socket::Kind::Tcp));
    while (sockets.back().connect(address, 100ms));

    QElapsedTimer watch;
    watch.start();
    MeterLink link;
    for (const bool atOnce : {true, false}) {
        link.beginConnect("192.168.127.200");
        if (!atOnce)
            test::processEventsFor(100ms);
        EXPECT_TRUE(link.isConnecting());
        link.close();
    }
    EXPECT_LT(watch.elapsed(), 10'000);
}

} // namespace
} // namespace metrology
