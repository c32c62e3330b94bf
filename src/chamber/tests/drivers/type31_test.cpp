/*
 * Checks a type 31 bench with three chambers of which only the third is simulated, as a Modbus
 * unit on TCP. The tests make that unit answer in pieces, refuse requests or fall silent, and then
 * look at its registers, at the messages of the bench and at the settings file the driver leaves
 * behind. The register addresses are shared between the simulated unit and the settings text, so
 * they have to change together.
 */
#include "chamber/tests/bench/bench.h"
#include "platform/files/inifile.h"
#include "platform/time/datetime.h"

using namespace test;
using simulator::ModbusUnit;

namespace {

// start, run and stop repeat StartChamberAddr, RunChamberAddr and StopChamberAddr of the settings
// below. If they differed, the driver would write to registers that the simulated chamber does not
// react to.
constexpr quint16 port = 502, reading = 361, setPoint = 2160, start = 100, run = 101, stop = 102;
const QByteArray settings = "[General_Settings]\nMaxChambers=3\n"
                            "[Chamber_003]\nStartChamberAddr=100\nStartChamberValue=1\nRunChamberAddr=101\n"
                            "RunChamberValue=1\nStopChamberAddr=102\nStopChamberValue=5\n";

auto chamberThree()
{
    auto chamber = ChamberBench::onTcp<ModbusUnit>(3, port);
    chamber->with([](auto &peer) {
        ModbusUnit &unit = peer.unit;
        unit.setFloat(reading, 23.5f);
        // Makes the run register follow the orders: a write to 100 sets 101 to 1, which is
        // RunChamberValue, and a write to 102 clears it. Only the address counts, not the value
        // written. The handler is kept in the very unit it refers to.
        unit.onWrite = [&unit](quint16 address) {
            if (address == start || address == stop)
                unit.registers[run] = address == start ? 0x0001 : 0;
        };
    });
    return chamber;
}

} // namespace

TEST(Type31, ServesTheThirdChamberWhileTheFirstTwoAreDead)
{
    const auto chamber = chamberThree();
    chamber->with([](auto &peer) { peer.answersInPieces = true; });
    ChamberBench bench({.type = 31, .settings = settings});
    EXPECT_EQ(bench.read(3).value().celsius, 23.5f);

    bench.set(1, 80);
    // The temperature of -40 has to arrive although the humidity of 250 ordered with it fails.
    bench.set(3, -40, 250);
    EXPECT_TRUE(eventually(
        [&] { return chamber->with([](auto &peer) { return peer.unit.floatAt(setPoint) == -40; }); }));
    EXPECT_EQ(chamber->with([](auto &peer) { return peer.unit.registers[6840]; }), 1713);
    EXPECT_TRUE(bench.eventuallyTells("Failed setting chamber 3")) << "the humidity";

    bench.stop(3);
    EXPECT_TRUE(eventually([&] { return !bench.isStopWaiting(3); }));
    EXPECT_EQ(chamber->with([](auto &peer) { return peer.unit.registers[stop]; }), 5);
    EXPECT_FALSE(bench.read(1, std::chrono::milliseconds(500)));
}

TEST(Type31, AnExceptionIsNoReadingAndNoAcknowledgement)
{
    const auto chamber = chamberThree();
    ChamberBench bench({.type = 31, .settings = settings});
    ASSERT_TRUE(bench.read(3));
    // Far more refusals than the test lasts for, so the set point keeps waiting until the number
    // is put back to 0. It then has to arrive without a new order.
    chamber->with([](auto &peer) { peer.unit.refusals = 1000; });
    bench.set(3, 60);
    EXPECT_TRUE(bench.eventuallyTells("The chamber refuses a request: Modbus exception 6."));
    EXPECT_TRUE(bench.controller->statusOf(3).setPointWaits);
    chamber->with([](auto &peer) { peer.unit.refusals = 0; });
    EXPECT_TRUE(eventually([&] { return !bench.controller->statusOf(3).setPointWaits; }));
    EXPECT_EQ(chamber->with([](auto &peer) { return peer.unit.floatAt(setPoint); }), 60);
}

TEST(Type31, GivesUpAChamberThatStaysAwayButNoneForASecondShortOutage)
{
    for (const bool answersFirst : {true, false}) {
        SCOPED_TRACE(answersFirst);
        const auto chamber = chamberThree();
        const auto setSilent = [&](bool silent) {
            chamber->with([=](auto &peer) { peer.faults.silent = silent; });
        };
        setSilent(!answersFirst);
        // Chambers 1 and 2 are inactive, so chamber 3 alone decides whether the controller wants
        // to end.
        ChamberBench bench({.type = 31,
                            .settings =
                                "[General_Settings]\nMaxChambers=3\nAutoDetectLost=1\nShutdownCount=1\n"
                                "[Chamber_001]\nActive=0\n[Chamber_002]\nActive=0\n"
                                "[Chamber_003]\nResp=40000\n",
                            .haste = 100});
        // In the first round the chamber answers once before it falls silent, in the second it is
        // silent from the start.
        if (answersFirst) {
            ASSERT_TRUE(bench.read(3));
            setSilent(true);
        }
        ASSERT_TRUE(eventually([&] { return bench.controller->wantsToEnd(); }));
        const auto ini = must(platform::IniFile::load(bench.systemFolder + "\\EVType31.ini"));
        // A chamber that answered in this run stays active, one that never did is written as
        // Active=0. The default of 1 makes a missing key count as active, so the second round
        // needs the 0 to be really in the file.
        EXPECT_EQ(ini.readInt(u"Chamber_003", u"Active", 1), answersFirst);
        EXPECT_NEAR(ini.readFloat(u"Chamber_003", u"Resp", 0), platform::now(), 0.1);
        // Counted on from the ShutdownCount=1 of the settings.
        EXPECT_EQ(ini.readInt(u"General_Settings", u"ShutdownCount", 0), 2);
    }
}
