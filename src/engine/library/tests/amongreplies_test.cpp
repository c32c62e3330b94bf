#include "engine/library/tests/journey.h"
#include "records/channel.h"
#include "records/position.h"
#include "records/vocabulary.h"
#include "simulator/common/loader.h"
#include "testing/bench/programkiller.h"

using namespace test;
using enum records::ChannelState;

namespace {

// Three boards that take their time to answer, as real ones do. What happens in the middle of a pass, when
// the first one has answered, may meet the reply that the second one owes.
class AmongReplies : public testing::TestWithParam<int>, protected Tester
{
protected:
    explicit AmongReplies(double speed = 1)
        : Tester({.systemType = GetParam(), .channels = 2 * perBoard() + 8})
    {
        settings.MaxPingRate = 0; // all boards are due in each pass
        while (simulatedBoards.size() < boards.size())
            addBoard(Transport::Udp, speed).waitForTester();
        plugBoards(true);
        switchOn();
        watchReplies();
    }

    void watchReplies()
    {
        current = this;
        engine->SetInsertQuickViewDataCallBack([](qint32 channel) {
            if (channel < perBoard() && current->m_deed)
                std::exchange(current->m_deed, nullptr)();
        });
    }

    bool happens(std::function<void()> deed)
    {
        m_deed = std::move(deed);
        return eventually([this] { return !m_deed; });
    }

    void plugBoards(bool reachable)
    {
        for (auto &each : simulatedBoards)
            each->setFaults(slow(reachable));
    }

    static simulator::Faults slow(bool reachable = true, int lostRequests = 0)
    {
        return {.silent = !reachable,
                .lostRequests = lostRequests,
                .lateReplies = std::numeric_limits<int>::max(),
                .delay = std::chrono::milliseconds(3)};
    }

    simulator::Mode modeOnBoard(int channel) const
    {
        return simulatedBoards[channel / perBoard()]->with(
            [&](simulator::Board &each) { return each.channel(channel % perBoard()).mode(); });
    }

    void finish(int channel)
    {
        engine->ChForceStepDLL(channel);
        ASSERT_TRUE(reaches(channel, Completed)) << channel;
    }

    static int perBoard() { return simulator::positionsPerBoard(GetParam()); }
    simulator::SimulatedBoard &second() { return *simulatedBoards[1]; }

private:
    static inline AmongReplies *current = nullptr;
    std::function<void()> m_deed;
};

Step endless(Step step, const char *next)
{
    return step.end("StepTime", " = ", "99:0:0", next);
}

TEST_P(AmongReplies, NoCommandIsLost)
{
    const int channel = perBoard() + 1;
    start(
        {endless(rest(), "002"), endless(charge("0.1"), "003"), endless(discharge("0.1"), "004"), endStep()},
        {channel});
    ASSERT_TRUE(reaches(channel, Active));
    const auto isTold = [this] { return !user.seen().filter("did not answer the start").isEmpty(); };
    const struct {
        std::function<void()> command;
        simulator::Mode mode;
    } cases[] = {{[&] { engine->ChForceStepDLL(channel); }, simulator::Charge},
                 {[&] { engine->ChStopDLL(channel, 0, 0); }, simulator::Suspended},
                 {[&] { engine->ChStartDLL(channel); }, simulator::Charge}};
    for (const auto &[command, mode] : cases) {
        processEventsFor(std::chrono::milliseconds(1500)); // behind the last command to this board
        ASSERT_TRUE(happens([&] {
            second().setFaults(slow(true, 1));
            command();
        }));
        EXPECT_TRUE(eventually([&] { return modeOnBoard(channel) == mode || isTold(); })) << mode;
    }
}

INSTANTIATE_TEST_SUITE_P(, AmongReplies, testing::Values(0, 1, 3, 4, 7));

class FastAmongReplies : public AmongReplies
{
protected:
    FastAmongReplies() : AmongReplies(200) {}
};

TEST_P(FastAmongReplies, ABoardIsResetAndGetsACommand)
{
    settings.AutoRestartAfterBrdReset = records::wordTrue;
    const char *image = GetParam() == 0 ? "\\v5_cntl8_nice32.bin" : "\\v5_cntl8.bin";
    putFile(rootPath + image, simulator::firmwareImage(46000));
    for (auto &board : simulatedBoards)
        board->setFaults({}); // or the loads take a minute
    engine->CheckBinVersions();
    const auto areLoaded = [&](int times) {
        return eventually([=, this] { return countEvents(1, 1) == times && downloadBoard == -1; });
    };
    ASSERT_TRUE(areLoaded(3));
    plugBoards(true);
    const int stopped = perBoard() + 1, other = perBoard() + 2;
    start({endless(rest(), "002"), endless(charge("0.1").report("StepTime", "0:1:0"), "003"), endStep()},
          {stopped, other});
    for (const int channel : {stopped, other})
        ASSERT_TRUE(reaches(channel, Active));
    ASSERT_TRUE(happens([&] {
        second().with([](simulator::Board &each) { each.reset(); });
        engine->ChStopDLL(stopped, records::wordTrue, 0);
    }));
    ASSERT_TRUE(areLoaded(4));
    EXPECT_TRUE(reaches(other, Active));
    EXPECT_TRUE(eventually([&] { return modeOnBoard(other) == simulator::Rest; }));
    EXPECT_TRUE(eventually([&] { return stateOf(stopped) == Suspended || stateOf(stopped) == Problem; }));
    EXPECT_NE(modeOnBoard(stopped), simulator::Rest);
}

TEST_P(FastAmongReplies, TheProgramEndsOrIsKilledAndTellsNoDataPointTwice)
{
    const std::vector<int> channels{1, perBoard() + 1, 2 * perBoard() + 1};
    const char *interval = GetParam() == 0 ? "0:0:2" : "0:1:0";
    start({rest().end("StepTime", " = ", "0:1:0", "002"),
           endless(charge("0.01").report("StepTime", interval), "003"), endStep()},
          channels);
    const auto recordMore = [&] {
        const int before = simulatedBoards.back()->status(1).Rec_Number;
        return eventually([&] { return simulatedBoards.back()->status(1).Rec_Number > before + 10; });
    };
    ASSERT_TRUE(recordMore());
    for (int ends = 0; ends < 2; ++ends) {
        restart();
        ASSERT_TRUE(recordMore());
    }
    for (const int channel : channels) {
        const auto points = pointsOf(channel);
        EXPECT_EQ(points.back().RecNum, points.size()) << "it lost data points as it ended";
    }

    ProgramKiller killer(*this, {.plugDevices = [this](bool reachable) { plugBoards(reachable); },
                                 .run =
                                     [this] {
                                         switchOn();
                                         engine->InitChanStatDLL();
                                     }});
    watchReplies();
    ASSERT_TRUE(happens([&] {
        killer.strikeAfter(1);
        killer.passPlace();
    }));
    killer.runAgainIfKilled();
    ASSERT_TRUE(recordMore());
    for (const int channel : channels) {
        finish(channel);
        const auto points = pointsOf(channel);
        for (std::size_t index = 1; index < points.size(); ++index)
            ASSERT_GT(points[index].RecNum, points[index - 1].RecNum);
        EXPECT_LE(points.back().RecNum, points.size() + 2) << "only what was on its way may die with it";
    }
}

INSTANTIATE_TEST_SUITE_P(, FastAmongReplies, testing::Values(0, 6));

} // namespace
