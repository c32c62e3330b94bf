#include "engine/library/tests/journey.h"
#include "platform/files/files.h"
#include "records/channel.h"
#include "records/position.h"
#include "records/vocabulary.h"

// Contactors, heaters and the like, which the steps of a test switch.
using namespace test;
using namespace std::chrono_literals;
using enum records::ChannelState;
using simulator::AuxBoard;
using simulator::Board;

namespace {

enum class Wiring { Modules, Groups };

class Outputs : public testing::TestWithParam<Wiring>, protected Tester
{
protected:
    static constexpr int channel = 1;

    Outputs() : Tester({.auxBoards = 1}) {}

    void SetUp() override
    {
        putFile(rootPath + "\\v5_cntl8_nice32.bin", simulator::firmwareImage(46000));
        settings.SW_DO_Resume = records::wordTrue;
        if (GetParam() == Wiring::Groups) {
            settings.Special_GUI = records::DigitalIoVariant;
        } else {
            settings.SW_DIG_OUT_Boards = 1;
            QByteArray lines(32 * positions.size(), char(0xFF));
            lines[32 * channel] = lines[32 * channel + 1] = 0; // its first output is the first pin
            putFile(sysPath + "\\SWDigXref.cfg", lines);
        }
        board = &addBoard();
        aux = &addAuxBoard();
        switchOn();
    }

    static Step output(const char *pattern, const char *next)
    {
        return Step("I/O Out ", "", pattern).end("StepTime", " = ", "0:0:1", next);
    }

    static Step endless(Step step, const char *next) { return step.end("StepTime", " = ", "9:0:0", next); }

    void startWithOutput()
    {
        start({output("00000001", "002"), endless(charge("1"), "003"), endStep()}, {channel});
        ASSERT_TRUE(eventually([this] { return isOn() && amperes() > 0; }));
    }

    void stopAndResume()
    {
        engine->ChStopDLL(channel, records::wordTrue, 0);
        ASSERT_TRUE(reaches(channel, Suspended));
        engine->ResumePosDLL(channel, 0);
        ASSERT_TRUE(reaches(channel, Active));
    }

    double amperes()
    {
        return board->with([](Board &each) { return each.channel(channel).amperes(); });
    }

    bool isOn() const
    {
        return aux->with([](AuxBoard &each) { return each.moduleOutputs[0] + each.groupOutputs[1][0] != 0; });
    }

    // They are sent again every ten seconds.
    bool isOnBehindRefresh()
    {
        for (int call = 0; call < 110; ++call)
            engine->UpdateTimer();
        return isOn();
    }

    simulator::SimulatedBoard *board = nullptr;
    simulator::SimulatedAuxBoard *aux = nullptr;
};

// While the program is busy for a moment, the board goes on by itself.
TEST_P(Outputs, OfAStoppedTestComeOnWithItsResumeAlone)
{
    start({timed(rest(), "0:0:2", "002"), output("00000001", "003"), endless(charge("1"), "004"), endStep()},
          {channel});
    ASSERT_TRUE(reaches(channel, Active));
    engine->MainTimerEnabled(0);
    ASSERT_TRUE(eventually([this] { return board->status(channel).Step == 2; }));
    engine->ChStopDLL(channel, records::wordTrue, 0);
    engine->MainTimerEnabled(records::wordTrue);
    ASSERT_TRUE(reaches(channel, Suspended));
    EXPECT_FALSE(isOnBehindRefresh());

    board->with([](Board &each) { each.reset(); });
    ASSERT_TRUE(eventually([this] { return board->status(channel).Step == 2; })) << "has its test again";
    EXPECT_FALSE(isOnBehindRefresh());
    engine->ResumePosDLL(channel, 0);
    EXPECT_TRUE(eventually([this] { return amperes() > 0; }));
    EXPECT_TRUE(isOn());
}

TEST_P(Outputs, GoOffWhenTheBoardItselfStopsForSafety)
{
    startWithOutput();
    board->with([](Board &each) { each.channel(channel).stop(simulator::Problem, simulator::SafetyStop); });
    ASSERT_TRUE(reaches(channel, Problem));
    EXPECT_FALSE(isOnBehindRefresh());
}

TEST_P(Outputs, OfATestThatIsStoppedDuringTheirMaintenanceGoOffBehindIt)
{
    const QString maintenance = sysPath + "\\MaintDIO.cfg";
    startWithOutput();
    putFile(maintenance, {});
    engine->ChStopDLL(channel, records::wordTrue, 0);
    EXPECT_TRUE(isOn());
    must(platform::removeFile(maintenance));
    EXPECT_FALSE(isOnBehindRefresh());
}

TEST_P(Outputs, ThatTheProcedureHasSwitchedOffStayOff)
{
    putProcedure(procedureFile("Inner.000"), "", {timed(rest(), "0:0:1", "002"), endStep()});
    start({output("00000001", "002"), endless(rest(), "003"), output("00000000", "004"), call("Inner", "005"),
           endless(rest(), "006"), endStep()},
          {channel});
    ASSERT_TRUE(eventually([this] { return isOn(); }));
    stopAndResume();
    ASSERT_TRUE(isOn());
    engine->ChForceStepDLL(channel);
    ASSERT_TRUE(eventually([this] { return status[channel].Step == 4 && positions[channel].SubLvl == 0; }));
    EXPECT_FALSE(isOnBehindRefresh()) << "behind a subroutine";
    stopAndResume();
    EXPECT_FALSE(isOnBehindRefresh()) << "behind a resume";
}

TEST_P(Outputs, OfABoardThatIsDownHoldUpNoStop)
{
    startWithOutput();
    aux->setFaults({.silent = true});
    ASSERT_TRUE(eventually([this] { return engine->BoardStatusFailed(1) != 0; }));
    const auto begin = std::chrono::steady_clock::now();
    for (int stop = 0; stop < 100; ++stop)
        engine->ChStopDLL(channel, 0, 0);
    EXPECT_LT(std::chrono::steady_clock::now() - begin, 9s) << "with 100 waits of 0.1 s";
    aux->setFaults({});
    EXPECT_TRUE(eventually([this] { return !isOnBehindRefresh(); }));
}

// Its board runs their step in a single tick.
TEST_P(Outputs, RightBehindAChamberStepAreSwitched)
{
    start({Step("EnvChmbr").end("DegreesC", " = ", "25", "002"), output("00000001", "003"),
           endless(charge("1"), "004"), endStep()},
          {channel});
    ASSERT_TRUE(reaches(channel, Waiting));
    engine->ChForceStepFromToDLL(channel, 1, 2, 199, records::wordTrue); // its chamber is ready
    ASSERT_TRUE(reaches(channel, Active));
    EXPECT_TRUE(eventually([this] { return isOn(); }));
}

INSTANTIATE_TEST_SUITE_P(, Outputs, testing::Values(Wiring::Modules, Wiring::Groups));

// Its boards are through with their step before they tell of it, and the program makes their jumps.
TEST(FormationOutputs, AreSwitchedBehindAChamberStepAndStayOnInJumps)
{
    constexpr int channel = 5;
    Tester tester({.systemType = 1, .channels = 256, .auxBoards = 1});
    tester.settings.Special_GUI = records::DigitalIoVariant;
    tester.boards[0].minorTic = 1953; // half a second a tick
    tester.addBoard(Bench::Transport::Udp, 200).waitForTester();
    simulator::SimulatedAuxBoard &aux = tester.addAuxBoard();
    tester.switchOn();
    const auto isOnIn = [&](int step) {
        return eventually([&] {
            return tester.status[channel].Step == step
                   && records::movesCharge(records::modeOf(tester.status[channel]))
                   && aux.with([](AuxBoard &each) { return each.groupOutputs[1][2] != 0; });
        });
    };
    const auto endless = [](Step step, const char *next) {
        return step.end("StepTime", " = ", "99:0:0", next);
    };
    tester.start({Step("EnvChmbr").end("DegreesC", " = ", "25", "002"),
                  Step("I/O Out ", "", "00000001").end("StepTime", " = ", "0:1:0", "003"),
                  endless(charge("1"), "004"), endless(discharge("1"), "005"), endless(charge("1"), "006"),
                  endStep()},
                 {channel});
    ASSERT_TRUE(tester.reaches(channel, Waiting));
    tester.engine->ChForceStepFromToDLL(channel, 1, 2, 199, records::wordTrue); // its chamber is ready
    ASSERT_TRUE(isOnIn(2));
    tester.engine->ChForceStepFromToDLL(channel, 3, 4, 199, records::wordTrue);
    ASSERT_TRUE(isOnIn(3));
    tester.engine->ChForceStepDLL(channel);
    EXPECT_TRUE(isOnIn(4));
}

} // namespace
