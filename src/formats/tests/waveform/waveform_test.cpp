#include "formats/waveform/header.h"
#include "formats/waveform/levelline.h"
#include "testing/support.h"

namespace formats {
namespace {

const QByteArray body = "C\tI\t1\t\t\t0.5\t\t\t\tT\t0.1\t4\r\n";

// A file with these lines 5 to 27 and a checksum that matches.
QByteArray fileWith(QByteArray values)
{
    values = "40\r\n" + values.replace(" ", "\r\n")
             + "\r\nType\tMode\tValue\tLimit\tValue\tDuration\tEnd\tOper\tValue\tReport\tValue\tRange\t\r\n";
    const QByteArray checked =
        QString::asprintf("%04d\r\n", int(46 + values.size())).toLatin1() + values + body;
    return QString::asprintf("Trevik waveform file version 1.1\r\n%04X\r\n", waveformCrc(checked)).toLatin1()
           + checked;
}

const QByteArray someValues =
    "4.25 1000000 0 0 False 0 0 False 0 0 False 0 0 False 1.5 0 True 0.5000000 100000.0000000 1 True 2 14";

TEST(WaveformHeader, HasTheLayoutAndChecksumThatOtherProgramsExpect)
{
    EXPECT_EQ(waveformCrc(QByteArray("123456789")), 0x31C3);
    const TWaveformSummary summary{.MaxVolt = 4.25,
                                   .MaxCurr = {0, 0, 0, 0, 1.5},
                                   .RangeUsed = {false, false, false, false, true},
                                   .MinLevelTime = 0.5,
                                   .LevelCount = 1,
                                   .LevelRate = 2,
                                   .RecordRate = 14};
    const QByteArray file = fileWith(someValues);
    EXPECT_EQ(waveformHeader(summary, body) + body, file);
    EXPECT_EQ(file.mid(waveformHeaderLength(file)), body);
}

TEST(WaveformHeader, EndsWhereTheLevelsBegin)
{
    const QByteArray file = fileWith(someValues), columns = "Type\tMode\tValue\n", mark = "\xEF\xBB\xBF";
    const QByteArray converted = QByteArray(file).replace("\r\n", "\n");
    const QByteArray withoutColumns = file.first(file.indexOf("Type")) + body;
    for (const QByteArray &each : {body, mark + body, file, mark + file, withoutColumns, columns + body})
        EXPECT_EQ(each.mid(waveformHeaderLength(each)), body) << each.toStdString();
    EXPECT_EQ(converted.mid(waveformHeaderLength(converted)), QByteArray(body).replace("\r\n", "\n"));
    for (const QByteArray &each : {"X\tI\t1\n" + body, "C \tI\t1\n" + body, "\n" + body, body + columns})
        EXPECT_EQ(waveformHeaderLength(each), 0) << each.toStdString();
}

TEST(WaveformLevel, ReadsItsColumnsAndNumbers)
{
    const LevelLine line = splitLevelLine(" d \tP\t+2.5E-1\tV\t3.00000019\t1.5e1 s\t\t\t\tN\t\ta\textra\r");
    EXPECT_EQ(std::tuple(letterOf(line.Type), letterOf(line.End), line.Range), std::tuple('D', 0, "a"));
    EXPECT_EQ(levelValue(line.Value), 0.25);
    EXPECT_EQ(levelValue(line.LimitValue), 3);
    EXPECT_EQ(levelDuration(line.Duration), 15);
    EXPECT_EQ(std::pair(levelValue("1,5"), levelDuration("1,5 s")), std::pair(std::optional(1.5), 1.5));
    for (const char *text : {"", "1,5,5", "1.5x", "nan", "inf", "+-1"})
        EXPECT_FALSE(levelValue(text)) << text;
}

} // namespace
} // namespace formats
