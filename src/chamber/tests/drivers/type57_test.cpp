/*
 * Checks a type 57 bench against a simulated bath that speaks short text commands, once on a
 * serial port and once behind a UDP gateway. Both ways use the same answering function, so the
 * driver has to find the same bath on either.
 */
#include "chamber/tests/bench/bench.h"

using namespace test;
using simulator::TextUnit;

namespace {

// Answers RO with the running state and RT with the temperature, and acknowledges the rest with
// OK, even what it doesn't know. From "SS 95.00" sliced(3) leaves "95.00".
QByteArray bath(TextUnit &unit, const QByteArray &request)
{
    if (request == "RO ")
        return unit.climate.isRunning() ? "1\r" : "0\r";
    if (request == "RT ")
        return QByteArray::number(unit.climate.now().celsius, 'f', 1) + "C\r";
    if (request.startsWith("SO "))
        unit.climate.setRunning(request.endsWith('1'));
    if (request.startsWith("SS "))
        unit.climate.set({.celsius = request.sliced(3).toDouble()});
    return "OK\r";
}

} // namespace

TEST(Type57, StartsTheBathForASetPointAndStopsItWithTheTest)
{
    const auto unit = must(simulator::SerialChamber<TextUnit>::start(1, "\r", bath));
    // With the bath at rest RO gives 0, so the driver has to send SO 1 before the set point.
    unit->with([](TextUnit &each) { each.climate.setRunning(false); });
    ChamberBench bench({.type = 57});
    bench.set(1, 100);
    // The order of 100 is cut down to 95, and that value is told and sent.
    EXPECT_TRUE(bench.eventuallyTells("Chamber 1 is set to 95.0 °C"));
    EXPECT_EQ(unit->with([](TextUnit &each) { return each.heard.join('|'); }), "RO |SO 1|SS 95.00");
    EXPECT_EQ(bench.read(1).value().celsius, 95.0f);
    bench.stop(1);
    EXPECT_TRUE(eventually([&] { return !bench.isStopWaiting(1); }));
    EXPECT_FALSE(unit->with([](TextUnit &each) { return each.climate.isRunning(); }));
}

TEST(Type57, IsReachedThroughASerialGatewayToo)
{
    const auto unit = ChamberBench::onUdp<TextUnit>(1, 6767, "\r", bath);
    ChamberBench bench({.type = 57, .system = "Environmental_Chamber_Use_IP=1\n"});
    EXPECT_EQ(bench.read(1).value().celsius, 22.0f);
    unit->with([](auto &peer) { peer.faults.silent = true; });
    EXPECT_FALSE(bench.read(1, std::chrono::seconds(2)));
    EXPECT_TRUE(bench.eventuallyTells("Failed reading chamber 1"));
}
