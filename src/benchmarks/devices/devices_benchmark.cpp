/*
 * Measures what busy and dead devices cost the engine, with simulated gateways and a simulated
 * board. The fixture writes the settings that describe four CAN buses; they have to be in place
 * before a test switches the tester on. One test floods every bus and looks at heap growth, the
 * cost of reading a signal and lost frames. The other makes devices unreachable, keeps calling
 * them and watches for gaps in the polling of the board.
 */
#include "benchmarks/figures.h"
#include "benchmarks/pollgap.h"
#include "engine/devices/can/canlink.h"
#include "engine/devices/can/profiles.h"
#include "engine/devices/r950/auxprocessors.h"
#include "engine/library/linkedengine.h"
#include "records/devices/r950.h"
#include "records/position.h"
#include "simulator/can/gateway.h"
#include "testing/bench/tester.h"

#include <QTimer>
#include <malloc.h>

using namespace engine::devices;
using namespace std::chrono_literals;
using simulator::CanGateway;

namespace {

constexpr int buses = 4, signalCount = 200;

struct Devices : testing::Test {
    Devices()
    {
        tester.settings.CAN_Channels = buses;
        tester.settings.CAN_Port = 6768;
        QByteArray ini;
        // The last byte, 240 + bus, has to match 0xC0A87FF0 + bus in the tests, as 0xF0 is 240.
        for (int bus = 0; bus < buses; ++bus)
            ini += QString::asprintf("[CAN_%03d]\nType=%d\nIP=192.168.127.%d\n", bus + 1, int(typeOf(bus)),
                                     240 + bus)
                       .toLatin1();
        test::putFile(tester.sysPath + "\\System.ini", ini);
        canTiming().startDelay = 0ms;
    }

    static CanGateway::Type typeOf(int bus)
    {
        // Used for both the settings and the simulated gateways, so the two sides agree on the
        // protocol: even buses use UDP, odd ones TCP.
        return bus % 2 ? CanGateway::Type::Tcp : CanGateway::Type::Udp;
    }

    void loadProfile()
    {
        QString profile = QString("[Common]\nDataReqs=%1\n").arg(signalCount);
        // Packs four 16-bit signals into each 8-byte frame: signal 5 is in frame 1 at byte 2, and
        // 200 signals take identifiers 0 to 49.
        for (int n = 0; n < signalCount; ++n)
            profile +=
                QString::asprintf("[Data%02d]\nID=%d\nBits=16\nByteNum=%d\nScale=0.5\n", n, n / 4, n % 4 * 2);
        test::putFile(tester.rootPath + "\\CAN\\Pack.CAN", profile.toLatin1());
        LoadCANProfile(0, -1, "Pack.CAN");
    }

    test::Tester tester{engine::linkedApi()};
    simulator::SimulatedBoard &board = tester.addBoard();
};

TEST_F(Devices, FourBusyBuses)
{
    std::vector<std::unique_ptr<simulator::SimulatedCanGateway>> gateways;
    for (int bus = 0; bus < buses; ++bus)
        gateways.push_back(test::must(simulator::SimulatedCanGateway::start(0xC0A87FF0 + bus, typeOf(bus))));
    tester.switchOn();
    loadProfile();
    for (int bus = 0; bus < buses; ++bus)
        ASSERT_TRUE(test::eventually([&] { return canGateways() && canGateways()->isConfigured(bus); }));
    for (const auto &gateway : gateways) {
        gateway->with([](CanGateway &device) {
            device.framesPerSecond = 8000;
            // Sends just the 50 identifiers that the profile reads.
            for (quint32 identifier = 0; identifier < signalCount / 4; ++identifier)
                device.bus.push_back({identifier, "01234567"});
        });
    }
    // Lets buffers reach their working size before the heap is first measured.
    test::processEventsFor(1s);
    const auto heapBefore = double(mallinfo2().uordblks);
    test::processEventsFor(10s);
    // 320,000 frames pass in this time, so even one byte kept for each would exceed the 64 kB.
    bench::report("CAN, heap growth in 10 s of 4 x 8000 frames/s",
                  (double(mallinfo2().uordblks) - heapBefore) / 1024, 64, "kB");

    constexpr int reads = 100'000;
    const auto readSignals = [] {
        for (int read = 0; read < reads; ++read)
            bench::keep(GetCANDataReqValue(0, read % signalCount));
    };
    bench::report("CAN, one of 200 signals read", bench::secondsOf(readSignals) / reads * 1e6, 2, "us");

    qint64 sent = 0;
    // Clearing the bus before reading the counter makes the count final; the wait below then gives
    // frames under way up to 2 s to be decoded.
    for (const auto &gateway : gateways)
        sent += gateway->with([](CanGateway &device) { return device.bus.clear(), device.framesSent; });
    test::eventually([&] { return canGateways()->framesDecoded() == sent; }, 2s);
    EXPECT_GT(sent, buses * 8000 * 10);
    bench::report("CAN, frames lost", double(sent - canGateways()->framesDecoded()), 0, "frames");
}

TEST_F(Devices, AllDead)
{
    tester.settings.MaxPingRate = 100; // a poll on every tick
    tester.settings.SystemType = 6;
    tester.settings.CellBalanceBoards = 16;
    tester.settings.Environmental_Chamber = 5;
    for (const char *image : {"\\R950_PIC.bin", "\\R950_Aux.bin"})
        test::putFile(tester.rootPath + image, "image");
    for (int bus = 0; bus < 2; ++bus)
        test::must(simulator::setReachable(0xC0A87FF0 + bus, false));
    tester.switchOn();
    // A rest of an hour outlasts the measurement, so the channel is running throughout.
    tester.start({test::rest().end("StepTime", " = ", "1:0:0"), test::endStep()}, {0});
    ASSERT_TRUE(test::eventually([] { return canGateways(); }));
    tester.positions[0].CANpos = 0;
    tester.positions[0].EVchamber = 1;

    QTimer calls;
    // Runs on the test's own thread while it processes events, about twelve rounds in the 12 s.
    calls.callOnTimeout([&] {
        records::ETHERCONFIG_STRUCT_T config;
        ProgramAuxBoards();
        GetAuxPICAdjust(0, config);
        tester.engine->ProcessEVChamber();
        SendCANmessage(1, {});
    });
    calls.start(1s);
    const double gap = bench::longestPollGapMs(board, [] { test::processEventsFor(12s); });
    bench::report("Longest poll gap with all devices dead", gap, 50, "ms");
    // The simulator's reachability is set outside the fixture, so it is put back for later tests.
    for (int bus = 0; bus < 2; ++bus)
        test::must(simulator::setReachable(0xC0A87FF0 + bus, true));
}

} // namespace
