#include "chamber/tests/bench/bench.h"
#include "simulator/chamber/portchamber.h"
#include "simulator/chamber/textchamber.h"

using namespace test;
using simulator::PortChamber;
using simulator::TextChamber;
using testing::Contains;
using testing::ElementsAre;
using testing::Not;

namespace {

QByteArray settings63(const QByteArray &ofThird = {}, int interval = 1000)
{
    QByteArray text = "[General_Settings]\nMaxChambers=4\n";
    for (int index = 0; index < 4; ++index) {
        text += "[Chamber_00" + QByteArray::number(index) + "]\nActive=1\nAddress=192.168.127.10"
                + QByteArray::number(index + 1) + "\nInterval=" + QByteArray::number(interval) + '\n';
        if (index == 2)
            text += ofThird;
    }
    return text;
}

QByteArray settings64(const QByteArray &more = {}, const QByteArray &ofSecond = {})
{
    return "[General_Settings]\nMaxChambers=3\n" + more + "[Chamber_000]\nActive=1\nPort=1\n"
           + "[Chamber_001]\nActive=1\nPort=2\n" + ofSecond + "[Chamber_002]\nActive=1\nPort=3\n";
}

bool runs(auto &chamber)
{
    return chamber->with([](auto &peer) {
        if constexpr (requires { peer.unit; })
            return peer.unit.climate.isRunning();
        else
            return peer.climate.isRunning();
    });
}

QByteArrayList ordersTo(auto &chamber) // all but questions
{
    return chamber->with([](auto &peer) {
        QByteArrayList orders = peer.unit.heard;
        orders.removeIf([](const QByteArray &request) { return !request.startsWith('='); });
        return orders;
    });
}

} // namespace

TEST(Type63, KeepsEachChamberAtItsOwnSetPointWhileTheFirstTwoAreDead)
{
    const auto third = ChamberBench::onTcp<TextChamber>(3, 5000, 63);
    third->with([](auto &peer) { peer.answersInPieces = true; });
    ChamberBench bench({.type = 63, .settings = settings63()});
    EXPECT_FALSE(bench.read(3, std::chrono::seconds(1))) << "it is off";
    bench.set(1, 90);
    bench.set(3, -20.5f, 50);
    EXPECT_TRUE(bench.reaches(3, -20.5f));
    EXPECT_THAT(ordersTo(third), ElementsAre("= ON", "= SP1 -20.5", "= SP2 50.0"));
    bench.set(3, -20.5f, 60);
    EXPECT_TRUE(eventually([&] { return ordersTo(third).last() == "= SP2 60.0"; }));
    EXPECT_EQ(ordersTo(third).size(), 4) << "only what changed";

    // One that is switched on later is served too.
    const auto fourth = ChamberBench::onTcp<TextChamber>(4, 5000, 63);
    bench.set(4, 60);
    EXPECT_TRUE(bench.reaches(4, 60));
    bench.stop(4);
    EXPECT_TRUE(eventually([&] { return !bench.isStopWaiting(4); }));
    EXPECT_FALSE(runs(fourth));
    EXPECT_TRUE(runs(third));
    EXPECT_FALSE(bench.read(4, std::chrono::seconds(1)));
}

TEST(Type63, IsSwitchedOnAgainAfterAPowerCutUnlessItWasStopped)
{
    const auto chamber = ChamberBench::onTcp<TextChamber>(3, 5000, 63);
    ChamberBench bench({.type = 63, .settings = settings63("SetOnStart=1\nTempOnStart=30\n")});
    bench.set(3, 45);
    ASSERT_TRUE(bench.reaches(3, 45));
    const auto cutPower = [&] {
        chamber->with([](auto &peer) {
            peer.powerCycle();
            peer.unit.climate.setRunning(false);
            peer.unit.heard.clear();
        });
    };
    cutPower();
    EXPECT_TRUE(eventually([&] { return runs(chamber); }));
    EXPECT_THAT(ordersTo(chamber), Not(Contains("= SP1 30.0"))) << "the test's set point stays";

    bench.stop(3);
    ASSERT_TRUE(eventually([&] { return !bench.isStopWaiting(3); }));
    cutPower();
    EXPECT_FALSE(eventually([&] { return runs(chamber); }, std::chrono::seconds(2)));
}

TEST(Type64, KeepsEachChamberAtItsOwnSetPointWhileTheFirstIsDead)
{
    for (const bool endsWithCr : {false, true}) {
        SCOPED_TRACE(endsWithCr);
        const auto second = must(simulator::SerialChamber<PortChamber>::start(2));
        const auto third = must(simulator::SerialChamber<PortChamber>::start(3));
        for (const auto *chamber : {&second, &third}) {
            (*chamber)->answersInPieces = true;
            (*chamber)->with([&](PortChamber &unit) { unit.endsWithCr = endsWithCr; });
        }
        ChamberBench bench({.type = 64, .settings = settings64(endsWithCr ? "CR=1\n" : "", "Maximum=120\n")});
        bench.set(1, 80);
        bench.set(2, 350, 55.5f);
        bench.set(3, -10.5f);
        EXPECT_TRUE(bench.reaches(2, 120));
        EXPECT_TRUE(bench.reaches(3, -10.5f));
        EXPECT_EQ(third->with([](PortChamber &unit) { return unit.registers[100]; }), 0xFBE6);
        EXPECT_EQ(second->with([](PortChamber &unit) { return unit.climate.wanted().humidity; }), 55.5);

        bench.stop(2);
        EXPECT_TRUE(eventually([&] { return !bench.isStopWaiting(2); }));
        EXPECT_FALSE(runs(second));
        EXPECT_TRUE(runs(third));
    }
}

TEST(Type64, WritesASetPointAgainThatTheChamberHasLost)
{
    const auto chamber = must(simulator::SerialChamber<PortChamber>::start(2));
    chamber->with([](PortChamber &unit) { unit.climate.setRunning(true); });
    ChamberBench bench({.type = 64, .settings = settings64()});
    ASSERT_TRUE(bench.read(2));
    const auto writes = [&] {
        return chamber->with([](PortChamber &unit) {
            return std::ranges::count_if(unit.heard, [](const QByteArray &frame) { return frame[3] == 100; });
        });
    };
    const auto readsBack = [&] {
        return chamber->with([](PortChamber &unit) {
            return std::ranges::count_if(unit.heard, [](const QByteArray &frame) { return frame[3] == 13; });
        });
    };
    EXPECT_TRUE(eventually([&] { return readsBack() > 2; }));
    EXPECT_EQ(writes(), 0) << "it has its own set point until the tester gives one";

    bench.set(2, 23.45f);
    ASSERT_TRUE(bench.reaches(2, 23.45f));
    EXPECT_TRUE(eventually([&, seen = readsBack()] { return readsBack() > seen + 2; }));
    EXPECT_EQ(writes(), 1);
    chamber->with([](PortChamber &unit) { unit.restart(); });
    chamber->faults.silent = true;
    EXPECT_TRUE(bench.eventuallyTells("Failed reading chamber 2"));
    chamber->faults.silent = false;
    EXPECT_TRUE(eventually([&] {
        return chamber->with([](PortChamber &unit) {
            return unit.registers[113] == 1 && std::abs(unit.climate.wanted().celsius - 23.45) < 0.001;
        });
    })) << "it controls its temperature again";
}

TEST(Type64, NewOrdersDontBringAnOldReadingBack)
{
    const auto chamber = must(simulator::SerialChamber<PortChamber>::start(2));
    ChamberBench bench({.type = 64, .settings = settings64()});
    bench.set(2, 30);
    ASSERT_TRUE(bench.reaches(2, 30));
    chamber->with([&](PortChamber &unit) { // it dies after a good reading
        unit.onRead = [&](quint16 address) { chamber->faults.silent = address == 17; };
    });
    EXPECT_TRUE(eventually([&, celsius = 30.f]() mutable {
        bench.set(2, ++celsius);
        return !bench.read(2, std::chrono::seconds(1));
    }));
}

TEST(SteppedTypes, SendTheirOwnSetPointOnceTheProgramStarts)
{
    const QByteArray own = "SetOnStart=1\nTempOnStart=31.5\n";
    const auto onTcp = ChamberBench::onTcp<TextChamber>(3, 5000, 63);
    onTcp->with([](auto &peer) { peer.unit.climate.setRunning(true); });
    ChamberBench first({.type = 63, .settings = settings63(own)});
    EXPECT_TRUE(first.reaches(3, 31.5f));
    first.controller.reset();

    const auto onSerial = must(simulator::SerialChamber<PortChamber>::start(2)); // it is off
    ChamberBench second({.type = 64, .settings = settings64({}, own)});
    EXPECT_TRUE(second.reaches(2, 31.5f));
}

TEST(SteppedTypes, TakeRubbishForNoReadingAndNoAcknowledgement)
{
    const auto onTcp =
        ChamberBench::onTcp<simulator::TextUnit>(3, 5000, "\r", [](auto &, const QByteArray &request) {
            return request == "? ON" ? "1" : "nan\0,\r";
        });
    ChamberBench first({.type = 63, .settings = settings63("Interval=often\n")});
    first.set(3, 40);
    EXPECT_TRUE(first.eventuallyTells("Chamber 3 refuses [SetTemperature]."));
    EXPECT_TRUE(first.eventuallyTells("Chamber 3 answers [GetTemperature] without a number."));
    EXPECT_TRUE(first.controller->statusOf(3).setPointWaits);
    first.controller.reset();

    const auto onSerial = must(simulator::SerialChamber<PortChamber>::start(2));
    onSerial->with([](PortChamber &unit) { unit.refusals = 1000; });
    ChamberBench second({.type = 64, .settings = settings64("Baud=230400\nDataBits=9\n")});
    second.set(2, 40);
    EXPECT_TRUE(second.eventuallyTells("\"DataBits\" of [General_Settings] can't be 9; 8 is used."));
    EXPECT_TRUE(second.eventuallyTells("The chamber refuses a request: Modbus exception 6."));
    EXPECT_TRUE(second.controller->statusOf(2).setPointWaits);
    onSerial->with([](PortChamber &unit) { unit.refusals = 0; });
    EXPECT_TRUE(second.reaches(2, 40));
}
