#include "simulator/board/board.h"
#include "simulator/tests/requests.h"
#include "testing/mutation.h"
#include "testing/support.h"

using namespace simulator;
using requests::words;

namespace {

QByteArray condition(char type, char comparison, quint16 value, char next)
{
    return (QByteArray(1, type) + comparison + words({value, 0, 0, 0}) + next).leftJustified(32, 0);
}

// On position 1: charge with 2.5 A for 30 ticks with a report every 10, discharge with 5 A down to 3.3 V,
// end.
QList<QByteArray> download()
{
    const QByteArray none(32, 0);
    return {requests::write(1, 1024,
                            words({0x0101, 0x8000, 0xFFFF, 0xFFFF, 0xFFFF, 0xFFFF, 0xFFFF, 0, 0x0102, 0xFFFF,
                                   0, 0xFFFF, 0xFFFF, 0xFFFF, 0xFFFF, 128, 7})),
            requests::write(1, 3072,
                            condition(1, 1, 30, 2) + none + condition(1, 1, 10, 0) + none
                                + condition(5, 3, 43253, 3) + none + none),
            requests::write(1, 8, QByteArray(256, 0)), requests::command(24 + 1)};
}

struct RunningBoard : testing::Test {
    RunningBoard()
    {
        board.faults.noSecondReplies = true;
        board.readSteadily();
        for (const QByteArray &request : download())
            board.receive(request);
    }

    // The data points of the next ticks.
    std::vector<records::chInfoType> run(int ticks)
    {
        while (ticks-- > 0)
            board.tick();
        std::vector<records::chInfoType> points;
        for (;;) {
            const auto block =
                platform::valueAt<records::chInfoType>(board.receive(requests::poll()).frames.at(0), 14);
            if (block.RF1 & 0xC0)
                return points;
            points.push_back(block);
        }
    }

    Board board{2, 8, {}};
};

TEST_F(RunningBoard, RunsTheStepsInItsMemory)
{
    const auto points = run(100'000);
    std::vector<std::array<int, 4>> seen;
    for (const auto &point : points)
        seen.push_back({point.Rec_Number, point.Step, point.RF1, point.RF2});
    ASSERT_EQ(seen, (decltype(seen){{1, 0, 1, 0},
                                    {2, 0, 1, 1},
                                    {3, 0, 1, 1},
                                    {4, 0, 1, 129},
                                    {5, 1, 2, 0},
                                    {6, 1, 2, 133},
                                    {7, 2, 31, 193}}));
    EXPECT_EQ(+points[3].amp_ticks, 30 * 0x8000);
    EXPECT_NEAR(points[3].voltage / 65535.0 * 5, 3.6 + 2.5 * 0.05, 0.001);
    // 0.05 V of the cell's 0.6 V an ampere-hour, at 5 A
    EXPECT_NEAR(points[5].step_time * 0.01, 60, 0.5);
}

TEST_F(RunningBoard, EndsADischargeAtHalfOfTheChargeBefore)
{
    constexpr char lastHalfCycleAmpHours = 16, atLeastTimes = 10;
    board.receive(requests::write(1, 3072 + 128, condition(lastHalfCycleAmpHours, atLeastTimes, 128, 3)));
    const auto points = run(100);
    ASSERT_EQ(+points.back().RF1, 31);
    EXPECT_EQ(+points[5].step_time, 8); // at twice the current
}

TEST_F(RunningBoard, ReportsEachThirdPulseTwice)
{
    constexpr char pulseLow = 21;
    const QByteArray timing = words({0, 2, 3, 2, 2, 0, 0, 0}); // on, off, reports, pulses a report from 0
    board.receive(requests::write(1, 1040, words({20, 0xFFFF, 0, 0xFFFF, 0xFFFF, 0xFFFF, 0xFFFF, 128})));
    board.receive(
        requests::write(1, 3072 + 128, condition(pulseLow, 0, 0, 3).left(16) + timing + QByteArray(64, 0)));
    const auto points = run(100);
    EXPECT_EQ(std::ranges::count(points, PulseAtHigh, &records::chInfoType::RF2), 2);
    EXPECT_EQ(+points.at(points.size() - 2).step_time, 30u);
}

TEST_F(RunningBoard, FollowsADataPointWithASecondReply)
{
    board.faults = {};
    EXPECT_EQ(board.receive(requests::poll()).frames.size(), 2u);
    EXPECT_EQ(board.receive(requests::poll()).frames.size(), 1u);
}

TEST(LifelikeBoard, TakesItsTimeAndNeverReadsQuiteWhatFlows)
{
    qputenv(lifelikeBoards, "1");
    const auto restore = qScopeGuard([] { qunsetenv(lifelikeBoards); });
    Board board(2, 8, {});
    for (const QByteArray &request : download())
        board.receive(request);
    const Device::Answer answer = board.receive(requests::poll()); // a data point and a status
    EXPECT_EQ(answer.frames.size(), 2u);
    EXPECT_GT(answer.delay.count(), 0);
    EXPECT_GT(answer.gap.count(), 0);

    constexpr int ticks = 20, halfScale = 0x8000;
    std::set<int> charging, resting;
    for (int tick = 0; tick < ticks; ++tick) {
        board.tick();
        charging.insert(board.channel(1).status().current);
        resting.insert(board.channel(0).status().current);
    }
    EXPECT_GT(charging.size(), 1u);
    EXPECT_LT(*charging.rbegin(), halfScale);
    EXPECT_GT(*resting.begin(), 0);
    EXPECT_NEAR(double(board.channel(1).status().amp_ticks) / ticks, halfScale - 15, 2);
}

TEST_F(RunningBoard, StopsResumesAndTerminates)
{
    run(5);
    board.receive(requests::command(32 + 1));
    const auto stopped = run(100).at(0);
    EXPECT_EQ(std::tuple(stopped.RF1, stopped.RF2, +stopped.current), std::tuple(30, 192, 0));

    board.receive(requests::command(24 + 1));
    EXPECT_EQ(+run(25).back().test_time, 30u);

    board.receive(requests::command(64 + 1));
    EXPECT_TRUE(run(100).empty());
    EXPECT_EQ(board.channel(1).mode(), Idle);
}

TEST_F(RunningBoard, ReportsAProblemForAStepThatItCannotRun)
{
    board.receive(requests::write(1, 1040, words({23})));
    EXPECT_EQ(run(30).back().RF1, Problem);
}

TEST_F(RunningBoard, CountsLoopsAndCyclesAndWaitsAtAPause)
{
    // Do 1, rest for 5 ticks, advance the cycle, Loop 1 three times, pause, end
    const QByteArray none(32, 0);
    const auto step = [](quint16 kind, quint16 count = 0, quint16 ends = 0) {
        return words({kind, 0, count, 0, 0, 0, 0, ends});
    };
    board.receive(requests::command(64 + 1));
    board.receive(
        requests::write(1, 1024, step(10) + step(4) + step(3) + step(14, 3, 96) + step(5) + step(7)));
    board.receive(
        requests::write(1, 3072, condition(1, 1, 5, 3) + none + none + condition(19, 1, 0, 5) + none));
    board.receive(requests::command(24 + 1));

    std::vector<std::array<int, 4>> seen;
    for (const auto &point : run(100)) {
        if (point.RF2 != 129)
            seen.push_back({point.Step, point.cycle, point.loopcount[0], point.RF2});
    }
    EXPECT_EQ(seen, (decltype(seen){{1, 0, 0, 0}, {1, 1, 2, 0}, {1, 2, 1, 0}, {4, 3, 0, 17}}));

    board.receive(requests::command(16 + 1));
    EXPECT_EQ(board.channel(1).mode(), Complete);
}

TEST_F(RunningBoard, JumpsOnlyFromTheStepThatItIsIn)
{
    run(1);
    board.receive(requests::command(16 + 1, "\x02\x03\xC7"));
    EXPECT_TRUE(run(1).empty());

    board.receive(requests::command(16 + 1, QByteArray::fromHex("0200000085 eefdffffff7a"))); // a report
    board.receive(requests::command(16 + 1, QByteArray::fromHex("01000102a4 eefefffefd5b")));
    std::vector<std::array<int, 2>> seen;
    for (const auto &point : run(1))
        seen.push_back({point.Step, point.RF2});
    EXPECT_EQ(seen, (decltype(seen){{0, 133}, {0, 164}, {1, 0}}));
}

TEST(Board, SurvivesDamagedRequests)
{
    QByteArray requests;
    for (const QByteArray &request : download() + QList{requests::read(1, 18, 256), requests::command(113)})
        requests += request.leftJustified(300, 0);
    test::forEachMutation(requests, [](const QByteArray &bytes) {
        Board board(2, 8, {.fourRanges = true});
        for (int at = 0; at < bytes.size(); at += 300) {
            for (const QByteArray &frame : board.receive(bytes.mid(at, 300)).frames)
                EXPECT_TRUE(frame.startsWith("RETSAMB00020"));
            for (int tick = 0; tick < 40; ++tick)
                board.tick();
        }
    });
}

} // namespace
