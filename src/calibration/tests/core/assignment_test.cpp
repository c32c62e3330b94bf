#include "calibration/core/boards/assignment.h"
#include "calibration/tests/core/bench.h"
#include "calibration/tests/core/states.h"
#include "records/channel.h"
#include "records/combination.h"

using namespace calibration;
using namespace test;

namespace {

Result<Assignment> adjusted(const Tester &tester, int board, int last)
{
    return AdjustChanAssn(tester, storedAssignment(tester), board, last);
}

TEST(TheAssignment, TakesEverythingAlongWhenABoardGetsFewerOrMoreChannels)
{
    CalibrationBench bench;
    const auto file = [](const char *name) { return sample::sysPath + u'\\' + name; };
    must(bench.session->tester.ChParms.change(
        9, [](records::ChParm &each) { each.maxV = 3; })); // board 1, position 1
    QByteArray extensions;
    for (char channel = 0; channel < 16; ++channel)
        extensions += QByteArray(256, channel);
    putFile(file("PositionEXT.dat"), extensions);
    // Channel 9 has input 18, channel 5 input 17.
    putFile(file("AuxAssignment.dat"), QByteArray::fromHex("0500110009001200"));
    putFile(file("FRAAssign.cfg"), "FRANum\tMuxChan\tTestChan\r\n0\t1\t10\r\n0\t2\t6\r\n0\t3\t0\r\n");

    putFile(file("Voltage Verify Log.txt"),
            "Verify Type\tChannel\r\nPre-Calibration\t6\tx\r\nPre-Calibration\t10\ty\r\n"
            "Post Calibration\t1\tz\r\n");
    putFile(file("CellBalance.ini"), "[General_Settings]\r\nPort=6767\r\n[Balancer_000]\r\nChan=9\r\n"
                                     "[Balancer_001]\r\nChan=5\r\n[Balancer_002]\r\nChan=-1\r\n");
    putFile(file("UserFunctions.cfg"), QByteArray("\r\n").repeated(9) + "Limits.dll\r\n");
    putFile(file("PresentDO.cfg"), QByteArray(9, 0) + '\x81');
    putFile(file("SavedDO.cfg"), QByteArray(9 * 4, 0) + '\x81');
    QByteArray readings(16 * 50400, 0);
    readings[9 * 50400] = 9;
    putFile(file("TA.cfg"), readings);

    const auto change = [&](int last) {
        Tester &tester = bench.session->tester;
        must(saveAssignment(tester, must(adjusted(tester, 0, last)), Constants::MoveWithPlace));
        const int count = tester.channelCount();
        bench.load();
        EXPECT_EQ(bench.session->tester.channelCount(), count);
        return count;
    };
    EXPECT_EQ(change(3), 12);
    EXPECT_EQ(bench.session->tester.channelAt(1, 1), 5);
    EXPECT_EQ(bench.session->tester.ChParms[5].maxV, 3.f);
    EXPECT_EQ(contentOf(file("PositionEXT.dat")).size(), 12 * 256);
    EXPECT_EQ(contentOf(file("PositionEXT.dat"))[5 * 256], 9);
    EXPECT_EQ(contentOf(file("AuxAssignment.dat")).toHex(), "05001200");
    EXPECT_EQ(contentOf(file("Voltage Verify Log.txt")),
              "Verify Type\tChannel\r\nPre-Calibration\t6\ty\r\nPost Calibration\t1\tz\r\n");
    EXPECT_EQ(contentOf(file("TA.cfg"))[5 * 50400], 9);
    EXPECT_EQ(contentOf(file("FRAAssign.cfg")),
              "FRANum\tMuxChan\tTestChan\r\n0\t1\t6\r\n0\t2\t0\r\n0\t3\t0\r\n");
    EXPECT_EQ(contentOf(file("CellBalance.ini")),
              "[General_Settings]\r\nPort=6767\r\n[Balancer_000]\r\nChan=5\r\n"
              "[Balancer_001]\r\nChan=-1\r\n[Balancer_002]\r\nChan=-1\r\n");
    EXPECT_EQ(must(platform::readLines(file("UserFunctions.cfg"))).indexOf("Limits.dll"), 5);
    EXPECT_EQ(contentOf(file("PresentDO.cfg")), QByteArray(5, 0) + '\x81' + QByteArray(6, 0));
    EXPECT_EQ(contentOf(file("SavedDO.cfg")), QByteArray(5 * 4, 0) + '\x81' + QByteArray(6 * 4 + 3, 0));

    EXPECT_EQ(change(7), 16);
    EXPECT_EQ(bench.session->tester.channelAt(0, 7), 7);
    EXPECT_EQ(bench.session->tester.ChParms[9].maxV, 3.f);
    EXPECT_EQ(bench.session->tester.ChParms[7].chg.Imax, 0.1f); // a new one
    EXPECT_EQ(contentOf(file("PositionEXT.dat"))[7 * 256], 0);
    EXPECT_EQ(contentOf(file("AuxAssignment.dat")).toHex(), "09001200");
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

TEST(TheAssignment, LeavesCombinedChannelsTogether)
{
    CalibrationBench bench;
    Tester &tester = bench.session->tester;
    must(tester.CombChans.change(0, [](records::StoredCombChan &each) { each.NumBlocked = 1; }));
    setState(bench, 1, records::ChannelState::Blocked);
    const Assignment stored = storedAssignment(tester);
    for (const auto &[one, other, isSaved] :
         {std::tuple(0, 8, false), {1, 8, false}, {0, 1, false}, {2, 8, true}}) {
        Assignment assignment = stored;
        std::swap(assignment[std::size_t(one)], assignment[std::size_t(other)]);
        EXPECT_EQ(saveAssignment(tester, assignment, Constants::StayWithChannel).has_value(), isSaved) << one;
    }
}

TEST(TheAssignment, DoesNotChangeUnderATest)
{
    using enum records::ChannelState;
    CalibrationBench bench;
    for (const auto &[channel, state, board] : {std::tuple(12, ShutDown, 0),
                                                {2, Active, 1},
                                                {12, Suspended, 0},   // its number would change
                                                {8, Suspended, 1}}) { // its board does
        setState(bench, channel, state);
        EXPECT_FALSE(adjusted(bench.session->tester, board, 3)) << channel;
        setState(bench, channel, Available);
    }
    const QString states = sample::sysPath + "\\Position.dat"; // which can't be read then
    must(platform::removeFile(states));
    must(platform::makeFolders(states));
    bench.load();
    EXPECT_FALSE(adjusted(bench.session->tester, 1, 3));
}

TEST(TheAssignment, OfAnotherBoardChangesBehindATest)
{
    CalibrationBench bench;
    setState(bench, 2, records::ChannelState::Completed);
    setState(bench, 3, records::ChannelState::Blocked); // combined with it
    Tester &tester = bench.session->tester;
    const Assignment suggestion = must(adjusted(tester, 1, 3));
    Assignment edited = suggestion;
    std::swap(edited[2], edited[4]);
    EXPECT_FALSE(saveAssignment(tester, edited, Constants::MoveWithPlace));
    must(saveAssignment(tester, suggestion, Constants::MoveWithPlace));
    EXPECT_EQ(tester.channelCount(), 12);
    EXPECT_EQ(tester.stateOf(2), records::ChannelState::Completed);
}

} // namespace
