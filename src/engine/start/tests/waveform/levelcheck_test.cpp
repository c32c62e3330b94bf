#include "engine/library/linkedengine.h"
#include "engine/start/waveform/waveformfile.h"
#include "testing/bench/waveform.h"

namespace engine::start {
namespace {

using namespace test;

WaveformTarget plainTarget(int systemType = 0)
{
    const FrontEndArrays arrays({.systemType = systemType});
    WaveformTarget target{arrays.settings, arrays.chParms[0], arrays.boards[0], 0.01f, systemType == 0};
    target.board.brdType = 1;
    return target;
}

const QByteArray good = "C|I|1|V|4.2|0.05|V|>=|4.3|T|0.05|4";

TEST(WaveformLevels, AreRefusedInTheirOwnWords)
{
    struct Case {
        QByteArray body;
        int code;
        const char *text;
        int systemType = 0;
    };
    const Case cases[] = {
        {levels("X|I|1|||1||||||4"), 1, "Illegal Type in line 1"},
        {levels("C|Q|123456789|||1|P|<=|1|||4"), 8,
         "Illegal Mode in line 1Too long value in line 1Illegal END in line 1"},
        {levels("C|I||Z|1|1||||||4"), 5, "No value in line 1Illegal limit in line 1"},
        {levels("C|I|1|||1.000000000000||||||4"), 6, "Too long duration string in line 1"},
        {levels("C|I|1|||0.019||||||4"), 7, "Too short duration string in line 1"},
        {levels("C|I|1|||1|V|=||||4"), 11, "Illegal END operator in line 1No END value in line 1"},
        {levels("C|I|1|||1||||T||4"), 14, "No report value in line 1"},
        {levels(good) + levels("C|I|1|||1"), 15, "Bad range in line 2"},
        {levels("C|I|1,5|||1||||||4"), 15, "Invalid number in line 1"},
        {levels("C|I|0.2|||1||||||3"), 16, "Too high charge current in line 1"},
        {levels("D|V|-1|||1||||||4"), 16, "Too low discharge voltage in line 1"},
        {levels("D|I|1|P|26|1||||||4"), 17, "Too high limit power in line 1"},
        {levels("C|I|1|||1|V|>=|5.1|||4"), 18, "Too high end voltage in line 1"},
        {levels("C|I|1|||1||||V|x|4"), 19, "Invalid number in line 1"},
        {levels("C|I|1|||1||||T|0.009|4"), 20, "Too short end in l# 1"},
        {levels(good, 19) + levels("D|I|1|||1||||||4"), 24,
         "Line 20. Must initially spend at least 1 second consecutively in either C or D"},
        {levels(good, 119) + levels("C|I|1|||0.04||||||4"), 25, "Too short B duration in line 120"},
        {levels("C|I|1|||1||||X||4"), 12, "Illegal report in line 1", 5},
        {levels("C|I|1|||0.05||||||4"), 7, "Too short duration string in line 1", 5},
        {levels("C|V|4|||1||||||4"), 21, "V mode must have an I limit in line 1", 5},
        {levels("C|P|4|V|4|1||||||4"), 20, "Illegal limit in line 1", 5},
    };
    for (const Case &c : cases) {
        const auto result = checkLevels(c.body, plainTarget(c.systemType));
        ASSERT_FALSE(result) << c.text;
        EXPECT_EQ(std::tuple(result.error().code, result.error().text), std::tuple(c.code, QString(c.text)));
    }
}

TEST(WaveformLevels, StayWithinTheSafeValues)
{
    WaveformTarget target = plainTarget();
    target.channel.chg.Ilim = target.channel.dis.Plim = 1;
    target.channel.chg.Vsafe = 4;
    target.channel.dis.Vsafe = 3;
    for (const char *level : {"C|I|1.1|||1||||||4", "C|I|-1|||1||||||4", "C|I|1|V|4.1|1||||||4",
                              "D|P|1.1|||1||||||4", "D|V|2.9|||1||||||4"})
        EXPECT_FALSE(checkLevels(levels(level), target)) << level;
    EXPECT_TRUE(checkLevels(levels("C|I|1|V|4|1|V|>=|4.1|||4") + levels("D|P|1|V|3|1||||||4"), target));
}

TEST(WaveformLevels, AreSummedUp)
{
    const QByteArray body =
        levels(good, 20) + levels("d|p|7|v|2.5|0.02|i|<=|0.1|n||a") + levels("C|I|1|||1||||||4", 40);
    const auto summary = checkLevels(body, plainTarget(), {.LevelRate = 3, .RecordRate = 99}).value();
    EXPECT_EQ(std::tuple(summary.MinVolt, summary.MaxVolt, summary.MaxCurr[4], summary.MaxCurr[0],
                         summary.MaxPower[0], summary.MinLevelTime, summary.MinReportTime),
              std::tuple(2.5f, 4.3f, 1.f, 0.1f, 7.f, 0.02f, 0.05f));
    EXPECT_EQ(std::tuple(summary.LevelCount, summary.NoDischargeVolt, summary.RecordRate),
              std::tuple(61, false, 99));
}

TEST(WaveformLevels, AreReadAgainOnAnyDoubt)
{
    const QByteArray body = levels(good) + levels("C|I|0.1|V|3|1||||X||3");
    const auto summary = checkLevels(body, plainTarget()).value();
    EXPECT_TRUE(surelyFits(summary, body, plainTarget()));

    void (*const doubts[])(WaveformTarget &) = {
        [](WaveformTarget &t) { t.channel.maxV = 4.25; },
        [](WaveformTarget &t) { t.channel.minV = 3.5; },
        [](WaveformTarget &t) { t.channel.dis.Ilim = 0.9f; },
        [](WaveformTarget &t) { t.channel.dis.Ratio3 = 60; },
        [](WaveformTarget &t) { t.tickSeconds = 0.03f; },
        [](WaveformTarget &t) { t.board.brdType = 6; },
        [](WaveformTarget &t) { t.secondGeneration = false; },
        [](WaveformTarget &t) { t.settings.SystemType = 5; },
    };
    for (const auto &doubt : doubts) {
        WaveformTarget target = plainTarget();
        doubt(target);
        EXPECT_FALSE(surelyFits(summary, body, target)) << &doubt - doubts;
    }
}

TEST(WaveformFile, GetsAHeaderWhenItPassesAndLosesItWhenItFails)
{
    Bench bench(linkedApi());
    bench.chParms[1].chg.Imax = 0.5;
    bench.initialize();
    const QByteArray body = levels(good, 60);
    const QString path = putWaveform("Drive", body), backup = Bench::rootPath + "\\Waveforms\\Drive.BAK";
    WaveformRates rates;
    EXPECT_FALSE(ReadWaveformFile(waveformPath("..\\Waveforms\\Drive"), 0, rates));

    ASSERT_TRUE(ReadWaveformFile(waveformPath("Drive"), 0, rates));
    const QByteArray stamped = contentOf(path);
    EXPECT_TRUE(formats::ReadWaveformHeader(stamped) && stamped.endsWith(body));
    EXPECT_EQ(contentOf(backup), body);

    putFile(backup, "untouched");
    rates = {};
    ASSERT_TRUE(ReadWaveformFile(path, 2, rates));
    EXPECT_EQ(std::tuple(rates.LevelRate, rates.RecordRate, contentOf(backup)),
              std::tuple(20, 60, "untouched"));

    EXPECT_FALSE(ReadWaveformFile(path, 1, rates));
    EXPECT_EQ(std::tuple(contentOf(path), contentOf(backup)), std::tuple(body, stamped));
    const Bench::Event event = bench.events().back();
    EXPECT_EQ(std::tuple(event.code, event.channel, event.p2, event.p3), std::tuple(153, 1, 16, 1));
}

} // namespace
} // namespace engine::start
