#include "engine/base/neighbours/instruments.h"
#include "engine/base/state/arrays.h"
#include "engine/library/linkedengine.h"
#include "engine/screens/screentexts.h"
#include "platform/texts/text.h"
#include "records/channel.h"
#include "records/devices/auxiliary.h"
#include "records/position.h"
#include "testing/bench/bench.h"

using namespace engine::base;
using namespace engine::screens;
using records::ChannelState;

namespace {

QStringList textsOf(std::span<const records::ScreenText> fields)
{
    QStringList texts;
    for (const auto &field : fields)
        texts << platform::fieldText(field).remove(u'\0');
    return texts;
}

// Channel 1 charges with 1 A at 4 V; its board ticks 100 times a second.
class Screens : public testing::Test
{
protected:
    void SetUp() override
    {
        bench.initialize();
        auto &board = bench.boards[0];
        board.activeChan = 7;
        board.minorTic = 1250;
        board.SpecialRange = 2;
        platform::setField(board.SpecialDevice, u"02000000");
        bench.positions[1].Stat = ChannelState::Active;
        bench.positions[1].CrateVal = 2.5f;
        bench.positions[1].Mass = 0.125f;

        constexpr qint64 ampHour = 13107LL * 360'000;
        status = {.RF1 = 0x81,
                  .cycle = 0x0100000C,
                  .Step = 2,
                  .current = 13107,
                  .voltage = 52428,
                  .test_time = 9'378'400,
                  .step_time = 6'150,
                  .amp_ticks = 3 * ampHour,
                  .watt_ticks = 3 * ampHour * 52428,
                  .hc_amp_ticks = 2 * ampHour,
                  .hc_watt_ticks = 2 * ampHour * 52428,
                  .loopcount = {1, 2, 3, qint16(65532)},
                  .Lhc_amp_ticks = ampHour,
                  .Lhc_watt_ticks = ampHour * 52428,
                  .GOTO_byte2 = 3};
        status.aux_data.AsWords[43] = 0x0A55;
    }

    static QStringList details(records::DetailedScreenRecord screen)
    {
        GetDetailedScreenStrings(&screen);
        return textsOf(screen.Texts);
    }

    static QStringList row(qint16 channel, qint16 inAmperes, qint16 inVolts, qint16 inWattHours)
    {
        records::IntermediateScreenRecord screen{};
        GetIntermediateScreenStrings(channel, &screen, inAmperes, inVolts, inWattHours);
        return textsOf(screen.Texts);
    }

    test::Bench bench{engine::linkedApi(), {.auxBoards = 1}};
    records::VBchInfoType &status = bench.status[1];
};

} // namespace

TEST(FormatReading, ShowsSignificantDigits)
{
    struct Case {
        ReadingFormat format;
        float value;
        int digits;
        const char *text;
    };
    for (const Case &c :
         {Case{{}, 12.345678f, 5, "12.346"}, Case{{}, -0.05f, 3, "-0.0500"}, Case{{}, 0, 5, "0.00000"},
          Case{{}, 123456.7f, 5, "123457"}, Case{{true, false, true}, 0.012345f, 4, "12.35 m"},
          Case{{false, true, true}, 12.346f, 4, "1.235E+1 "}})
        EXPECT_EQ(FormatReading(c.format, c.value, c.digits), c.text);
}

TEST_F(Screens, TheDetailedViewGetsItsTexts)
{
    EXPECT_EQ(
        details({.Channel = 1}).join('|'),
        "Active |5.000 V|0.0000 V|5.000 A|5.000 A|10.0 ms|Digital input|0x0A|4.0000 V|1.0000 A|4.0000 W|"
        "4.0000 Ohm|1d 02:03:04|0d 00:01:01|3|12|3.0000 Ah|2.0000 Ah|1.0000 Ah|12.000 Wh|8.0000 Wh|4.0000 Wh|"
        "Triple Range *|Slow Relay|1|2|3|65532|2.50 |0.125 ");
    EXPECT_EQ(details({.Channel = 1, .MilliAmps = -1}).mid(8, 3).join('|'), "4.0000 V|1000.0 mA|4.0000 W");

    status.RF1 = 19;
    status.current = 0;
    platform::setField(bench.boards[0].SpecialDevice, u"04");
    EXPECT_EQ(details({.Channel = 1, .MilliVolts = -1, .Scientific = -1}).mid(7, 5).join('|'),
              "High speed switching|4.0000E+3 mV|Pulse|0.0000E+0 W|-");
}

TEST_F(Screens, ATestsClockTellsEachSecondAlsoInItsSecondYear)
{
    constexpr int testTime = 12, ticksPerSecond = 100;
    for (const int second : {1, 2, 3}) {
        status.test_time = (700 * 86400LL + second) * ticksPerSecond;
        EXPECT_EQ(details({.Channel = 1})[testTime], QString("700d 00:00:0%1").arg(second));
    }
}

TEST_F(Screens, AWaveformCountsFromTheMiddleOfItsCounters)
{
    status.amp_ticks = (1LL << 62) - 1 - status.amp_ticks;
    status.watt_ticks = -status.watt_ticks;
    status.EXT_WATT_TICKS = 4095;
    EXPECT_EQ(row(1, 1, 1, 1).mid(6, 2).join('|'), "-3.0000|-12.0000");
}

TEST_F(Screens, TheGridGetsHeadingsAndRows)
{
    EXPECT_EQ(row(-1, 0, 1, 0).mid(4, 4).join('|'),
              "Current [mA]        |Voltage [V]         |Capacity [mAh]      |Energy [mWh]        ");
    EXPECT_EQ(row(1, 0, 1, 1).join('|'), "12|3|Charge|Active |1000|4.0000|3000.0000|12.0000||");
    EXPECT_EQ(row(0, 1, 0, 1).first(4).join('|'), "|||Available");
}

TEST_F(Screens, TheStateFollowsTheStepModeAndTheAnalyzerQueue)
{
    static int queueState = 0;
    engine::neighbours::instruments().FRATestChanStat = [](int) { return queueState; };
    using Look = std::tuple<QString, quint32, quint32>;
    const std::tuple<ChannelState, int, Look> cases[] = {
        {ChannelState::Active, 20, {"Active ", 0xFF0000, 0xFFFF80}},
        {ChannelState::Active, 5, {"Active ", 0xFF0000, 0xFFFFFF}},
        {ChannelState::Suspended, 1, {"Suspended", 0xEE82EE, 0xFFFFFF}},
        {ChannelState::EDA, -1, {"EDA", 0x00FF00, 0xFFFFFF}},
        {ChannelState::EDA, 3, {"FRA Susp", 0xEE82EE, 0xFFFFFF}},
        {ChannelState::EDA, 7, {"FRA 7?", 0, 0x0000FF}},
    };
    for (const auto &[state, modeOrQueue, look] : cases) {
        bench.positions[1].Stat = state;
        queueState = modeOrQueue;
        const StateField field = StateTextAndColours(1, quint8(modeOrQueue));
        EXPECT_EQ(Look(field.name, field.textColor, field.backColor), look);
    }
}

TEST_F(Screens, AuxiliaryInputsHaveTheirUnitsWhileTheirBoardAnswers)
{
    arrays().auxAssignments[1] = {.NrInput = {2}, .AbsAuxPos = {3, 4}};
    auto &inputs = bench.auxBoards[0].Panel[0].Input;
    inputs[2].Cal = inputs[3].Cal = {.slope = 0, .offset = 1.5f};
    platform::setField(inputs[2].RGE.engUnit, u" V ");
    platform::setField(inputs[3].RGE.engUnit, u"psi");
    for (const auto &[index, position, text] :
         {std::tuple{0, 3, "1500 mV"}, {1, 4, "1.500 psi"}, {2, 0, ""}}) {
        records::AuxScreenRecord screen{.Channel = 1, .AuxIndex = qint16(index), .MilliVolts = -1};
        GetDetailedScreenAuxString(&screen);
        EXPECT_EQ(platform::trimmedText(screen.Text), text);
        EXPECT_EQ(screen.AbsAuxPos, position);
    }

    arrays().boardComms[int(bench.boards.size())].Failed = true;
    records::AuxScreenRecord screen{.Channel = 1, .AuxIndex = 1};
    GetDetailedScreenAuxString(&screen);
    EXPECT_EQ(platform::trimmedText(screen.Text), "-") << "the last reading of a lost board";
    EXPECT_EQ(screen.AbsAuxPos, 4);
}

TEST_F(Screens, AChannelThatIsNotThereStaysBlank)
{
    bench.extParams[1].BrdNr = 99;
    for (const qint16 channel : {1, 8, -2}) {
        EXPECT_EQ(details({.Channel = channel}).join(""), "");
        EXPECT_EQ(row(channel, 0, 0, 0).join(""), "");
    }
    EXPECT_EQ(bench.countEvents(0, 102), 0);
}
