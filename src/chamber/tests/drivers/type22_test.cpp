/*
 * Drives a type 22 bench against simulated Modbus units that share one UDP gateway, and compares
 * what the units were sent with what the bench tells. The line is started before the bench, so
 * that the units can answer from the first request. Orders go in through the bench or its
 * controller; the results are looked up in the registers and the heard requests of the line
 * through with(). The driver works at its own pace beside the test, so a result that takes time is
 * polled with eventually.
 */
#include "chamber/tests/bench/bench.h"
#include "platform/files/files.h"
#include "simulator/chamber/mainline.h"
#include "simulator/chamber/modbusunit.h"

using namespace test;
using simulator::MainLine;
using simulator::ModbusUnit;
using testing::ElementsAre;

namespace {

constexpr quint16 gatewayPort = 6767;
const QByteArray overGateway = "Environmental_Chamber_Use_IP=1\n";

auto startLine(const std::vector<int> &numbers)
{
    return ChamberBench::onUdp<MainLine>(1, gatewayPort, 22, numbers);
}

template<typename Line>
quint16 registerOf(Line &line, int chamber, quint16 address)
{
    return line.with(
        [&](auto &peer) { return peer.unit.template chamber<ModbusUnit>(chamber).registers[address]; });
}

// The outputs in the order in which they were switched, with what was written.
template<typename Line>
std::vector<std::string> switchedOutputs(Line &line)
{
    // Keeps the requests of function 6, which writes one register, to address 888, 918, 948 or
    // 978. The bytes 06 03 96 00 3E after the unit number give address 0x0396 = 918, output (918 -
    // 888) / 30 + 1 = 2 and value 0x3E = 62, so "2:62". The unit number in request[0] is not
    // looked at, and only the low byte of the value is taken.
    return line.with([&](auto &peer) {
        std::vector<std::string> outputs;
        for (const QByteArray &request : peer.unit.heard) {
            // Without quint8 a signed char would spread its sign: the low byte 0x96 of 918 would
            // turn the whole address into -106 and the write would be missed.
            const int address = quint8(request[2]) << 8 | quint8(request[3]);
            if (request[1] == 6 && address >= 888 && address <= 978 && (address - 888) % 30 == 0)
                outputs.push_back(std::to_string((address - 888) / 30 + 1) + ':'
                                  + std::to_string(int(request[5])));
        }
        return outputs;
    });
}

} // namespace

TEST(Type22, SetsUpEachChamberBeforeItServesIt)
{
    const auto line = startLine({3, 4});
    ChamberBench bench({.type = 22,
                        .settings = "[EV_Chamber_22]\nMaxChambers=4\nTypeOfChamber_4=0\nFanFailDelayHEAT=7\n"
                                    "[ChamberSettings]\nPHeat_1=9.5\n",
                        .system = overGateway});
    // Only chambers 3 and 4 are on the line, so this order has to fail without holding up the one
    // for chamber 3.
    bench.set(1, 99);
    bench.set(3, -12.5f);
    EXPECT_TRUE(bench.eventuallyTells("Chamber 3 is set to -12.5 °C"));
    EXPECT_TRUE(eventually([&] { return bench.read(3).value().celsius == -12.5f; }));
    EXPECT_TRUE(bench.read(4));
    EXPECT_THAT(bench.lines(), testing::Contains("Failed setting chamber 1"));
    line->with([](auto &peer) {
        auto &third = peer.unit.template chamber<ModbusUnit>(3),
             &fourth = peer.unit.template chamber<ModbusUnit>(4);
        // 9.5 is PHeat_1 of the settings, and 918 is output 2. Chamber 4 was read but never set,
        // and has 62 where chamber 3 has 20.
        EXPECT_EQ(std::tuple(third.registers[2494], third.floatAt(1890), third.registers[918]),
                  std::tuple(59, 9.5f, 20));
        EXPECT_EQ(std::tuple(fourth.registers[918], fourth.floatAt(2164)), std::tuple(62, 23.0f));
    });
    const QString settings = contentOf(bench.systemFolder + "\\EVType22.ini");
    // The value has to outlive the rewriting of the file, the name of the section it stood in has
    // not.
    EXPECT_THAT(settings.toStdString(), testing::AllOf(testing::HasSubstr("FanFailDelayHEAT=7"),
                                                       testing::Not(testing::HasSubstr("EV_Chamber_22"))));

    line->with([](auto &peer) { peer.unit.remove(3); });
    EXPECT_TRUE(eventually([&] { return !bench.read(3, std::chrono::milliseconds(100)); }));
}

TEST(Type22, DefrostsAChamberInTheStepsOfItsSettings)
{
    const auto line = startLine({1, 2});
    ChamberBench bench({.type = 22,
                        .settings = "[General_Settings]\nMaxChambers=2\nRepeatDefrost=1\nHGBRepeats=2\n",
                        .system = overGateway,
                        .haste = 100});
    ASSERT_TRUE(bench.read(2));
    // The reading above shows that the chamber is served. What was sent until then would otherwise
    // be counted among the defrost steps.
    line->with([](auto &peer) { peer.unit.heard.clear(); });
    bench.controller->command(2, "Defrost");
    // 5 + 3 + 3 + 3 + 4 = 18 writes make up the list below; the two hot gas periods are those of
    // HGBRepeats=2. Comparing earlier would see only a part of them.
    EXPECT_TRUE(eventually([&] { return switchedOutputs(*line).size() == 18; }));
    EXPECT_THAT(switchedOutputs(*line), ElementsAre("1:6", "3:62", "2:6", "2:62", "4:6", // hot gas
                                                    "4:62", "2:6", "2:62",               // a pause
                                                    "2:6", "2:62", "4:6",                // hot gas
                                                    "4:62", "2:6", "2:62",               // the end
                                                    "4:62", "1:36", "2:20", "3:62"));
    EXPECT_NE(registerOf(*line, 1, 948), 0);
}

TEST(Type22, SwitchesAChamberOffWhoseFanIsStuckUntilSomebodyResetsIt)
{
    const auto line = startLine({1, 2});
    // The temperature of chamber 1 can't move, whatever is ordered. Chamber 2 gets the same set
    // point and shows that the error stays with one chamber.
    line->with([](auto &peer) { peer.unit.climateOf(1).degreesPerSecond = 0; });
    ChamberBench bench(
        {.type = 22, .settings = "[General_Settings]\nMaxChambers=2\n", .system = overGateway, .haste = 200});
    bench.set(1, 60);
    bench.set(2, 60);
    const auto isStuck = [&](int chamber) { return bench.controller->statusOf(chamber).reportsError; };
    EXPECT_TRUE(eventually([&] { return isStuck(1) && registerOf(*line, 1, 888) == 62; }));
    EXPECT_FALSE(isStuck(2));
    bench.controller->command(1, "ResetStuckFan");
    EXPECT_TRUE(eventually([&] { return !isStuck(1) && registerOf(*line, 1, 888) == 36; }));
    const QString log = bench.controller->host().configuration.dataFolder + "\\EVLog.txt";
    EXPECT_TRUE(eventually([&] {
        // The log may not exist yet, so its presence is checked before its content is read.
        return platform::fileExists(log) && contentOf(log).startsWith("Chamber 1 reset stuck fan at ");
    }));
}
