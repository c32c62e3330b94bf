#include "utilities/sysevents/core/eventtable.h"
#include "utilities/sysevents/core/statistics.h"
#include "utilities/sysevents/tests/logfile.h"

using namespace sysevents;
using namespace test;
using testing::ElementsAre;
using testing::Pair;

namespace {

QStringList column(const EventLog &log, int column)
{
    QStringList cells;
    for (int row = 0; row < rowCountOf(log); ++row)
        cells << cellOf(log, row, column);
    return cells;
}

EventLog logOf(const std::vector<records::TSysEventStruct> &records)
{
    putLog(records, int(records.size()) - 1);
    return must(EventLog::read(eventLogPath));
}

TEST(EventLog, ShowsTheOldestFirstWhereverTheRingBegins)
{
    const std::vector ring = {eventOf(1, 13, 3), eventOf(1, 14, 4), eventOf(1, 11, 1), eventOf(1, 12, 2)};
    for (const auto &[newest, codes] :
         {std::pair(1, "11 12 13 14 "), {3, "13 14 11 12 "}, {9, "13 14 11 12 "}}) {
        putLog(ring, newest);
        EXPECT_EQ(column(must(EventLog::read(eventLogPath)), Code).join(u' '), codes);
    }
    for (const QByteArray &content : {QByteArray(), QByteArray("\xff\xff"), QByteArray(70, 'x')}) {
        putFile(eventLogPath, content);
        EXPECT_TRUE(must(EventLog::read(eventLogPath)).records().empty());
    }
    putFile(eventLogPath, QByteArray(10'000, 'x'));
    EXPECT_FALSE(tableText(must(EventLog::read(eventLogPath)), u',').isEmpty());
}

TEST(EventLog, GivesEachRecordItsOwnText)
{
    const auto key = [](int minutes) { return QByteArray::number(eventTime(minutes), 'f', 7); };
    putFile("C:\\Trevik\\System\\Lab1\\WinEvent.txt",
            "the end of a text that was cut\r\n" + key(2) + "\tFirst\r\nsecond line\r\n" + key(2)
                + "\tSecond\r\n" + key(5) + "\tof a record that is gone\r\n" + key(7)
                + "\tb.exe,\"a b.exe\" c\r\n");
    const std::vector records = {eventOf(1, 10, 1), eventOf(5, 1, 2), eventOf(5, 1, 2), eventOf(0, 200, 7)};
    for (const QString &path : {eventLogPath, QString("C:\\Trevik\\System\\Lab1\\SysEvent Backup 1.log")}) {
        putLog(records, 3, path);
        const EventLog log = must(EventLog::read(path));
        EXPECT_THAT(column(log, AddInfo),
                    ElementsAre("", "First\r\nsecond line", "Second", "b.exe,\"a b.exe\" c", ""));
        EXPECT_THAT(processesOf(log, 3), ElementsAre("a b.exe", "b.exe", "c"));
        EXPECT_TRUE(processesOf(log, 1).isEmpty());
    }
}

TEST(EventTable, NamesTheChannelThatTheMainWindowShows)
{
    putFile("C:\\Trevik\\System\\Lab1\\System.ini", "[System_Settings]\r\nChannelNumberOffset=100\r\n");
    const EventLog log = logOf({eventOf(7, 1, 1, 2)});
    EXPECT_TRUE(cellOf(log, 0, Event).startsWith("Channel 103 started."));
    EXPECT_EQ(cellOf(log, 0, Channel), "103");
    EXPECT_EQ(FindNext(log, {.Chans = "103"}, 0, Direction::Forward), 0);
    const Bars bars = countByChannel(log, {eventTime(0), eventTime(2)}, {.channels = "103"});
    EXPECT_THAT(bars.counts, ElementsAre(Pair(103, 1)));
    EXPECT_EQ(bars.first, 100);
}

TEST(EventTable, FindsInBothDirectionsAndWrapsBehindTheEmptyRow)
{
    const EventLog log = logOf({eventOf(0, 5, 1, 2), eventOf(1, 6, 2, 3), eventOf(1, 7, 3, 2)});
    using enum Direction;
    const FindData ofChannel3{.Chans = "3"};
    EXPECT_EQ(FindNext(log, ofChannel3, 0, Forward), 2);
    EXPECT_EQ(FindNext(log, ofChannel3, 2, Forward), 0);
    EXPECT_EQ(FindNext(log, ofChannel3, 0, Backward), 2);
    EXPECT_EQ(FindNext(log, {}, 2, Forward), 3);
    EXPECT_EQ(FindNext(log, {.ETypes = "1", .EIDs = "5-6"}, 0, Backward), 1);
    EXPECT_EQ(FindNext(log, {.EIDs = "99"}, 0, Forward), std::nullopt);
}

TEST(EventTable, BecomesATextWithItsTitles)
{
    const QStringList lines = tableText(logOf({eventOf(1, 6, 2, 3)}), u',').split("\r\n");
    EXPECT_TRUE(lines[0].startsWith("\"Date and time\",Board(1),Chan(1),\"User ID\",E-type,E-ID,Event,"))
        << lines[0].toStdString();
    EXPECT_TRUE(lines[1].startsWith("\"03/02/2026  08:02:00.000  AM\",-,4,Ann,1,6,\""))
        << lines[1].toStdString();
    EXPECT_EQ(lines[2], ",,,,,,,,");
}

TEST(EventTable, TellsWhatThePortsMean)
{
    EXPECT_EQ(portStates("PortA=00000000 PortB=11111111 PortC=1"), std::nullopt);
    const QString states = *portStates("PortA=11110110 PortB=11111011 PortC=11111110 PortD=10101010");
    for (const char *expected :
         {"E-Stop OK ", "resistor is placed in series", "K7  Contactor is OFF", "K8  Contactor is ON",
          "A phase power   power LOST", "B phase power   power present", "PortD=10101010"})
        EXPECT_TRUE(states.contains(expected)) << expected;
}

TEST(Statistics, CountByChannelCodeAndTime)
{
    constexpr int day = 1440;
    const EventLog log =
        logOf({eventOf(1, 29, 0, 0), eventOf(1, 27, 1), eventOf(1, 30, 2, 0), eventOf(1, 27, 3),
               eventOf(0, 7, day, 2), eventOf(0, 7, 2 * day, 2), eventOf(0, 8, 40 * day, 2)});
    const Period all{eventTime(0) - 1, eventTime(50 * day)};
    const EventRanges any{.channels = "all"};
    EXPECT_THAT(countByChannel(log, all, any).counts, ElementsAre(Pair(1, 2), Pair(3, 3)));
    EXPECT_THAT(countByChannel(log, {eventTime(2 * day), eventTime(0)}, any).counts, ElementsAre());
    EXPECT_THAT(countByCode(log, all, any, 0).counts, ElementsAre(Pair(7, 2), Pair(8, 1)));
    EXPECT_THAT(countByCode(log, all, any, {}).counts, ElementsAre());

    const Period march{platform::encodeDateTime({2026, 3, 1}), platform::encodeDateTime({2026, 5, 1})};
    const auto times = [&](Sorting sorting) {
        return countByTime(log, march, {.sorting = sorting, .wanted = any, .type = 0}).counts;
    };
    EXPECT_THAT(times(Sorting::Day), ElementsAre(Pair(2, 1), Pair(3, 1), Pair(41, 1)));
    EXPECT_THAT(times(Sorting::DayOfTheWeek), ElementsAre(Pair(2, 1), Pair(3, 1), Pair(6, 1)));
    EXPECT_THAT(times(Sorting::MonthOfTheYear), ElementsAre(Pair(3, 2), Pair(4, 1)));
    EXPECT_EQ(
        countByTime(log, march, {.sorting = Sorting::Day, .wanted = any, .wantsCrashes = true}).counts.at(1),
        1)
        << "only the start behind record 30 follows no clean end";
    EXPECT_EQ(barText(Sorting::Day, march.start, 2, 1), "1 events in Tuesday March 03 - 2026");
}

TEST(Statistics, NameTheHourOfABarInSummerToo)
{
    qputenv("TZ", "AAA-1BBB,M3.5.0,M10.5.0");
    ::tzset();
    const platform::DateTime start = platform::encodeDateTime({2026, 3, 1});
    EXPECT_EQ(barText(Sorting::Hour, start, 40 * 24 + 8, 1), "1 events in 08 Friday April 10 - 2026");
    qunsetenv("TZ");
    ::tzset();
}

TEST(Statistics, TellHowLongTheTesterWasHeldUp)
{
    std::vector records = {eventOf(0, 69, 1), eventOf(0, 69, 2), eventOf(0, 69, 3), eventOf(0, 69, 4)};
    for (int i = 0; const int seconds : {9, 10, 35, 35})
        records[i++].Info.Params[0] = seconds;
    const Suspensions found = suspensionsOf(logOf(records), {0, 99'999});
    EXPECT_THAT(found.bars.counts, ElementsAre(Pair(0, 1), Pair(1, 1), Pair(3, 2)));
    EXPECT_EQ(found.bars.length, 5);
    EXPECT_EQ(found.TotNum, 4);
    EXPECT_EQ(found.FirstEvent10, eventTime(2));
    EXPECT_EQ(found.LongestEvent, 35);
    EXPECT_EQ(found.TimeOfLongest, eventTime(3));
}

} // namespace
