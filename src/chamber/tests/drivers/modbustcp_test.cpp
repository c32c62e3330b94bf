/*
 * Runs the drivers for chambers on Modbus TCP against simulated ones and checks what belongs to
 * single types: who starts and stops a chamber, which limits correct a set point, when settings
 * are sent again and which register is believed. A test starts its chambers first, then the bench,
 * and compares what the chamber has heard or become with what the controller tells. Hooks on reads
 * and writes let a chamber refuse or correct at a chosen moment.
 */
#include "chamber/tests/bench/bench.h"
#include "simulator/chamber/modbuschamber.h"

using namespace test;
using simulator::ModbusChamber;
using simulator::ModbusRack;
using testing::ElementsAre;

namespace {

const QByteArray fourChambers = "[General_Settings]\nMaxChambers=4\n";
// Both baths tell their temperature in register 1, apart from the register of their set point.
const QByteArray fourBaths = fourChambers + "[Chamber_003]\nReadTempAddr=1\n[Chamber_004]\nReadTempAddr=1\n";

// Empty when no reading came as well as when one came without a temperature.
std::optional<float> celsius(ChamberBench &bench, int chamber)
{
    const auto reading = bench.read(chamber);
    return reading ? reading->celsius : std::nullopt;
}

template<typename Chamber>
bool runs(Chamber &chamber)
{
    return chamber->with([](auto &peer) { return peer.unit.climate.isRunning(); });
}

// The data of the requests with this function code, in hex. In a Modbus TCP frame 7 bytes of
// header come first, then the function code at index 7 and its data from index 8. Function 16
// starts with the register and the count, function 6 with the register and its value.
QByteArrayList heardBy(auto &chamber, char function)
{
    return chamber->with([&](auto &peer) {
        QByteArrayList frames;
        for (const QByteArray &frame : peer.unit.heard) {
            if (frame.at(7) == function)
                frames << frame.sliced(8).toHex();
        }
        return frames;
    });
}

} // namespace

TEST(ModbusTcpTypes, KeepEachChamberAtItsOwnSetPointWhileTheFirstTwoAreDead)
{
    struct Case {
        int type;
        quint16 port;
        bool starts;
    };
    // The last member says whether the type's driver starts and stops its chamber. The others
    // leave that to the chamber itself.
    for (const Case &each : {Case{32, 502, false}, Case{40, 3000, true}, Case{51, 502, true},
                             Case{53, 502, true}, Case{55, 502, false}, Case{65, 502, true}}) {
        SCOPED_TRACE(each.type);
        const auto third = ChamberBench::onTcp<ModbusChamber>(3, each.port, each.type);
        const auto fourth = ChamberBench::onTcp<ModbusChamber>(4, each.port, each.type);
        // A reply that arrives in pieces has to be put together before it is read.
        third->with([](auto &peer) { peer.answersInPieces = true; });
        ChamberBench bench({.type = each.type, .settings = each.type == 53 ? fourBaths : fourChambers});
        bench.set(1, 90);
        bench.set(3, 30.5f);
        bench.set(4, 45.5f);
        EXPECT_TRUE(bench.reaches(3, 30.5f));
        EXPECT_TRUE(bench.reaches(4, 45.5f));
        // The order for a dead chamber is kept, and it has not held up the two that answer.
        EXPECT_TRUE(bench.controller->statusOf(1).setPointWaits);

        bench.stop(3);
        EXPECT_TRUE(eventually([&] { return !bench.isStopWaiting(3); }));
        // A driver that doesn't start its chamber doesn't stop it either. The stop order is taken
        // off all the same, so nothing waits for it.
        EXPECT_EQ(runs(third), !each.starts);
        EXPECT_TRUE(runs(fourth));

        fourth->with([&](auto &peer) {
            peer.powerCycle();
            // After the power cycle a chamber whose driver starts it stands still, and the next
            // set point has to start it again. The others are put back to running by hand.
            peer.unit.climate.setRunning(!each.starts);
        });
        bench.set(4, 60);
        EXPECT_TRUE(bench.reaches(4, 60));
    }
}

TEST(Type51, StartsForAHumidityAloneAndLeavesTheTemperature)
{
    for (const int type : {51, 65}) {
        const auto chamber = ChamberBench::onTcp<ModbusChamber>(3, 502, type);
        ChamberBench bench({.type = type, .settings = fourChambers + "[Chamber_003]\nSetHumAddr=2790\n"});
        bench.set(3, {}, 99);
        EXPECT_TRUE(bench.eventuallyTells("Out of range: Setpoint corrected to maximum of 95%RH"));
        EXPECT_TRUE(bench.eventuallyTells("Chamber 3 is set to 95.0 %RH"));
        EXPECT_TRUE(runs(chamber));
        // No temperature was ordered, so none may be sent, not even a default.
        EXPECT_EQ(bench.controller->statusOf(3).sent.celsius, std::nullopt);
        // The ordered 99 % is cut to 95, the float 42BE0000, and goes low word first to 0AE6, the
        // register 2790 from the settings.
        EXPECT_EQ(heardBy(chamber, 16).last(), "0ae600020400"
                                               "0042be");
    }
}

TEST(Type51, TheSetPointMinus99IsAStopAndIsNeverWritten)
{
    const auto chamber = ChamberBench::onTcp<ModbusChamber>(3, 502, 51);
    ChamberBench bench({.type = 51, .settings = fourChambers});
    for (const bool isRunning : {true, false}) {
        chamber->with([&](auto &peer) {
            peer.unit.climate.setRunning(isRunning);
            peer.unit.heard.clear();
        });
        bench.set(3, -99.2f);
        // The remainder is below 8 when the flags of value 8 and 16 are both clear. The chamber
        // must stand still as well, as the flags may go first.
        EXPECT_TRUE(eventually([&] { return bench.share.flags(3) % 32 < 8 && !runs(chamber); }))
            << "set point or stop still waits";
        // A running chamber gets one write, 003E or '>' to register 40D2, which is 16594. One that
        // already stands still gets none, and in neither case does a set point go out.
        EXPECT_EQ(heardBy(chamber, 16), isRunning ? QByteArrayList{"40d2000102003e"} : QByteArrayList());
    }
}

TEST(Type51, AChamberThatRefusesItsHumidityStillTellsItsTemperature)
{
    const auto chamber = ChamberBench::onTcp<ModbusChamber>(3, 502, 51);
    chamber->with([](auto &peer) {
        ModbusChamber &unit = peer.unit;
        // The unit's own handler is kept and called first, so the chamber goes on showing its
        // values.
        unit.onRead = [&unit, show = unit.onRead](quint16 address) {
            show(address);
            // Reading the temperature at 2820 sets one refusal for the request behind it. A read
            // of any other register takes it back to zero.
            unit.refusals = address == 2820; // the next request
        };
    });
    ChamberBench bench({.type = 51, .settings = fourChambers});
    EXPECT_EQ(celsius(bench, 3), 22);
    EXPECT_TRUE(bench.eventuallyTells("Humidity: The chamber refuses a request: Modbus exception 6."));
}

TEST(Type32, ConfiguresEachChamberOnceAndAgainAfterItsSettingsHaveChanged)
{
    const auto chamber = ChamberBench::onTcp<ModbusChamber>(3, 502, 32);
    ChamberBench bench({.type = 32, .settings = fourChambers});
    // Register 0B9E is written with 003B each time the chamber is configured, so these frames
    // count the configurations.
    const auto timesConfigured = [&] { return heardBy(chamber, 6).count("0b9e003b"); };
    const auto heatGain = [&] { return chamber->with([](auto &peer) { return peer.unit.floatAt(2370); }); };
    EXPECT_TRUE(bench.reaches(3, 22));
    EXPECT_EQ(heatGain(), 8);
    bench.set(3, 35.5f);
    EXPECT_TRUE(eventually([&] { return bench.controller->statusOf(3).sent.celsius == 35.5f; }));
    // A set point alone must not configure the chamber once more.
    EXPECT_EQ(timesConfigured(), 1);

    // The key lands in General_Settings, the last section of the text, and so holds for all
    // chambers. The controller has to notice the changed file while it runs, without a new order.
    putFile(bench.systemFolder + "\\EVType32.ini", fourChambers + "PHeat=9.5\n");
    EXPECT_TRUE(eventually([&] { return timesConfigured() == 2; }));
    EXPECT_EQ(heatGain(), 9.5f);
}

// Its settings as delivered name one register for both.
TEST(Type53, ASetPointThatIsReadBackIsNoTemperature)
{
    const auto bath = ChamberBench::onTcp<simulator::ModbusUnit>(1, 502);
    // Set point and temperature both start at 20.00 °C, and without ReadTempAddr the driver reads
    // the set point's register 0. After the order for 45 that register jumps there at once, which
    // no bath does.
    bath->with([](auto &peer) { peer.unit.registers = {{0, 2000}, {1, 2000}, {20, 1}}; });
    ChamberBench bench({.type = 53});
    EXPECT_TRUE(bench.reaches(1, 20));
    bench.set(1, 45);
    EXPECT_TRUE(
        bench.eventuallyTells("Enter the register of its temperature as ReadTempAddr in EVType53.ini."));
    // Set points go on working after that, but no reading is given any more.
    bench.set(1, 46);
    EXPECT_TRUE(bench.eventuallyTells("Chamber 1 is set to 46.0 °C"));
    EXPECT_FALSE(bench.read(1, std::chrono::milliseconds(500)));
}

TEST(Type53, ABathThatWasAwayUntilItWasWarmTellsItsTemperature)
{
    const auto bath = ChamberBench::onTcp<simulator::ModbusUnit>(1, 502);
    bath->with([](auto &peer) {
        peer.unit.registers = {{0, 2000}, {1, 2000}, {20, 1}};
        // The request after a write is refused, so the driver can't look at the register right
        // behind its set point. When it next sees 45, the bath may really have got there, and the
        // value has to count as a temperature.
        peer.unit.onWrite = [&unit = peer.unit](quint16) { unit.refusals = 1; };
    });
    ChamberBench bench({.type = 53});
    EXPECT_TRUE(bench.reaches(1, 20));
    bench.set(1, 45);
    EXPECT_TRUE(bench.reaches(1, 45));
}

TEST(Type53, LearnsALimitFromAUnitThatCorrectsTheSetPoint)
{
    const auto chamber = ChamberBench::onTcp<ModbusChamber>(3, 502, 53);
    chamber->with([](auto &peer) {
        ModbusChamber &unit = peer.unit;
        unit.onWrite = [&unit, obey = unit.onWrite](quint16 address) {
            // The unit lifts anything below 500, that is 5.00 °C. The order of 2 is first
            // corrected to 3.00 by the driver, sent as 300 and stored as 500. From that difference
            // the driver learns the new minimum of 5.
            if (address == 0)
                unit.registers[address] = std::max<quint16>(unit.registers[address], 500);
            // Called after the correction, so the simulated chamber follows the corrected value.
            obey(address);
        };
    });
    ChamberBench bench({.type = 53, .settings = fourBaths});
    putFile(bench.systemFolder + "\\Debug.ini", "\n");
    bench.set(3, 2);
    EXPECT_TRUE(bench.eventuallyTells("Out of range: Setpoint corrected to minimum Set-point of: 3.00"));
    EXPECT_TRUE(bench.eventuallyTells("Chamber 3 minimum Set-point temperature is: 5.00 degC"));
    // The learnt limit is also stored in the settings, where the next start finds it.
    EXPECT_TRUE(eventually(
        [&] { return contentOf(bench.systemFolder + "\\EVType53.ini").contains("MinSetPoint=5\r"); }));
    EXPECT_TRUE(bench.reaches(3, 5));
    // Far below the minimum, this is taken as a stop and not corrected to 5.
    bench.set(3, -999);
    EXPECT_TRUE(eventually([&] { return !runs(chamber); }));
}

TEST(Type52, EachControllerGetsOnlyWhatIsMeantForItsDevices)
{
    const auto first = ChamberBench::onTcp<ModbusRack>(1, 502);
    const auto second = ChamberBench::onTcp<ModbusRack>(2, 502);
    ChamberBench bench(
        {.type = 52,
         .settings = "[General_Settings]\nMaxChambers=38\nController_Count=3\n"
                     "[Controller_2]\nIP_Addr=192.168.127.102\n[Controller_3]\nIP_Addr=192.168.127.103\n"
                     "[Chamber_01]\nController=3\n[Chamber_02]\nController=3\n"
                     "[Chamber_38]\nController=2\n",
         .haste = 100});
    // Chamber 37 names no controller and is reached at the first rack, while 38 is at the second.
    // The third address has no rack, which leaves chamber 1 without a reading at the end.
    bench.set(37, 21.5f);
    bench.set(38, 130);
    EXPECT_TRUE(bench.reaches(37, 21.5f));
    EXPECT_TRUE(bench.reaches(38, 120));
    // Each frame starts with its register and ends with its value. Chamber 37 gets 0 in register
    // 0427 and then 00D7, 215 tenths, in 03E8. Chamber 38 uses the registers one higher and gets
    // 04B0, 1200 tenths, because 130 °C is cut to 120.
    EXPECT_THAT(heardBy(first, 16), ElementsAre("0427000204"
                                                "0000",
                                                "03e800020400d7"));
    EXPECT_THAT(heardBy(second, 16), ElementsAre("0428000204"
                                                 "0000",
                                                 "03e900020404b0"));
    bench.stop(37);
    EXPECT_TRUE(eventually([&] { return !bench.isStopWaiting(37); }));
    // The stop writes 1 where the start wrote 0.
    EXPECT_EQ(heardBy(first, 16).last(), "04270002040001");
    EXPECT_FALSE(bench.read(1, std::chrono::milliseconds(200)));
}

TEST(Type52, EndsWithTooManyDevicesOnAChannel)
{
    // Has to be there before the bench, since the controller rejects these settings while it is
    // being made and shows its message then.
    Operator someone;
    ChamberBench bench({.type = 52, .settings = "[Controller_1]\nChannel_2_Device_Count=37\n"});
    EXPECT_TRUE(bench.controller->wantsToEnd());
    // Exactly one message, even though the controller is still there after asking to end.
    EXPECT_TRUE(eventually([&] { return someone.seen().size() == 1; }));
}
