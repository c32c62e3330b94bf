#include "engine/link/polling/highspeed.h"

#include "engine/base/stores/procstore.h"
#include "engine/link/tests/linkbench.h"
#include "platform/texts/text.h"
#include "records/channel.h"
#include "records/procedures/stepparam.h"

using namespace engine;
using namespace test;
using records::chInfoType;
using testing::ElementsAre;

namespace {

// Steps 1 and 3 of each channel report at the maximum rate.
struct HighSpeed : testing::Test {
    HighSpeed()
    {
        bench.boards[0] = {.brdType = 3, .minorTic = 1250};
        bench.chParms[0].chg.Ratio1 = 50000.5;
    }

    void open()
    {
        bench.open();
        for (const int channel : {0, 1}) {
            bench.giveDataFile(channel);
            base::procRows(channel).legacy.resize(5);
            for (const int row : {1, 3})
                platform::setField(base::procRows(channel).legacy[row].Report[0].SType, u"Max Rate");
        }
    }

    void point(const chInfoType &block)
    {
        cable.send(replyFrame(0, 1, platform::bytesOf(block).toByteArray()));
        PollTester(0, 0, 7);
    }

    // All samples read 60000 for the voltage and 40000 for the current.
    void block(quint8 key, quint8 step, quint32 recordNumber, quint64 samplesSoFar, quint8 pairs)
    {
        QByteArray bytes(29, 0);
        bytes[0] = char(key);
        bytes[7] = char(step);
        bytes[8] = char(pairs);
        bytes.replace(10, 4, platform::bytesOf(recordNumber)).replace(21, 8, platform::bytesOf(samplesSoFar));
        cable.send(replyFrame(0, 10, bytes + words({60000, 40000}).repeated(246)));
        PollTester(0, 0, 7);
    }

    LinkBench bench;
    Cable cable;
};

TEST_F(HighSpeed, MakesARecordOfEachSampleAndCountsTicks)
{
    open();
    point({.RF1 = 1, .test_time = 1000, .amp_ticks = 7, .watt_ticks = ~0ull, .Rec_Number = 101});
    block(0, 0, 100, 50, 3);
    block(0, 0, 100, 300, 245);
    ASSERT_THAT(bench.recordNumbers(0), ElementsAre(101, 149, 150, 151));
    const auto last = platform::valueAt<chInfoType>(bench.storedRecords(0).last());
    EXPECT_EQ(std::tuple(+last.RF2, +last.voltage, +last.current, +last.test_time, +last.step_time),
              std::tuple(1, 60000, 40000, 1050u, 50u));
    EXPECT_EQ(+last.amp_ticks, 7 + 3 * 2'000'020'000ll);
    EXPECT_EQ(std::pair(quint64(last.watt_ticks), +last.EXT_WATT_TICKS),
              std::pair(3 * 120'001'200'000'000ull - 1, 1));
}

TEST_F(HighSpeed, CountsEnergyFromZeroVolts)
{
    bench.chParms[0].minV = -5;
    bench.chParms[0].chg.Ratio1 = 1;
    open();
    point({.RF1 = 1, .Rec_Number = 101});
    block(0, 0, 100, 1, 1);
    const auto last = platform::valueAt<chInfoType>(bench.storedRecords(0).last());
    EXPECT_EQ(+last.watt_ticks, 40000ull * (60000 - 32768));
}

TEST_F(HighSpeed, HoldsEachChannelsBlocksUntilTheirStepHasBegun)
{
    open();
    block(0, 0, 600, 1, 1); // left over from the test before
    block(1, 2, 20, 1, 1);
    block(0, 0, 0, 2, 2);
    block(0, 0, 0, 3, 1);
    point({.RF1 = 1, .Rec_Number = 1});
    EXPECT_THAT(bench.recordNumbers(0), ElementsAre(1, 2, 3, 4));

    point({.RF1 = 4, .Step = 1, .Rec_Number = 7});
    block(0, 0, 0, 4, 1); // too late, but it must not hold back the next
    block(0, 2, 8, 1, 1);
    point({.RF1 = 1, .Step = 2, .Rec_Number = 9});
    block(0, 2, 19, 1, 1); // a loop or a resume begins the step again
    point({.RF1 = 1, .Step = 2, .step_time = 1, .Rec_Number = 20});
    EXPECT_THAT(bench.recordNumbers(0), ElementsAre(1, 2, 3, 4, 7, 9, 10, 20, 21));

    link::ClearChannelTableEntry(1);
    point({.Chan = 1, .RF1 = 1, .Step = 2, .Rec_Number = 21});
    EXPECT_THAT(bench.recordNumbers(1), ElementsAre(21));
}

TEST_F(HighSpeed, TakesNoLateBlockForTheNextPassOfALoop)
{
    open();
    point({.RF1 = 1, .Rec_Number = 1});
    point({.RF1 = 4, .Step = 1, .Rec_Number = 5});
    block(0, 0, 0, 3, 3);
    point({.RF1 = 1, .Rec_Number = 6});
    block(0, 0, 5, 1, 1);
    EXPECT_THAT(bench.recordNumbers(0), ElementsAre(1, 5, 6, 7));
}

TEST_F(HighSpeed, KeepsNoRoomForBlocksThatCameTooLate)
{
    open();
    point({.RF1 = 4, .Step = 1, .Rec_Number = 200});
    for (int samples = 1; samples <= 100; ++samples)
        block(0, 0, 0, samples, 1);
    point({.RF1 = 4, .Step = 1, .Rec_Number = 201});
    block(1, 0, 0, 1, 1);
    point({.Chan = 1, .RF1 = 1, .Rec_Number = 1});
    EXPECT_THAT(bench.recordNumbers(1), ElementsAre(1, 2));
}

TEST_F(HighSpeed, LosesNoSampleOfABoardThatAnswersLate)
{
    simulator::SimulatedBoard &board = bench.addBoard();
    open();
    Charge{1000, Charge::maxRate}.startOn(board, 0);
    ASSERT_TRUE(pollsUntil([&] { return bench.status[0].Rec_Number > 0; }));
    ASSERT_TRUE(eventually([&] { return board.status(0).RF1 == 31; }));
    board.setFaults({.lateReplies = 1, .delay = std::chrono::milliseconds(800), .bursts = 2});
    ASSERT_TRUE(
        pollsUntil([&] { return bench.status[0].RF1 == 31 && bench.recordNumbers(0).back() == 1002; }));
    EXPECT_EQ(bench.recordNumbers(0), upTo(1002));
}

} // namespace
