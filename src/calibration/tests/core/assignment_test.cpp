#include "calibration/core/boards/assignment.h"
#include "calibration/tests/core/bench.h"

using namespace calibration;
using namespace test;

namespace {

TEST(TheAssignment, TakesSpecificationsAlongWhenABoardGetsFewerOrMoreChannels)
{
    CalibrationBench bench;
    Tester &tester = bench.session->tester;
    must(tester.ChParms.change(9, [](records::ChParm &each) { each.maxV = 3; })); // board 1, position 1
    const auto change = [&](int last) {
        must(saveAssignment(tester, must(AdjustChanAssn(tester, 0, last)), Constants::MoveWithPlace));
        bench.load();
        return bench.session->tester.channelCount();
    };
    EXPECT_EQ(change(3), 12);
    EXPECT_EQ(bench.session->tester.channelAt(1, 1), 5);
    EXPECT_EQ(bench.session->tester.ChParms[5].maxV, 3.f);

    must(saveAssignment(bench.session->tester, must(AdjustChanAssn(bench.session->tester, 0, 7)),
                        Constants::MoveWithPlace));
    EXPECT_EQ(bench.session->tester.channelCount(), 16);
    EXPECT_EQ(bench.session->tester.channelAt(0, 7), 7);
    EXPECT_EQ(bench.session->tester.ChParms[9].maxV, 3.f);
    EXPECT_EQ(bench.session->tester.ChParms[7].chg.Imax, 0.1f); // a new one
}

TEST(TheAssignment, ByHandLeavesTheConstantsWithTheNumber)
{
    CalibrationBench bench;
    Tester &tester = bench.session->tester;
    must(tester.ChParms.change(0, [](records::ChParm &each) { each.maxV = 3; }));
    Assignment assignment = storedAssignment(tester);
    assignment[1] = assignment[0];
    EXPECT_FALSE(saveAssignment(tester, assignment, Constants::StayWithChannel));
    assignment[0] = {0, 1};
    must(saveAssignment(tester, assignment, Constants::StayWithChannel));
    EXPECT_EQ(tester.channelAt(0, 1), 0);
    EXPECT_EQ(tester.ChParms[0].maxV, 3.f);
}

TEST(TheAssignment, DoesNotChangeUnderATest)
{
    CalibrationBench bench;
    bench.setState(12, records::ChannelState::ShutDown);
    EXPECT_FALSE(AdjustChanAssn(bench.session->tester, 0, 3));
}

} // namespace
