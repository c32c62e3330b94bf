#include "engine/start/waveform/block.h"

#include "engine/start/waveform/livelimits.h"
#include "formats/waveform/header.h"
#include "testing/bench/waveform.h"

namespace engine::start {
namespace {

using namespace test;

class WaveformBlocks : public testing::Test
{
protected:
    WaveformBlocks()
    {
        const FrontEndArrays arrays({});
        target = {arrays.settings, arrays.chParms[0], arrays.extParams[0], arrays.boards[0]};
        target.board.brdType = 1;
        target.presentVoltage = 52428; // 4 V
        for (records::CdParm *side : {&target.channel.chg, &target.channel.dis}) {
            side->Ratio1 = 100;
            side->Ratio2 = 10;
            side->Ratio3 = 2;
        }
    }

    WaveformBlock compile(const QByteArray &file, BlockRequest request = {.endsAtMarker = true}) const
    {
        request.path = putWaveform("Drive", file);
        return compileBlock(target, request);
    }

    static void expectFillerAt(const WaveformBlock &block, int index)
    {
        EXPECT_EQ(std::tuple(block.count, block.AtEnd), std::tuple(index + 1, true));
        EXPECT_EQ(std::tuple(+block.levels[index].step.ILim, +block.records[index][0].SGoto),
                  std::tuple(0, 128));
    }

    CompileTarget target;
};

TEST_F(WaveformBlocks, FollowEachOtherThoughTheFileGetsAHeaderMeanwhile)
{
    const QByteArray body = staircase(121).chopped(2);
    const QByteArray stamped = formats::waveformHeader({}, body) + body;
    const WaveformBlock first = compile(body);
    const WaveformBlock second = compile(stamped, {.number = 2, .offset = first.nextOffset});
    const WaveformBlock third = compile(body, {.number = 3, .offset = second.nextOffset});

    const auto level = [](const WaveformBlock &block, int index) {
        const records::dlAlgParam &step = block.levels[index].step;
        return std::tuple(std::lround(step.ILim / 131.07), +step.EndPtr, +block.records[index][0].SGoto);
    };
    EXPECT_EQ(level(first, 0), std::tuple(1, 0, 2));
    EXPECT_EQ(level(first, 59), std::tuple(60, 9440, 126));
    EXPECT_EQ(level(second, 0), std::tuple(61, 9600, 62));
    EXPECT_EQ(level(second, 59), std::tuple(120, 19040, 1));
    EXPECT_EQ(level(third, 0), std::tuple(121, 0, 128));
    EXPECT_EQ(std::tuple(first.AtEnd, second.AtEnd, third.AtEnd, third.count),
              std::tuple(false, false, true, 1));
    EXPECT_EQ(+third.levels[1].step.SType, 0x0707);
    EXPECT_EQ(first.levels[0].duration, 10);
}

// The board's tick is 10 ms, or 20 ms.
TEST_F(WaveformBlocks, LastAsLongAsTheirLevelsTogether)
{
    struct Case {
        const char *seconds;
        quint16 minorTic;
        int ticks;
    };
    for (const Case &c : {Case{"0.125", 1250, 750},
                          {"0.05", 2500, 150},
                          {"0.014", 1250, 84},
                          {"0.006", 1250, 60},
                          {"0.1", 1250, 600}}) {
        target.board.minorTic = c.minorTic;
        const QByteArray level = QByteArray("C|I|1|||") + c.seconds + "||||Y||4";
        const WaveformBlock first = compile(levels(level, 120));
        const WaveformBlock second = compile(levels(level, 120), {.number = 2, .offset = first.nextOffset});
        for (const WaveformBlock *block : {&first, &second}) {
            ASSERT_FALSE(block->refused) << c.seconds;
            qint64 ticks = 0, remembered = 0;
            for (int index = 0; index < levelsPerBlock; ++index) {
                ticks += block->records[index][0].Value;
                remembered += block->levels[index].duration;
            }
            EXPECT_NEAR(ticks, c.ticks, 1) << c.seconds;
            EXPECT_EQ(remembered, ticks);
            EXPECT_EQ(+block->records[59][3].Value, +block->records[59][0].Value) << "its record is lost";
        }
    }
}

TEST_F(WaveformBlocks, CarryEndsReportsAndDirection)
{
    target.settings.VMaxCheck = records::wordTrue;
    const WaveformBlock block =
        compile(levels("C|I|1|||1||||N||4", 2) + levels("d|I|1,0|V|2,5|2,0|I|<=|0,5|T|1,25E-01|4"));
    ASSERT_FALSE(block.refused);
    EXPECT_EQ(std::tuple(+block.records[0][3].SType, block.levels[0].noRecord), std::tuple(1, true));
    EXPECT_EQ(std::tuple(+block.records[1][3].SType, block.levels[1].noRecord), std::tuple(20, true));
    EXPECT_EQ(std::tuple(+block.levels[0].step.SType, +block.levels[2].step.SType),
              std::tuple(0xC101, 0xE102));
    const records::dlERParam end = block.records[2][1];
    EXPECT_EQ(std::tuple(+end.SType, +end.Oper, +end.SGoto), std::tuple(4, 3, 128));
    EXPECT_NEAR(block.records[2][3].Value, 12.5, 0.5);
}

TEST_F(WaveformBlocks, ChooseTheFinestRangeThatCarriesALevel)
{
    const std::pair<const char *, int> cases[] = {
        {"C|I|0|||1|||", 1},   {"C|I|1|||1|||", 3},       {"C|I|2.5|||1|||", 4}, {"C|P|1.6|I|4|1|||", 2},
        {"D|P|1.6|||1|||", 3}, {"C|P|1.6|||1|I|>=|3", 4}, {"C|V|4|||1|||", 4},   {"D|R|9|||1|||", 4},
    };
    for (const auto &[columns, range] : cases) {
        const WaveformBlock block = compile(levels(QByteArray(columns) + "|||A"));
        EXPECT_FALSE(block.refused) << columns;
        EXPECT_EQ(block.levels[0].range, range) << columns;
        EXPECT_EQ(block.records[0][0].SGoto, 128) << columns;
    }
    target.channel.chg.Ratio1 = target.channel.chg.Ratio2 = target.channel.chg.Ratio3 = 1; // not set up
    EXPECT_EQ(compile(levels("C|I|0|||1||||||A")).levels[0].range, 4);
}

TEST_F(WaveformBlocks, EndAtZeroAmpsWhereNoLevelCanBePlayed)
{
    const WaveformBlock refused = compile(staircase(2) + levels("C|I|50|||1||||||4") + staircase(2));
    EXPECT_TRUE(refused.refused);
    expectFillerAt(refused, 2);

    const WaveformBlock missing = compileBlock(target, {.path = "C:\\None.QWF", .number = 2});
    EXPECT_TRUE(missing.refused);
    expectFillerAt(missing, 0);

    expectFillerAt(compile(""), 0);
    expectFillerAt(compile(staircase(3), {.leastLevels = 4}), 3);

    const WaveformBlock full = compile(staircase(60), {.endsAtZeroAmps = true});
    EXPECT_EQ(std::tuple(full.AtEnd, +full.records[59][0].SGoto), std::tuple(false, 61));
    expectFillerAt(compile(staircase(60), {.number = 2, .offset = full.nextOffset, .endsAtZeroAmps = true}),
                   0);
}

TEST_F(WaveformBlocks, AreOnlyEverNarrowedByLiveLimits)
{
    WaveFormData waveform;
    const WaveformBlock block = compile(levels("C|I|4|||1||||||4") + levels("C|I|0.4|||1||||||2")
                                        + levels("D|I|1|V|2|1||||||4") + levels("D|I|1|V|3|1||||||4"));
    std::ranges::copy(block.levels, waveform.ring.begin());
    waveform.CANandTvkNetWFLimit = {.IChg = 0, .VDis = 1, .IChgVal = 2.5, .IDisVal = 0.1f, .VDisVal = 2.5};
    EXPECT_EQ(+limitedSteps(waveform, target)[0].ILim, 52428);

    waveform.CANandTvkNetWFLimit.CANInUse = true;
    const RingSteps steps = limitedSteps(waveform, target);
    EXPECT_EQ(std::tuple(+steps[0].ILim, +steps[1].ILim, +steps[2].ILim), std::tuple(32768, 52428, 13107));
    EXPECT_EQ(std::tuple(+steps[2].VLim, +steps[3].VLim, +steps[4].VLim), std::tuple(32768, 39321, 0x0707));

    target.channel.minV = 2;
    waveform.CANandTvkNetWFLimit = {.CANInUse = true, .VChg = 0, .VChgVal = 1};
    EXPECT_EQ(+limitedSteps(waveform, target)[0].VLim, 0); // the lowest there is

    target.channel.dis.Imax *= 2;
    waveform.CANandTvkNetWFLimit = {.CANInUse = true, .IDis = 0, .IDisVal = 0.5};
    EXPECT_EQ(+limitedSteps(waveform, target)[2].ILim, 3277);
}

// Such a board runs a discharge as a charge in range 4.
TEST_F(WaveformBlocks, KeepTheLimitsOfTheirDirectionOnAHyperSwitchingBoard)
{
    target.board.SpecialRange = SpecialRange::HyperSwitching;
    target.channel.chg.Ratio1 = 1; // as range 4
    WaveFormData waveform{
        .CANandTvkNetWFLimit = {.CANInUse = true, .IChg = 0, .IDis = 1, .IChgVal = 3, .IDisVal = 1}};
    const WaveformBlock block = compile(levels("C|I|4|||1||||||4") + levels("D|I|4|||1||||||4"));
    std::ranges::copy(block.levels, waveform.ring.begin());
    const RingSteps steps = limitedSteps(waveform, target);
    EXPECT_EQ(std::pair(+steps[0].ILim, +steps[1].ILim), std::pair(39321, 13107));
}

} // namespace
} // namespace engine::start
