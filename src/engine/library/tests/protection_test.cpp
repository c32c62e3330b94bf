#include "engine/library/tests/journey.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "records/channel.h"
#include "records/devices/chambermode.h"
#include "records/position.h"
#include "records/positionext.h"
#include "records/vocabulary.h"
#include "testing/bench/waveform.h"
#include "testing/stillfile.h"

#include <ranges>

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
    explicit Protection(int channels = 8, int systemType = 0)
        : Tester({.systemType = systemType, .channels = channels, .auxBoards = 1})
    {}

    void switchOnWith(double speed, bool alarmInputs = true)
    {
        settings.Interlock_Smoke_detect = records::wordTrue;
        for (std::size_t each = 0; each < boards.size(); ++each)
            addBoard(Transport::Udp, speed);
        board = simulatedBoards.front().get();
        board->with([=](Board &each) { each.hasAlarmInputs = alarmInputs; });
        aux = &addAuxBoard();
        switchOn();
    }

    double amperes(int which)
    {
        return simulatedBoards[which / 8]->with(
            [&](Board &each) { return each.channel(which % 8).amperes(); });
    }

    int doorCommands()
    {
        constexpr int doorCommand = 56;
        return board->with([](Board &each) { return each.heard(doorCommand); });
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

// The board was silent when the test was stopped.
TEST_F(Protection, OutputsThatCouldNotBeSwitchedOffGoOffInTheNextRun)
{
    settings.Special_GUI = records::DigitalIoVariant;
    switchOnWith(1);
    start({Step("I/O Out ", "", "00000001").end("StepTime", " = ", "0:0:1", "002"),
           charge("1").end("StepTime", " = ", "9:0:0"), endStep()},
          {channel});
    const auto outputs = [&] { return aux->with([](AuxBoard &each) { return +each.groupOutputs[1][0]; }); };
    ASSERT_TRUE(eventually([&] { return outputs() != 0 && amperes(channel) > 0; }));
    aux->setFaults({.silent = true});
    engine->ChStopDLL(channel, records::wordTrue, 0);
    aux->setFaults({});
    restart();
    EXPECT_TRUE(eventually([&] {
        passSeconds(10);
        return outputs() == 0;
    }));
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

// By what its board has stored, and that is from before the stop.
TEST_F(Protection, ACurrentThatWasOutOfControlWhileTheProgramWasAwayStopsItsTestOnce)
{
    constexpr int stopCommand = 32;
    switchOnWith(1);
    chParms[channel].chg.Ilim = 2;
    start({charge("1").end("StepTime", " = ", "9:0:0").report("StepTime", "0:0:1"), endStep()}, {channel});
    ASSERT_TRUE(reaches(channel, Active));
    engine->MainTimerEnabled(0);
    board->with([](Board &each) {
        each.channel(channel).excessAmperes = 3;
        for (int ticks = 0; ticks < 300'000; ++ticks)
            each.tick();
    });
    const auto stops = [this] {
        return board->with([](Board &each) { return each.heard(stopCommand + channel); });
    };
    const int stopsBefore = stops(), stored = board->status(channel).Rec_Number;
    restart();
    ASSERT_TRUE(eventually([this] { return amperes(channel) == 0; }));
    EXPECT_LT(status[channel].Rec_Number, stored) << "a limit waits until the store is empty";
    ASSERT_TRUE(reaches(channel, Problem));
    EXPECT_EQ(stops() - stopsBefore, 1);
}

// For seconds, nobody reads the temperature that the channel is watched by.
TEST_F(Protection, ATestIsStoppedWhenItsAuxiliaryBoardIsReset)
{
    putFile(rootPath + "\\v5_ai.bin", simulator::firmwareImage(46000));
    switchOnWith(1);
    chParms[channel].chg.TempMaxChanTemp = 1;
    start({charge("1").end("StepTime", " = ", "9:0:0"), endStep()}, {channel});
    ASSERT_TRUE(reaches(channel, Active));
    aux->with([](AuxBoard &each) { each.reset(); });
    EXPECT_TRUE(eventually([&] { return amperes(channel) == 0; }));
}

// As the formation shell drives it, and goes on to.
TEST_F(Protection, SmokeStopsAChannelInRemoteMaintenance)
{
    switchOnWith(1);
    positions[channel].Stat = RemoteMaintenance;
    engine->ChMaint_GO(channel, 4, -1, 0, 13107);
    ASSERT_TRUE(eventually([&] { return amperes(channel) != 0; }));
    board->with([](Board &each) { each.smoke = true; });
    EXPECT_TRUE(eventually([&] { return amperes(channel) == 0; }));
    engine->ChMaint_GO(channel, 4, -1, 0, 13107);
    processEventsFor(100ms);
    EXPECT_TRUE(eventually([&] { return amperes(channel) == 0; }));
}

// The first stop that is stored waits for it.
TEST_F(Protection, SmokeStopsAllCellsWhileTheDiskStandsStill)
{
    switchOnWith(1);
    start({charge("1").end("StepTime", " = ", "9:0:0"), endStep()}, {1, 2, 3});
    ASSERT_TRUE(reaches(1, Active) && reaches(2, Active) && reaches(3, Active));
    const auto driven = [this] { return (amperes(1) != 0) + (amperes(2) != 0) + (amperes(3) != 0); };
    ASSERT_TRUE(eventually([&] { return driven() == 3; }));
    const StillFile file(sysPath + "\\Position.dat", [&] { return driven() == 0; });
    board->with([](Board &each) { each.smoke = true; });
    EXPECT_TRUE(eventually([&] { return file.hasHeld(); }));
    EXPECT_TRUE(reaches(1, Suspended) && reaches(2, Suspended) && reaches(3, Suspended));
}

// It may drive a device of its own.
TEST_F(Protection, SmokeIsToldToTheLibraryOfEachCell)
{
    putFile(sysPath + "\\TvkUserFunctions\\Steady.dll",
            must(platform::readFile(platform::programFolder() + "/libuserlib_steady.so")));
    switchOnWith(1);
    putProcedure(procedureFile("Road.000"), "[DLL=Steady]",
                 {Step("Chg Func", "Current ", "0|EXTERNAL").end("StepTime", " = ", "9:0:0"), endStep()});
    for (int each = 0; each < 8; ++each)
        setState(each, Selected);
    submit(dialog());
    const auto all = [](auto &&is) { return std::ranges::all_of(std::views::iota(0, 8), is); };
    ASSERT_TRUE(eventually([&] { return all([&](int each) { return amperes(each) > 1; }); }));
    board->with([](Board &each) { each.smoke = true; });
    EXPECT_TRUE(eventually([&] { return all([&](int each) { return stateOf(each) == Suspended; }); }));
    EXPECT_TRUE(all([&](int each) { return positionExts[each].VarF[3] == 1; }));
}

TEST_F(Protection, ALimitStopsItsCellWhileTheDiskOfTheLogStandsStill)
{
    switchOnWith(1);
    start({charge("1").end("StepTime", " = ", "9:0:0"), endStep()}, {channel});
    ASSERT_TRUE(reaches(channel, Active));
    ASSERT_TRUE(eventually([&] { return amperes(channel) != 0; }));
    const StillFile log(sysPath + "\\SysEvent.log", [&] { return amperes(channel) == 0; });
    chParms[channel].chg.Ilim = 0.1F;
    EXPECT_TRUE(eventually([&] { return log.hasHeld(); }));
    EXPECT_TRUE(reaches(channel, Problem));
}

// The alarm inputs come with the status of the first channel.
TEST_F(Protection, SmokeIsSeenDuringAWaveformOfTheFirstChannel)
{
    putWaveform("Drive", levels("C|I|1|||0.5||||T|1|4", 1000));
    switchOnWith(1);
    start({rest().end("StepTime", " = ", "0:0:1", "002"), Step("ZodeZaro", "", "Drive"), endStep()},
          {0, channel});
    ASSERT_TRUE(eventually([&] { return amperes(0) != 0; }));
    board->with([](Board &each) { each.smoke = true; });
    EXPECT_TRUE(eventually([&] { return amperes(0) == 0 && amperes(channel) == 0; }));
}

// What the board gets for its wait would go on to tell that the inputs are in order.
TEST_F(Protection, SmokeIsSeenWhileTheFirstChannelWaitsForItsChamber)
{
    settings.Environmental_Chamber = records::AnalogChambers;
    switchOnWith(20);
    start({Step("EnvChmbr").end("DegreesC", " = ", "25", "002"), endStep()}, {0});
    positions[0].EVchamber = 1;
    chambers[1].ChamberState = 1; // on its way to the set point
    start({charge("1").end("StepTime", " = ", "9:0:0"), endStep()}, {channel});
    ASSERT_TRUE(reaches(0, Waiting) && reaches(channel, Active));
    board->with([](Board &each) { each.smoke = true; });
    EXPECT_TRUE(reaches(channel, Suspended));
}

// A board tells of its alarm inputs in a status, not in a data point.
TEST_F(Protection, ManyDataPointsRaiseNoAlarm)
{
    switchOnWith(1);
    start({charge("1").end("StepTime", " = ", "9:0:0").report("StepTime", "0:0:0.2"), endStep()},
          {0, 1, 2, 3, 4, 5, 6, 7});
    ASSERT_TRUE(reaches(0, Active));
    processEventsFor(5s);
    EXPECT_EQ(countEvents(7, 2), 0);
}

TEST_F(Protection, TheDoorsOpenAlsoWhenTheLastTestEndedWithoutTheProgram)
{
    switchOnWith(20);
    start({timed(charge("1"), "0:0:20", "002"), endStep()}, {channel});
    ASSERT_TRUE(eventually([&] { return doorCommands() == 1; }));
    engine->MainTimerEnabled(0);
    ASSERT_TRUE(eventually([&] { return amperes(channel) == 0; }));
    restart();
    ASSERT_TRUE(reaches(channel, Completed));
    processEventsFor(1s);
    passSeconds(610);
    EXPECT_EQ(doorCommands(), 2);
}

struct ProtectionOfTwoBoards : Protection {
    ProtectionOfTwoBoards() : Protection(16) {}
};

TEST_F(ProtectionOfTwoBoards, TheDoorsStayLockedWhileACellOutOfReachIsCharged)
{
    constexpr int far = 8;
    switchOnWith(1);
    start({charge("1").end("StepTime", " = ", "9:0:0"), endStep()}, {far});
    ASSERT_TRUE(reaches(far, Active));
    simulatedBoards[1]->setFaults({.silent = true});
    ASSERT_TRUE(reaches(far, NoController));
    processEventsFor(500ms);
    passSeconds(610);
    EXPECT_EQ(doorCommands(), 1) << amperes(far) << " A flow";
}

struct WideProtection : Protection, testing::WithParamInterface<int> {
    WideProtection() : Protection(GetParam() == 1 ? 256 : 32, GetParam()) {}
};

// Among so many channels, the status of the first comes seldom.
TEST_P(WideProtection, SmokeStopsAllTestsAndStepsOfTheFirstChannelRaiseNoAlarm)
{
    switchOnWith(50, false);
    start({Step("  Do 1  "), charge("1").end("StepTime", " = ", "0:1:0", "003").report("StepTime", "0:1:0"),
           Step(" Loop 1 ").end("Loop Cnt", " = ", "999", "004"), endStep()},
          {0, channel});
    ASSERT_TRUE(eventually([&] { return status[0].Rec_Number >= 10; }));
    EXPECT_EQ(countEvents(7, 2), 0) << "from a board without such inputs";
    board->with([](Board &each) { each.hasAlarmInputs = true; });
    ASSERT_TRUE(eventually([&] { return status[0].Rec_Number >= 20; }));
    EXPECT_EQ(countEvents(7, 2), 0);
    board->with([](Board &each) { each.smoke = true; });
    EXPECT_TRUE(reaches(0, Suspended) && reaches(channel, Suspended));
}

// Both inputs are 0 then, as on a board that has none.
TEST_P(WideProtection, SmokeBehindAnOpenDoorStopsTheTestsInTheNextRunToo)
{
    switchOnWith(50);
    start({charge("1").end("StepTime", " = ", "99:0:0"), endStep()}, {channel});
    ASSERT_TRUE(reaches(channel, Active));
    ASSERT_TRUE(eventually([&] { return (status[0].cycle & 3 << 24) != 0; }));
    processEventsFor(500ms); // in which the program looks at the inputs
    restart();
    processEventsFor(1s);
    EXPECT_EQ(countEvents(7, 2), 0) << "before the first status tells of them";
    board->with([](Board &each) { each.smoke = each.interlockOpen = true; });
    restart();
    EXPECT_TRUE(reaches(channel, Suspended));
}

INSTANTIATE_TEST_SUITE_P(, WideProtection, testing::Values(1, 3));

} // namespace
