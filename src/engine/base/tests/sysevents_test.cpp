#include "engine/base/events/sysevents.h"

#include "engine/base/neighbours/link.h"
#include "engine/base/tests/storefixture.h"
#include "platform/processes/broadcast.h"
#include "platform/texts/numbers.h"
#include "platform/texts/text.h"
#include "records/channelstate.h"
#include "records/position.h"
#include "records/sysevent.h"
#include "testing/fulldisk.h"

using namespace engine::base;
using test::Image;
using test::must;

namespace {

struct SysEvents : test::StoreFixture {
    SysEvents()
    {
        bench.initialize();
        must(platform::removeFile(path("SysEvent.log")));
        SysEventCounter() = 0;
    }
};

TEST_F(SysEvents, StoresTheRecordAndBroadcastsItsSlot)
{
    std::pair<qint64, qint64> heard;
    const auto listener =
        must(platform::BroadcastListener::listen("TrevikSysEventsMessage", [&](qint64 slot, qint64 code) {
            heard = {slot, code};
        }));
    put("SysEvent.log", Image(4).set(0, 12344));

    ReportSysEvent({1, 20, "AB", 1.5, 2.5, 3, 4, 5, -1, 7});

    const QByteArray record = content("SysEvent.log").mid(4 + 68 * 12345);
    EXPECT_NEAR(platform::valueAt<double>(record), platform::now(), 0.01);
    Image expected(68, ' ');
    expected.text(8, "AB").set(28, 1.5).set(36, 2.5).set(44, 3).set(48, 4).set(52, 5);
    expected.set<qint16>(56, -1).set<qint16>(58, 7).set(60, 1).set(64, 20);
    EXPECT_EQ(record.mid(8), expected.mid(8));
    EXPECT_EQ(stored<qint32>("SysEvent.log", 0), 12345);
    EXPECT_TRUE(test::eventually([&] { return heard == std::pair<qint64, qint64>(112345, 20); }));
}

TEST_F(SysEvents, RestartsAtSlotZeroAfterTheLastOrAnImpossibleIndex)
{
    for (const qint32 index : {99'999, -1, -7, 100'000, INT_MAX}) {
        put("SysEvent.log", Image(4).set(0, index));
        ReportSysEvent({.SysEventID = 1});
        EXPECT_EQ(content("SysEvent.log").size(), 72) << index;
        EXPECT_EQ(stored<qint32>("SysEvent.log", 0), 0) << index;
    }
}

TEST_F(SysEvents, BacksUpTheFullRing)
{
    put("SysEvent.log", Image(4).set(0, 99'998));
    ReportSysEvent({.SysEventID = 1});

    const QStringList backups = platform::findFiles(bench.sysPath, "SysEvent Backup 20*-*-* *-*-*_???.log");
    ASSERT_EQ(backups.size(), 1);
    EXPECT_EQ(content(backups[0]).size(), 6'800'004);
    EXPECT_TRUE(content(backups[0]) == content("SysEvent.log"));
}

TEST_F(SysEvents, WritesAndCountsByType)
{
    bench.positions[1].Stat = records::ChannelState::Suspended;
    const struct {
        int type, code, channel;
        bool logNormal, written, counted;
    } cases[] = {
        {0, 1, -1, false, true, true},  {1, 1, -1, false, true, true},   {1, 451, -1, false, true, false},
        {2, 1, -1, false, true, false}, {3, 1, -1, true, false, false},  {5, 1, -1, false, true, false},
        {6, 1, -1, false, true, true},  {7, 1, -1, false, false, false}, {7, 1, -1, true, true, false},
        {7, 2, 0, true, false, false},  {7, 2, 1, true, true, false},    {8, 1, -1, true, false, false},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(&c - cases);
        bench.settings.LogNormalEvents = c.logNormal;
        const int before = bench.countEvents(c.type, c.code);
        ReportSysEvent(
            {.SysEventType = c.type, .SysEventID = c.code, .Chan = c.channel, .DisplayedEvent = true});
        EXPECT_EQ(bench.countEvents(c.type, c.code) - before, c.written);
        EXPECT_EQ(!NextRecentSysEventText().isEmpty(), c.written);
        EXPECT_EQ(SysEventCounter().exchange(0), c.counted);
    }
    ReportSysEvent({.SysEventID = 1, .isCausedOutside = true});
    EXPECT_EQ(SysEventCounter(), 0);
}

TEST_F(SysEvents, OfManyChannelsAtOnceCountAsOneFault)
{
    constexpr int code = 350, channels = 8;
    const auto report = [] {
        for (int channel = 0; channel < channels; ++channel)
            ReportSysEvent({.SysEventType = EventType::Normal, .SysEventID = code, .Chan = channel});
    };
    report();
    EXPECT_EQ(SysEventCounter(), 1);
    EXPECT_EQ(bench.countEvents(EventType::Normal, code), channels);
    EXPECT_TRUE(test::eventually([&] {
        report();
        return SysEventCounter() == 2;
    })) << "a fault that lasts counts on";
}

TEST_F(SysEvents, DisplaysTheLast99)
{
    for (int number = 1; number <= 100; ++number)
        VBReportSysEvent(0, 204, 0, 0, number, 0, 0, 0, -1, -1, 0xFFFF);
    VBReportSysEvent(0, 1, 0, 0, 0, 0, 0, 0, -1, -1, 0x10000);

    for (int number = 2; number <= 100; ++number)
        ASSERT_EQ(NextRecentSysEventText(), QString("SMB write time: %1 ms. Code [0:204]").arg(number));
    EXPECT_EQ(NextRecentSysEventText(), "");

    bench.settings.ChannelNumberOffset = 100; // as the main window shows the channel
    VBReportSysEvent(1, 520, 0, 0, 0, 0, 0, 0, -1, 2, 0xFFFF);
    EXPECT_TRUE(NextRecentSysEventText().startsWith("Channel 103 caused"));
}

TEST_F(SysEvents, AppendsToTheTextFilesAndTrimsThem)
{
    bench.settings.CreateTextEventLog = records::wordTrue;
    put("WinEvent.txt", QByteArray("older line\r\n").repeated(9000));

    ReportSysEvent({.SysEventID = 65, .UserID = " me", .Brd = 2, .WinErrorStr = "Grüße"});

    const QString time = platform::formatFixed(stored<double>("SysEvent.log", 4), 7);
    EXPECT_EQ(platform::decodeLines(content("WinEvent.txt")).last(), time + "\tGrüße");
    EXPECT_TRUE(content("WinEvent.txt").startsWith("older line"));
    EXPECT_LE(content("WinEvent.txt").size(), 80'000);
    const QByteArray line = content("SysEvent.txt");
    EXPECT_THAT(line.left(28).toStdString(), testing::MatchesRegex("../../20..  [01].:..:..\\....  [AP]M"));
    EXPECT_EQ(line.mid(28), "\t3\t-\tme\t0\t65\tPower fail board(1) 3 Code [0:65]\tGr\xFC\xDF"
                            "e\r\n");
}

TEST_F(SysEvents, WritesADetailFileForAChannelThatExists)
{
    bench.settings.USE_TvkNotify = records::wordTrue;
    put("TempSysEventFiles\\000007.dat", "from the last run");
    CleanUpAddDetailFiles();
    bench.status[3] = {.RF1 = 1, .RF2 = 2, .cycle = 30, .Step = 4};
    bench.positions[3].Stat = records::ChannelState::Active;
    platform::setField(bench.positions[3].ProcName, u"Cycle");
    platform::setField(bench.positions[3].DataFileName, u"Cell.004", u'\0');
    engine::neighbours::link().ChannelCurrent = [](int, const records::VBchInfoType &) { return 0.25; };
    engine::neighbours::link().ChannelVoltage = [](int, const records::VBchInfoType &) { return 3.7; };

    for (const int channel : {16, 3, -1})
        ReportSysEvent({.SysEventID = 1, .Chan = channel});

    EXPECT_EQ(platform::findFiles(path("TempSysEventFiles"), "*"), QStringList{"000001.dat"});
    EXPECT_EQ(content("TempSysEventFiles\\000001.dat"),
              "RF1\t1\r\nRF2\t2\r\nStat\t2\r\nCycle\t30\r\nStep\t5\r\nCurrent\t0.2500000\r\n"
              "Voltage\t3.7000000\r\nProcName\tCycle\r\nDataFileName\tCell.004\r\n");
}

TEST_F(SysEvents, KeepsTheDetailFilesOfTheLast5000Events)
{
    bench.settings.USE_TvkNotify = records::wordTrue;
    for (const auto &[slot, old, channel] : {std::tuple(6000, "001000.dat", 3), {4999, "099999.dat", -1}}) {
        put(QString("TempSysEventFiles\\") + old, "");
        put("SysEvent.log", Image(4).set(0, slot - 1));
        ReportSysEvent({.SysEventID = 1, .Chan = channel});
    }
    EXPECT_EQ(platform::findFiles(path("TempSysEventFiles"), "*"), QStringList{"006000.dat"});
}

TEST_F(SysEvents, OnAFullDiskTheNewestTakesThePlaceOfTheOldestAndIsBroadcast)
{
    std::vector<std::pair<qint64, qint64>> heard;
    const auto listener = must(platform::BroadcastListener::listen(
        records::sysEventsMessage, [&](qint64 slot, qint64 code) { heard.emplace_back(slot, code); }));
    const auto recordIn = [](int slot) {
        return platform::valueAt<qint32>(content("SysEvent.log"), records::sysEventOffset(slot) + 64);
    };
    ReportSysEvent({.SysEventID = 1});
    ReportSysEvent({.SysEventID = 2});
    {
        const test::FullDisk full(4 + 2 * 68 + 30);
        ReportSysEvent({.SysEventID = 3});
    }
    EXPECT_EQ(stored<qint32>("SysEvent.log", 0), 0);
    EXPECT_EQ(recordIn(0), 3);
    EXPECT_EQ(recordIn(1), 2);

    for (const int code : {4, 5}) // there is room again: the ring goes round, and then grows on
        ReportSysEvent({.SysEventID = code});
    EXPECT_EQ(stored<qint32>("SysEvent.log", 0), 2);
    EXPECT_EQ(recordIn(2), 5);
    const std::vector<std::pair<qint64, qint64>> expected{{0, 1}, {1, 2}, {0, 3}, {1, 4}, {2, 5}};
    EXPECT_TRUE(test::eventually([&] { return heard == expected; }));
}

TEST_F(SysEvents, CountsAndDisplaysWhatItCannotWrite)
{
    must(platform::moveFile(bench.sysPath, bench.sysPath + " gone"));
    ReportSysEvent({.SysEventID = 1, .DisplayedEvent = true});
    EXPECT_EQ(NextRecentSysEventText(), "Already running Code [0:1]");
    EXPECT_EQ(SysEventCounter(), 1);
}

TEST_F(SysEvents, TellsListenersOfWhatItCannotWrite)
{
    std::vector<records::TSysEventStruct> heard;
    const auto listener = must(
        platform::BroadcastListener::listen(records::unloggedEventsMessage, [&](qint64 place, qint64 code) {
            heard.push_back(records::unloggedEvent(place, code, 0));
        }));
    must(platform::makeFolders(path("SysEvent.log"))); // in place of the file
    ReportSysEvent({.SysEventID = records::SmokeDetected});
    must(platform::moveFile(bench.sysPath, bench.sysPath + " gone"));
    ReportSysEvent({.SysEventType = EventType::Normal, .SysEventID = 448, .Brd = 2, .Chan = 17});
    ASSERT_TRUE(test::eventually([&] { return heard.size() == 2; }));
    const auto isOf = [](const records::TSysEventStruct &record, int type, int code, int board, int channel) {
        return record.SysEventType == type && record.SysEventID == code && record.Info.Brd == board
               && record.Info.Chan == channel;
    };
    EXPECT_TRUE(isOf(heard[0], 0, records::SmokeDetected, 0xFFFF, 0xFFFF));
    EXPECT_TRUE(isOf(heard[1], 1, 448, 2, 17));
}

TEST(StoreExports, SurviveACallBeforeTheEngineIsReady)
{
    const auto callAll = [] {
        records::dlAlgParamVB step;
        EXPECT_EQ(GetStep(1, 1, &step), 1);
        EXPECT_EQ(LoadPosXX(), 0);
        StorePosXX(-1);
        ManageDataFiles();
        FlushCloseDataFile(-1, 2);
        CleanUpAddDetailFiles();
        VBReportSysEvent(7, 2, 0, 0, 0, 0, 0, 0, -1, 0, 1);
    };
    callAll();
    const test::Bench attached(engine::linkedApi());
    callAll();
}

} // namespace
