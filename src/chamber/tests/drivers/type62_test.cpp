/*
 * Checks a type 62 bench with coolers that are reached through a simulated CAN gateway. The tests
 * put status frames on the bus and look for the control frames the driver writes in return, for
 * its messages and for the flags in the share. Both kinds of frame carry the cooler in their
 * identifier and the temperature in two bytes, which status() and control() build for the
 * comparisons. What the driver does with a cooler depends on whether its status is heard, so
 * changing the bus is how a test changes the situation.
 */
#include "chamber/tests/bench/bench.h"
#include "platform/bytes.h"
#include "simulator/chamber/coolers.h"

using namespace test;
using simulator::CanGateway;
using testing::Contains;
using testing::Not;

namespace {

constexpr quint32 boxAddress = 0xC0A87F0A; // 192.168.127.10
// Cooler 1 has the base itself, so cooler 3 sends as 418 + 3 - 1 = 420 and is ordered as 676.
constexpr quint32 statusId = 418, controlId = 674;

// Temperatures in hundredths above -40 °C, as the standard profile has them.
CanGateway::Frame status(int cooler, double celsius, quint8 fault = 0)
{
    // 25 °C gives (25 + 40) * 100 = 6500 = 0x1964, sent low byte first as 64 19. Sixteen bits
    // reach from -40 to 65535 / 100 - 40 = 615.35 °C; beyond that the value would wrap.
    const auto raw = quint16(std::lround((celsius + 40) * 100));
    QByteArray data(8, 0);
    data[0] = data[2] = char(raw);
    data[1] = data[3] = char(raw >> 8);
    data[4] = char(fault);
    return {.identifier = statusId + quint32(cooler) - 1, .data = data};
}

// Takes the set point as hex digits in the order of the wire: 10 °C is 5000 = 0x1388 and so
// "8813". The top bit of the third byte enables the cooler, and five zeros fill the frame to eight
// bytes.
CanGateway::Frame control(int cooler, const char *setPoint, bool enable)
{
    return {.identifier = controlId + quint32(cooler) - 1,
            .data = QByteArray::fromHex(setPoint) + (enable ? '\x80' : '\0') + QByteArray(5, 0)};
}

// Starts the box before the bench and ends it after the bench, through the order of the two
// members. The constructor puts the frames on the bus when both already run, so SetUp waits for a
// first reading of cooler 3 before a test begins.
struct Coolers : testing::Test {
    Coolers()
    {
        box->with([](CanGateway &gateway) { gateway.bus = {status(3, 25), status(4, 31.5)}; });
    }
    void SetUp() override { ASSERT_TRUE(bench.read(3)); }
    void put(std::vector<CanGateway::Frame> frames)
    {
        box->with([&](CanGateway &gateway) { gateway.bus = std::move(frames); });
    }
    std::vector<CanGateway::Frame> written()
    {
        return box->with([](CanGateway &gateway) { return gateway.written; });
    }
    bool eventuallyWritten(const CanGateway::Frame &frame)
    {
        // Searches everything written since the start, so a frame that a test has already caused
        // would be found again at once.
        return eventually([&] { return std::ranges::count(written(), frame) > 0; });
    }
    bool isFaulty(int chamber) { return bench.share.flags(chamber) & records::EVFlag::Fault; }

    // It answers one port above its own.
    std::unique_ptr<simulator::SimulatedCanGateway> box =
        must(simulator::SimulatedCanGateway::start(boxAddress, CanGateway::Type::Udp, quint16(57540)));
    ChamberBench bench{{.type = 62,
                        .settings = "[General_Settings]\nMaxChambers=4\nMax_Channels=4\n"
                                    "CAN_IP_Addr=192.168.127.10\nListening_Port=57541\n"}};
};

} // namespace

TEST_F(Coolers, EachGetsItsOwnSetPointAndStop)
{
    EXPECT_EQ(bench.read(3).value().celsius, 25);
    EXPECT_EQ(bench.read(4).value().celsius, 31.5f);
    EXPECT_FALSE(bench.read(1, std::chrono::milliseconds(300)));
    EXPECT_EQ(box->with([](CanGateway &gateway) { return gateway.commands.first(); }), "P16");

    bench.set(3, 10);
    // Just above the 615.35 °C that two bytes can hold. It must be refused, not wrapped into a low
    // temperature.
    bench.set(4, 616);
    EXPECT_TRUE(eventuallyWritten(control(3, "8813", true)));
    EXPECT_TRUE(bench.eventuallyTells("Invalid set point:  must be within -40C to 615.35C"));
    bench.stop(3);
    EXPECT_TRUE(eventually([&] { return !bench.isStopWaiting(3); }));
    // The stop repeats the set point with the enable bit off. The comparison is with the whole
    // list, so it also shows that nothing was written for the refused 616.
    EXPECT_EQ(written(), (std::vector{control(3, "8813", true), control(3, "8813", false)}));
    EXPECT_THAT(contentOf(bench.systemFolder + "\\EVType62.ini").toStdString(),
                testing::AllOf(testing::HasSubstr("Chill_Base_ID=418"), testing::HasSubstr("CANTemp.CAN")));
}

TEST_F(Coolers, GoToTheirSetPoints)
{
    box->with([](CanGateway &gateway) { simulator::addCoolers(gateway, 4); });
    bench.set(2, -12.5f);
    bench.set(3, 60);
    EXPECT_TRUE(eventually([&] { return bench.read(2).value().celsius == -12.5f; }));
    EXPECT_TRUE(eventually([&] { return bench.read(3).value().celsius == 60; }));
    bench.stop(3);
    EXPECT_TRUE(eventually([&] { return bench.read(3).value().celsius == 22; }));
    EXPECT_EQ(bench.read(2).value().celsius, -12.5f);
}

TEST_F(Coolers, AreHeardAgainAfterTheirBoxWasWithoutPower)
{
    box->powerCycle();
    // Another temperature than the 25 from before, so that a reading kept from the time before the
    // power cut can't pass.
    put({status(3, 26)});
    EXPECT_TRUE(bench.reaches(3, 26));
}

TEST_F(Coolers, AStopWaitsUntilItsCoolerIsHeard)
{
    // Cooler 1 is not on the bus. Its stop stays waiting until a status frame shows that it can be
    // heard.
    bench.stop(1);
    EXPECT_TRUE(bench.eventuallyTells("Cooler 1 sends no status: it may still be running."));
    EXPECT_TRUE(bench.isStopWaiting(1));
    put({status(1, 25)});
    EXPECT_TRUE(eventually([&] { return !bench.isStopWaiting(1); }));
}

TEST_F(Coolers, TellNoOldTemperatureWhenTheProfileCanNoLongerBeUsed)
{
    const QString profile = "C:\\Trevik\\CAN\\CANTemp.CAN";
    putFile(profile, contentOf(profile).replace("Thermistor_1", "Other"));
    EXPECT_TRUE(bench.eventuallyTells("Signal name containing \"Thermistor_1\" not found."));
    // The box goes on sending its frames, but without the signal in the profile they give no
    // temperature.
    EXPECT_TRUE(eventually([&] { return !bench.read(3, std::chrono::milliseconds(300)); }));
}

TEST_F(Coolers, AFaultHaltsItsCoolerUntilItIsGone)
{
    // put() replaces the whole bus, so cooler 4 has to be given again to stay heard and show that
    // the fault is not its own.
    put({status(3, 25, 3), status(4, 31.5)});
    EXPECT_TRUE(eventually([&] { return isFaulty(3); }));
    EXPECT_TRUE(eventuallyWritten(control(3, "0000", false)));
    bench.set(3, 10);
    EXPECT_TRUE(bench.eventuallyTells("Chamber will resume once Chill_Fault clears"));
    EXPECT_FALSE(isFaulty(4));
    put({status(3, 25)});
    EXPECT_TRUE(bench.eventuallyTells("Fault cleared on chamber 3"));
    EXPECT_FALSE(isFaulty(3));
}

TEST_F(Coolers, AnEndedChannelShutsItsCoolerDownAtOnce)
{
    bench.set(4, 10);
    EXPECT_TRUE(eventuallyWritten(control(4, "8813", true)));
    bench.share.flags(4) |= records::EVFlag::ShutDownByTester;
    EXPECT_TRUE(eventuallyWritten(control(4, "8813", false)));
    bench.set(4, 20);
    EXPECT_TRUE(bench.eventuallyTells("CHILL 4 shut down due to Trevik channel."));
    // 20 °C would be 6000 = 0x1770, so "7017". Looked for only after the refusal was told, when
    // the order has been dealt with.
    EXPECT_THAT(written(), Not(Contains(control(4, "7017", true))));
}

TEST_F(Coolers, TheCustomerKeepsControlWhenTheSettingsChange)
{
    bench.set(3, {});
    EXPECT_TRUE(bench.eventuallyTells("*** Customer control mode enabled on all chambers. ***"));
    const QString settings = bench.systemFolder + "\\EVType62.ini";
    putFile(settings, contentOf(settings).replace("MaxChambers=4", "MaxChambers=5"));
    // The new range shows that the changed settings are in use. Only then does the next order
    // prove that customer control has outlasted the change.
    EXPECT_TRUE(eventually([&] { return bench.controller->range().last == 5; }));
    bench.set(4, 10);
    EXPECT_TRUE(bench.eventuallyTells("The customer controls the chambers: no set point is sent."));
    EXPECT_TRUE(written().empty());
    bench.controller->command(1, "DefaultControl");
    EXPECT_TRUE(bench.eventuallyTells("** Software temperature control restored on all chambers **"));
    bench.set(4, 10);
    EXPECT_TRUE(eventuallyWritten(control(4, "8813", true)));
}

TEST_F(Coolers, AJumpOfFiveDegreesIsBelievedAtTheSixthFrame)
{
    // From 25 to 31 is a step of 6 degrees. The driver counts five doubtful frames and believes
    // the sixth, so "Hits: 6" must not appear.
    put({status(3, 31)});
    EXPECT_TRUE(bench.eventuallyTells("T0 [ID: 420, Hits: 5]"));
    EXPECT_TRUE(eventually([&] { return bench.read(3).value().celsius == 31; }));
    EXPECT_TRUE(bench.lines().filter("Hits: 6").isEmpty());
}
