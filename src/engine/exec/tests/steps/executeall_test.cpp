#include "engine/exec/supervision/executeall.h"
#include "engine/exec/tests/steps/fixture.h"
#include "engine/start/waveform/waveformdata.h"
#include "platform/time/clock.h"
#include "records/channel.h"

using namespace test;
using namespace engine::exec;
using namespace std::chrono_literals;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

// The time of the next round, for a poll every millisecond after one that took `duration`.
std::chrono::milliseconds pauseAfter(std::chrono::milliseconds duration)
{
    RoundSchedule schedule;
    schedule.noteRound(100s, 100s);
    const auto end = 100s + 40ms + duration;
    schedule.noteRound(100s + 40ms, end);
    auto pause = 0ms;
    while (!schedule.takeTurn(end + pause, 40ms))
        ++pause;
    return pause;
}

TEST(RoundSchedule, SkipsRoundsAfterASlowOneButNeverForMoreThanASecond)
{
    EXPECT_EQ(pauseAfter(1ms), 40ms);
    EXPECT_EQ(pauseAfter(40ms), 11 * 40ms);
    EXPECT_EQ(pauseAfter(5000ms), 1000ms);
}

using Rounds = Steps;

TEST_F(Rounds, ABoardGetsOneCommandATurnAndItsChannelsTakeTurns)
{
    run({rest().end("User Def", "", "1")}, 3);
    boards[0].LastERsetPos = 10000;
    const auto turn = [&](qint32 msSinceAction) {
        for (int channel = 0; channel < 3; ++channel)
            report(50, channel);
        boards[0].LastERsetTime = platform::tick32() - quint32(msSinceAction);
        superviseBoard(0);
        return commands().join(", ");
    };
    EXPECT_EQ(turn(11), "0: 1 to 2 by 164");
    EXPECT_EQ(turn(11), "1: 1 to 2 by 164");

    // Only a turn that the machine did not hold up can show the spacing.
    const quint32 before = platform::tick32();
    if (const QString early = turn(0); platform::tick32() - before <= 10)
        EXPECT_EQ(early, "");
    else
        boards[0].LastERsetPos = 1;
    EXPECT_EQ(turn(11), "2: 1 to 2 by 164");
    EXPECT_EQ(turn(11), "");
    EXPECT_EQ(turn(11), "0: 1 to 2 by 164");
}

// The calibration program gives a channel any place.
TEST_F(Rounds, ReachTheChannelsOfABoardInTheOrderOfTheirPlaces)
{
    std::ranges::fill(channelMap, records::noChannel);
    for (const auto &[channel, position] : {std::pair(0, 5), std::pair(1, 3), std::pair(4, 7)}) {
        channelMap[position] = quint16(channel);
        extParams[channel].BrdPos = qint16(position);
    }
    run({rest().end("User Def", "", "1")}, 5);
    boards[0].LastERsetPos = 10000;
    for (const char *command : {"3: 1 to 2 by 164", "5: 1 to 2 by 164", "7: 1 to 2 by 164"}) {
        for (const int channel : {0, 1, 4})
            report(50, channel);
        boards[0].LastERsetTime = platform::tick32() - 1000;
        superviseBoard(0);
        EXPECT_THAT(commands(), ElementsAre(command));
    }
}

// What is known of its channels is from before the reset.
TEST_F(Rounds, ABoardThatGetsItsTestsBackAfterAResetGetsNoCommand)
{
    run({rest().end("User Def", "", "1")});
    boards[0].LastERsetPos = 10000;
    report(50);
    downloadBoard = 0;
    for (int rounds = 0; rounds < 3; ++rounds) {
        std::this_thread::sleep_for(50ms);
        ExecuteAll();
    }
    EXPECT_THAT(commands(), IsEmpty());
    downloadBoard = -1;
    EXPECT_TRUE(eventually([] {
        ExecuteAll();
        return !commands().isEmpty();
    }));
}

struct TwoBoards : Steps {
    TwoBoards() : Steps({.channels = 16}) {}
};

// Each takes half a second.
TEST_F(TwoBoards, OneWaveformBeginsInARound)
{
    for (auto &type : boards)
        type.LastERsetPos = 10000;
    run({Step("ZodeZaro", "", "Drive")}, 16);
    std::vector<int> begun;
    ASSERT_TRUE(eventually([&] {
        ExecuteAll();
        const std::size_t before = begun.size();
        for (int channel = 0; channel < 16; ++channel) {
            if (!engine::start::waveFormData(channel).isStartDue && !std::ranges::count(begun, channel))
                begun.push_back(channel);
        }
        EXPECT_LE(begun.size(), before + 1);
        engine::start::waveFormData(0).isStartDue = true; // a short one is soon due again
        return begun.size() >= 3;
    }));
    EXPECT_THAT(begun, ElementsAre(0, 8, 1));
}

// The last record of a program that ended behind a waveform still bears that waveform's step.
TEST_F(TwoBoards, AWaveformBeginsOnlyWhenItsBoardHasToldWhereItStands)
{
    for (auto &type : boards)
        type.LastERsetPos = 10000;
    run({Step("ZodeZaro", "", "Drive")}, 16);
    procData(0).isHeard = false;
    const auto begins = [](int channel) {
        return eventually([=] {
            ExecuteAll();
            return !engine::start::waveFormData(channel).isStartDue;
        });
    };
    EXPECT_TRUE(begins(1));
    EXPECT_TRUE(engine::start::waveFormData(0).isStartDue);
    report(1);
    EXPECT_TRUE(begins(0));
}

// There a command ends no turn: if the next one began behind its channel, the others would wait until no more
// follow.
TEST_F(Rounds, LookAtEachChannelOnSystemType1)
{
    run({rest()}, 3);
    settings.SystemType = 1;
    boards[0].LastERsetPos = 1;
    for (int channel = 0; channel < 3; ++channel)
        report(50, channel);
    superviseBoard(0);
    for (int channel = 0; channel < 3; ++channel)
        EXPECT_NE(procData(channel).LastTEST_TIME, 0) << channel;
}

TEST_F(Rounds, SystemType2HasNone)
{
    run({rest().end("User Def", "", "1")});
    boards[0].LastERsetPos = 10000;
    report(50);
    settings.SystemType = 2;
    ExecuteAll();
    EXPECT_EQ(procData(0).LastTEST_TIME, 0);
    settings.SystemType = 0;
    ExecuteAll();
    EXPECT_THAT(commands(), ElementsAre("0: 1 to 2 by 164"));
}

TEST_F(Rounds, AChannelOutsideATestHasNoStep)
{
    EXPECT_EQ(procData(0).Step, noStepLoaded);
    run({rest().end("User Def", "", "1")});
    positions[0].Stat = records::ChannelState::Completed;
    advance();
    EXPECT_EQ(procData(0).Step, noStepLoaded);

    positions[0].Stat = records::ChannelState::Active;
    enter(2);
    advance();
    EXPECT_EQ(procData(0).Step, noStepLoaded) << "the procedure has no such step";
    EXPECT_THAT(commands(), IsEmpty());
}

} // namespace
