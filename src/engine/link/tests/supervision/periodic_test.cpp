#include "engine/link/supervision/periodic.h"

#include "engine/base/neighbours/instruments.h"
#include "engine/link/tests/supervision/supervisedbench.h"
#include "platform/files/files.h"
#include "platform/processes/broadcast.h"

using namespace engine;

namespace {

TEST(UpdateTimer, WorksEverySecondAndEveryTenSeconds)
{
    test::SupervisedBench bench;
    bench.initialize();
    neighbours::instruments().StartDHCP = [](bool) { test::asked << "DHCP"; };
    int heartbeats = 0;
    const auto listener =
        test::must(platform::BroadcastListener::listen("TvkTest32WD", [&](qint64, qint64) { ++heartbeats; }));

    for (int call = 1; call <= 201; ++call) {
        UpdateTimer();
        ASSERT_EQ(test::asked.size(), (call - 1) / 100) << call;
    }
    EXPECT_TRUE(test::eventually([&] { return heartbeats == 20; }));
}

TEST(CheckActivity, ReportsAStallBeyondItsGrace)
{
    const struct {
        int afterMs, expectedMs, chamberMode;
        double analyzerDownload;
        bool isFine;
        int stalls, profiles;
    } calls[] = {
        {500'000, 10000, 0, 0, true, 0, 0},
        {12000, 10000, 0, 0, true, 0, 0},
        {12100, 10000, 0, 0, false, 1, 0},
        {14900, 10000, 14, 0, true, 1, 0},
        {60000, 0, 0, 0, true, 1, 0},
        {10000, 10000, 0, 0, true, 1, 0},
        {200'000, 10000, 0, 46000, false, 1, 0},
        {120'001, 10000, 0, 0, false, 2, 1},
    };
    test::SupervisedBench bench;
    bench.initialize();
    quint64 now = 0;
    for (const auto &c : calls) {
        SCOPED_TRACE(&c - calls);
        bench.settings.Environmental_Chamber = qint16(c.chamberMode);
        bench.analyzerHeartbeat = c.analyzerDownload;
        EXPECT_EQ(link::checkActivityAt(now += c.afterMs, c.expectedMs), c.isFine);
        EXPECT_EQ(std::pair(bench.countEvents(0, 69), bench.countEvents(0, 221)),
                  std::pair(c.stalls, c.profiles));
    }
    EXPECT_EQ(bench.events().front().p1, 12);
    EXPECT_EQ(platform::findFiles(bench.sysPath + "\\LogFiles", "ProfileData*").size(), 1);

    RequestProfiling();
    EXPECT_TRUE(link::checkActivityAt(now + 10000, 10000));
    EXPECT_EQ(bench.countEvents(0, 225), 1);
}

TEST(CheckActivity, TakesAFirmwareDownloadForNoStall)
{
    test::SupervisedBench bench;
    bench.initialize();
    quint64 now = 1000;
    link::checkActivityAt(now, 0);
    link::excuseWait(200);
    EXPECT_TRUE(link::checkActivityAt(now += 12100, 10000));
    EXPECT_FALSE(link::checkActivityAt(now += 12100, 10000));
}

} // namespace
