#include "formats/datafile/headerdata.h"
#include "records/channel.h"
#include "records/position.h"
#include "testing/bench/tester.h"

using namespace test;
using enum records::ChannelState;
using formats::TTimeData;

namespace {

class Road : public testing::TestWithParam<Bench::Transport>
{
};

TEST_P(Road, OneChargeStepFromStartToRecord)
{
    constexpr int channel = 2;
    Tester tester;
    tester.addBoard(GetParam()).with([](simulator::Board &each) { each.readSteadily(); });
    tester.switchOn();
    tester.start({charge("2").end("StepTime", " = ", "0:0:4").report("StepTime", "0:0:1"), endStep()},
                 {channel});

    ASSERT_TRUE(tester.reaches(channel, Active));
    EXPECT_EQ(tester.status[channel].RF1 & records::modeCodeMask, 1);
    EXPECT_EQ(+tester.status[channel].current, 65535 * 2 / 5);
    ASSERT_TRUE(tester.reaches(channel, Completed));
    EXPECT_EQ(tester.positions[channel + 1].Stat, Available);

    formats::THeaderData header;
    formats::StepParamStr step;
    formats::TReadDataFile file(Tester::dataFile(channel));
    ASSERT_EQ(file.GetHeaderData(header), formats::Delivered);
    EXPECT_EQ(std::tuple(header.SystemID, header.TestChan, header.ProcName, header.ProcDesc, header.Mass),
              std::tuple("Lab1", channel + 1, "Road.000", "From start to record", 45));
    ASSERT_EQ(file.GetTestStepStr(1, step), formats::Delivered);
    EXPECT_EQ(platform::trim(step.SType), "Charge");

    const auto points = Tester::pointsOf(channel);
    expectNoGaps(points);
    ASSERT_EQ(points.size(), 6u);
    for (int second = 0; second <= 4; ++second) {
        const TTimeData &point = points[second];
        const double ampereHours = 2.0 * second / 3600;
        EXPECT_EQ(std::tuple(point.StepNum, point.MainMode), std::tuple(1, u'C'));
        EXPECT_EQ(point.EndCode, second == 0 ? StepBegun : second < 4 ? Report : ByStepTime);
        EXPECT_NEAR(point.TestTime, second, 1e-6);
        EXPECT_NEAR(point.Current, 2, 1e-4);
        EXPECT_NEAR(point.Voltage, 3.7 + 0.6 * ampereHours, 1e-4);
        EXPECT_NEAR(point.Capacity, ampereHours, 1e-7);
        EXPECT_NEAR(point.Energy, 3.7 * ampereHours, 1e-5);
    }

    std::vector<std::pair<int, int>> events;
    for (const Bench::Event &event : tester.events()) {
        if (event.type != 0 || event.code < 203 || event.code > 224) // those only tell of a busy machine
            events.emplace_back(event.type, event.code);
    }
    EXPECT_THAT(events, testing::ElementsAre(std::pair(7, 1), std::pair(7, 4)));
    EXPECT_EQ(tester.user.seen(), QStringList());
}

TEST_P(Road, ANeverCalibratedChannelCountsItsDischargeToo)
{
    Tester tester;
    tester.addBoard(GetParam(), 200).with([](simulator::Board &each) { each.readSteadily(); });
    tester.switchOn();
    tester.start({discharge("2").end("StepTime", " = ", "0:1:0").report("StepTime", "0:0:30"), endStep()},
                 {0});
    ASSERT_TRUE(tester.reaches(0, Completed));

    const auto points = Tester::pointsOf(0);
    ASSERT_EQ(points.size(), 4u);
    EXPECT_NEAR(std::abs(points[2].Capacity), 2.0 / 60, 1e-5);
    EXPECT_NEAR(std::abs(points[2].HCCapacity), 2.0 / 60, 1e-5);
    EXPECT_NEAR(std::abs(points[2].Energy), 3.49 * 2 / 60, 1e-3);
}

// Four ranges, limits and gotos on two boards at once, while one of them keeps failing.
TEST_P(Road, ACycleOnManyChannelsLosesNoPoint)
{
    Tester tester({.channels = 16});
    for (auto &board : tester.boards)
        board.brdType = 1;
    tester.addBoard(GetParam(), 200);
    simulator::SimulatedBoard &failing = tester.addBoard(GetParam(), 200);
    tester.switchOn();
    const std::vector channels{0, 7, 8, 13};
    tester.start({charge("4")
                      .limit("Voltage ", "3.85")
                      .end("Current ", "<= ", "1", "002")
                      .report("StepTime", "0:0:30"),
                  rest().end("StepTime", " = ", "0:1:0", "003").report("StepTime", "0:0:30"),
                  discharge("0.1", 'A').end("StepTime", " = ", "0:3:0", "004").report("StepTime", "0:0:30"),
                  discharge("5").end("Voltage ", "<= ", "3.4", "005").report("Voltage ", "0.02"), endStep()},
                 channels);
    failing.setFaults({.lostRequests = 2, .lateReplies = 3, .bursts = 20});

    for (const int channel : channels) {
        ASSERT_TRUE(tester.reaches(channel, Completed)) << channel;
        const auto points = Tester::pointsOf(channel);
        expectNoGaps(points);

        std::vector<TTimeData> ends;
        std::ranges::copy_if(points, back_inserter(ends),
                             [](const auto &p) { return p.EndCode >= ByStepTime; });
        ASSERT_EQ(ends.size(), 5u);
        EXPECT_EQ(std::tuple(ends[0].EndCode, ends[1].EndCode, ends[2].EndCode, ends[3].EndCode),
                  std::tuple(ByCurrent, ByStepTime, ByStepTime, ByVoltage));
        EXPECT_NEAR(ends[0].Voltage, 3.85, 1e-3);
        EXPECT_NEAR(ends[0].Capacity, (3.85 - 1 * 0.05 - 3.6) / 0.6, 1e-3);
        EXPECT_EQ(ends[2].Range, 3);
        EXPECT_NEAR(std::abs(ends[2].Current), 0.1, 1e-4);
        EXPECT_NEAR(std::abs(ends[2].Capacity), 0.1 * 180 / 3600, 1e-5);
        EXPECT_NEAR(ends[3].Voltage, 3.4, 1e-3);
    }
}

INSTANTIATE_TEST_SUITE_P(, Road, testing::Values(Bench::Transport::Udp, Bench::Transport::Ethernet),
                         [](const auto &each) {
                             return each.param == Bench::Transport::Udp ? "Udp" : "Ethernet";
                         });

} // namespace
