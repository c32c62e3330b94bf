#include "engine/library/tests/journey.h"
#include "platform/files.h"

// What protects a cell and the laboratory, met by an unusual step, state or restart.
using namespace test;
using namespace std::chrono_literals;
using enum records::ChannelState;
using simulator::AuxBoard;
using simulator::Board;

namespace {

constexpr int channel = 1;

class Protection : public testing::Test, protected Tester
{
protected:
    explicit Protection(int channels = 8) : Tester({.channels = channels, .auxBoards = 1}) {}

    void switchOnWith(double speed)
    {
        settings.Interlock_Smoke_detect = records::wordTrue;
        for (std::size_t each = 0; each < boards.size(); ++each)
            addBoard(Transport::Udp, speed);
        board = simulatedBoards.front().get();
        board->with([](Board &each) { each.hasAlarmInputs = true; });
        aux = &addAuxBoard();
        switchOn();
    }

    double amperes(int which)
    {
        return simulatedBoards[which / 8]->with(
            [&](Board &each) { return each.channel(which % 8).amperes(); });
    }

    void passSeconds(int seconds)
    {
        for (int call = 0; call < 10 * seconds; ++call)
            engine->UpdateTimer();
    }

    simulator::SimulatedBoard *board = nullptr;
    simulator::SimulatedAuxBoard *aux = nullptr;
};

TEST_F(Protection, ARunningTestKeepsItsOutputsInTheNextRun)
{
    settings.SW_DIG_OUT_Boards = 1;
    QByteArray lines(32 * positions.size(), char(0xFF));
    lines[32 * channel] = lines[32 * channel + 1] = 0; // its first output is the first pin
    putFile(sysPath + "\\SWDigXref.cfg", lines);
    switchOnWith(1);
    start({Step("I/O Out ", "", "00000001").end("StepTime", " = ", "0:0:1", "002"),
           charge("1").end("StepTime", " = ", "9:0:0"), endStep()},
          {channel});
    const auto output = [&] { return aux->with([](AuxBoard &each) { return +each.moduleOutputs[0]; }); };
    ASSERT_TRUE(eventually([&] { return output() == 1 && amperes(channel) > 0; }));
    restart();
    ASSERT_TRUE(reaches(channel, Active));
    passSeconds(11);
    EXPECT_EQ(output(), 1);
    engine->ChStopDLL(channel, records::wordTrue, 0);
    restart();
    passSeconds(11);
    EXPECT_EQ(output(), 0);
}

TEST_F(Protection, ATestOfShortStepsIsStoppedWhenItsCurrentIsOutOfControl)
{
    switchOnWith(1);
    chParms[channel].chg.Ilim = chParms[channel].dis.Ilim = 2;
    start({charge("1").end("StepTime", " = ", "0:0:0.6", "002"),
           discharge("1").end("StepTime", " = ", "0:0:0.6", "001"), endStep()},
          {channel});
    ASSERT_TRUE(reaches(channel, Active));
    board->with([](Board &each) { each.channel(channel).excessAmperes = 3; });
    EXPECT_TRUE(reaches(channel, Problem));
}

} // namespace
