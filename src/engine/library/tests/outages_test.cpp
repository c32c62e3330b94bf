#include "engine/library/tests/journey.h"

// The program ends, and runs again.
using namespace test;
using enum records::ChannelState;

namespace {

constexpr int channel = 1;

// It ends in the middle of a change of procedures: at one of the places where the channel is redrawn, each
// just before its position is stored.
class EndOfProgram : public testing::TestWithParam<int>, protected Tester
{
protected:
    struct Ended : std::exception {
    };

    void SetUp() override
    {
        current = this;
        addBoard(Transport::Udp, 200);
        switchOn();
        engine->SetUpdateMsGrdCallBack([](qint32) { current->passPlace(); });
    }

    bool hasEnded = false;

private:
    void passPlace()
    {
        m_hasCalled |= positions[channel].Stat == Suspended;
        if (m_hasCalled && m_places++ == GetParam()) {
            hasEnded = true;
            onMainTimer = nullptr;
            engine->HoldStarts(records::wordTrue);
        }
        if (hasEnded)
            throw Ended();
    }

    static inline EndOfProgram *current = nullptr;
    bool m_hasCalled = false;
    int m_places = 0;
};

TEST_P(EndOfProgram, LosesNoTestBetweenItsProcedures)
{
    putProcedure(procedureFile("Inner.000"), "", {timed(discharge("3"), "0:0:20", "002"), endStep()});
    putProcedure(procedureFile("Outer.000"), "",
                 {timed(charge("2"), "0:0:20", "002"), call("Inner", "003"),
                  timed(charge("4"), "0:0:20", "004"), endStep()});
    start({timed(charge("1"), "0:0:5", "002"), call("Outer", "003"), timed(discharge("1"), "0:0:20", "004"),
           endStep()},
          {channel});
    ASSERT_TRUE(eventually([&] { return hasEnded; }));

    restart();
    const auto isOver = [&] {
        return positions[channel].Stat == Completed && positions[channel].SubLvl == 0;
    };
    ASSERT_TRUE(eventually([&] { return positions[channel].Stat == Suspended || isOver(); }));
    if (!isOver())
        engine->ResumePosDLL(channel, 0);
    ASSERT_TRUE(eventually(isOver)) << int(positions[channel].Stat);
    const auto points = pointsOf(channel);
    expectOneTest(points);
    EXPECT_EQ(history(points), "C1 C2 D3 C4 D1");
}

// When the call is prepared, when it is loaded, the same in the called procedure, and when that has returned.
INSTANTIATE_TEST_SUITE_P(, EndOfProgram, testing::Values(1, 3, 9, 14));

TEST(Outages, AStopReachesItsBoardAlsoWhenTheProgramRanAnewMeanwhile)
{
    Tester tester;
    simulator::SimulatedBoard &board = tester.addBoard();
    tester.switchOn();
    tester.start({charge("1").end("StepTime", " = ", "1:0:0"), endStep()}, {channel});
    ASSERT_TRUE(tester.reaches(channel, Active));
    board.setFaults({.silent = true});
    ASSERT_TRUE(tester.reaches(channel, NoController));
    tester.engine->ChStopDLL(channel, records::wordTrue, 0);
    tester.restart();
    board.setFaults({});
    ASSERT_TRUE(tester.reaches(channel, Suspended));
    EXPECT_EQ(board.with([](simulator::Board &each) { return each.channel(channel).amperes(); }), 0);
}

} // namespace
