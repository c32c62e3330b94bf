#include "engine/library/linkedengine.h"
#include "engine/start/waveform/block.h"
#include "engine/start/waveform/waveformfile.h"
#include "testing/bench/waveform.h"

namespace engine::start {
namespace {

using namespace test;

WaveformTarget plainTarget(int systemType = 0)
{
    const FrontEndArrays arrays({.systemType = systemType});
    WaveformTarget target{
        {arrays.settings, arrays.chParms[0], arrays.extParams[0], arrays.boards[0]}, 0.01f, systemType == 0};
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
        {levels("C|I|1,5,5|||1||||||4"), 15, "Invalid number in line 1"},
        {levels("D|R|1,000|||1||||||4"), 15, "Invalid number in line 1"}, // which may be 1000 ohms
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

// What the check lets pass must compile, and what compiles must pass: else a waveform ends in the middle of a
// test, or one that always ran starts no more.
TEST(WaveformLevels, AreRefusedWhenTheyDoNotCompile)
{
    using Change = void (*)(WaveformTarget &);
    const Change none = [](WaveformTarget &) {};
    const Change careful = [](WaveformTarget &t) {
        t.channel.chg.Ilim = t.channel.dis.Ilim = t.channel.dis.Plim = 1;
        t.channel.chg.Vsafe = 4;
        t.channel.dis.Vsafe = 3;
    };
    const Change endsLimit = [](WaveformTarget &t) {
        t.channel.chg.Vsafe = 4;
        t.settings.UseOfVEndAsVlim = records::wordTrue;
    };
    const Change dual = [](WaveformTarget &t) { t.board.SpecialRange = SpecialRange::Dual; };
    const Change hyper = [](WaveformTarget &t) {
        t.board.SpecialRange = SpecialRange::HyperSwitching;
        t.channel.dis.Ilim = 1;
    };
    const Change oneRange = [](WaveformTarget &t) { t.board.brdType = 4; };
    const Change type5 = [](WaveformTarget &t) { t.settings.SystemType = 5; };
    const Change type6 = [](WaveformTarget &t) { t.settings.SystemType = 6; };
    struct Case {
        const char *level;
        Change change;
        const char *refusal = "";
    };
    const Case cases[] = {
        {"C|I|1.1|||1||||||4", careful, "Unsafe current"},
        {"C|I|1|V|4.1|1||||||4", careful, "Unsafe voltage"},
        {"D|V|2.9|||1||||||4", careful, "Unsafe voltage"},
        {"D|P|1.1|||1||||||4", careful, "Unsafe power"},
        {"D|P|-5|||1||||||4", none, "Illegal power"},
        {"C|I|1|V|4|1|V|>=|4.1|||4", careful},
        {"C|I|0.1|I|2|1||||||A", careful}, // the limit gives way to that of the range
        {"C|I|1|||1|V|>=|4.1|||4", endsLimit, "Unsafe voltage"},
        {"C|I|-1|||1||||||4", none, "Illegal current"},
        {"D|I|0.2|||1||||||3", none, "Illegal current"},
        {"D|I|0.2|||1||||||3", oneRange},
        {"D|I|2|||1||||||2", hyper, "Illegal current"},
        {"D|I|0.0001|||1||||||2", hyper},
        {"D|I|2|||1||||||4", oneRange},
        {"C|I|0.1|||1||||||3", dual, "Range not on board"},
        {"C|I|0.1|||1||||||A", dual},
        {"D|R|9|||1||||||a", dual},
        {"C|R|0|||1||||||4", none, "Illegal resistance"},
        {"C|I|0.1|||1||||I|0.2|3", none, "Illegal end or report current"},
        {"C|I|0.1|||1|I|>=|1|||A", none},
        {"C|I|1|||1||||t||4", none, "Too short time"},
        {"C|I|1|||1e9||||||4", none, "Too long time"},
        {"C|I|1|||1||||||A", type5},
        {"C|I|0.1|||1||||||3", type5, "Range not on board"},
        {"C|V|0.2|||1||||||4", type6, "Too low voltage"},
    };
    for (const Case &c : cases) {
        WaveformTarget target = plainTarget();
        c.change(target);
        const QByteArray plain = levels("C|V|0|||1||||||4") + levels("C|V|4|||1||||||4");
        const auto checked = checkLevels((c.change == type5 ? "" : plain) + levels(c.level), target);
        const QString text = checked ? QString() : checked.error().text;
        EXPECT_TRUE(*c.refusal ? text.startsWith(c.refusal) : checked.has_value())
            << &c - cases << ": " << c.level << ": " << text.toStdString();
        const QString path = putWaveform("Drive", levels(c.level));
        EXPECT_EQ(compileBlock(target, {.path = path}).refused.has_value(), *c.refusal != 0) << c.level;
    }
}

TEST(WaveformLevels, AreSummedUp)
{
    const QByteArray body =
        levels(good, 20) + levels("d|p|7|v|2.5|0.02|i|<=|0.1|n||a") + levels("C|I|1|||1||||||4", 40);
    const auto summary = checkLevels(body, plainTarget()).value();
    EXPECT_EQ(std::tuple(summary.MinVolt, summary.MaxVolt, summary.MaxCurr[4], summary.MaxCurr[0],
                         summary.MaxPower[0], summary.MinLevelTime, summary.MinReportTime),
              std::tuple(2.5f, 4.3f, 1.f, 0.1f, 7.f, 0.02f, 0.05f));
    EXPECT_EQ(std::tuple(summary.LevelCount, summary.NoDischargeVolt, summary.RecordRate),
              std::tuple(61, false, 60));
}

TEST(WaveformFile, GetsAHeaderWhenItPasses)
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
    EXPECT_TRUE(stamped.size() > body.size() && stamped.endsWith(body));
    EXPECT_EQ(contentOf(backup), body);

    putFile(backup, "untouched");
    rates = {};
    ASSERT_TRUE(ReadWaveformFile(path, 2, rates));
    EXPECT_EQ(std::tuple(rates.LevelRate, rates.RecordRate, contentOf(backup)),
              std::tuple(20, 60, "untouched"));

    // A test that was started with `body` checks it again with each call.
    for (const QByteArray &since : {stamped, QByteArray(body).replace("4.2", "4.1")}) {
        putFile(path, since);
        ASSERT_TRUE(checkWaveform(path, body, 2, rates));
        EXPECT_EQ(std::tuple(contentOf(path), contentOf(backup)), std::tuple(since, "untouched"));
    }
    putFile(path, stamped);

    EXPECT_FALSE(ReadWaveformFile(path, 1, rates));
    EXPECT_EQ(std::tuple(contentOf(path), contentOf(backup)), std::tuple(stamped, "untouched"));
    const Bench::Event event = bench.events().back();
    EXPECT_EQ(std::tuple(event.code, event.channel, event.p2, event.p3), std::tuple(153, 1, 16, 1));

    const QByteArray unplayable = levels("C|R|0|||1||||||4");
    putFile(path, formats::waveformHeader({}, unplayable) + unplayable); // an older tester accepted it
    EXPECT_FALSE(ReadWaveformFile(path, 0, rates));
}

} // namespace
} // namespace engine::start
