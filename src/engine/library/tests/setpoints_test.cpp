#include "engine/library/tests/journey.h"
#include "records/channel.h"
#include "records/position.h"
#include "records/positionext.h"

// What reaches the cell is compared with what a formula says, on boards that run a step in another range than
// its procedure names.
using namespace test;
using enum records::ChannelState;
using namespace std::chrono_literals;
using simulator::Board;

namespace {

constexpr int channel = 1;

struct Kind {
    const char *name;
    int systemType, boardType;
    char range;
    double ratio1 = 33333.331750085;
};

void PrintTo(const Kind &kind, std::ostream *out)
{
    *out << kind.name;
}

class SetPoints : public testing::TestWithParam<Kind>, protected Tester
{
protected:
    SetPoints() : Tester({.systemType = GetParam().systemType}) {}

    void SetUp() override
    {
        for (auto &each : boards)
            each.brdType = records::u8(GetParam().boardType);
        for (auto &each : chParms) {
            each.chg.Ratio1 = each.dis.Ratio1 = GetParam().ratio1;
            each.dis.Imax = each.dis.Ilim = 12.5;
        }
        putFile(rootPath + "\\v5_R950.bin", simulator::firmwareImage(46000));
        board = &addBoard(Transport::Udp, 10);
        board->waitForTester();
        switchOn();
    }

    // Each step lasts until it is forced.
    static std::vector<Step> procedureWith(std::vector<Step> steps)
    {
        steps.insert(steps.begin(), rest().end("StepTime", " = ", "0:0:10", "002"));
        for (std::size_t index = 1; index < steps.size(); ++index)
            steps[index].end("StepTime", " = ", "99:0:0", "002");
        steps.push_back(endStep());
        return steps;
    }

    void startWith(const std::vector<Step> &steps)
    {
        start(procedureWith(steps), {channel});
        expectStep(1);
    }

    void suspend()
    {
        engine->ChStopDLL(channel, records::wordTrue, 0);
        ASSERT_TRUE(reaches(channel, Suspended));
    }

    void resumeWith(const std::vector<Step> &steps)
    {
        putProcedure(procedureFile("Road.000"), "Changed", procedureWith(steps));
        records::TStartTestParams params = dialog();
        params.StartOption = records::StartKind::SuspendModifyResume;
        params.subChNr = channel;
        submit(params);
    }

    void jumpTo(int step)
    {
        advancedStart = {.AdvStart = records::wordTrue,
                         .AdvChannel = channel,
                         .Step = records::i16(step),
                         .JumpStart = records::wordTrue};
        putFile(sysPath + "\\Active\\TestPro\\JumpStart.9999", contentOf(procedureFile("Road.000")));
        submit(dialog());
    }

    // On system type 5 a current that is far from its set point is a reason to stop, after 256 ticks.
    void expectToGoOn()
    {
        const auto begin = status[channel].test_time;
        EXPECT_TRUE(eventually(
            [&] { return stateOf(channel) != Active || status[channel].test_time > begin + 300; }));
        EXPECT_EQ(stateOf(channel), Active) << user.seen().join(" | ").toStdString();
    }

    void expectStep(int index)
    {
        ASSERT_TRUE(eventually([&] { return stateOf(channel) == Active && status[channel].Step == index; }))
            << user.seen().join(" | ").toStdString();
    }

    void forceStep()
    {
        const int next = status[channel].Step + 1;
        engine->ChForceStepDLL(channel);
        expectStep(next);
    }

    void expectCurrent(double wanted)
    {
        const auto amperes = [&] {
            return board->with([](Board &each) { return each.channel(channel).amperes(); });
        };
        EXPECT_TRUE(eventually([&] { return std::abs(amperes() - wanted) < 0.002; }))
            << amperes() << " A in place of " << wanted << ": " << user.seen().join(" | ").toStdString();
    }

    // The last of what the board is told of a step that another one sets.
    bool hasCurrentWord(int index) { return board->memory(channel, 558 + 2 * index, 2) != QByteArray(2, 0); }

    simulator::SimulatedBoard *board = nullptr;
};

TEST_P(SetPoints, AreWhatTheFormulaSays)
{
    startWith({Step("Chg Func", "Current ", "0.050000|0.1", GetParam().range),
               Step("Dis Func", "Current ", "0.050000|0.1", GetParam().range)});
    expectCurrent(0.1);
    forceStep();
    expectCurrent(-0.1);
}

// A board that began with the last one would end the step again before the PC has computed anything, or count
// the fall of the current from there.
TEST_P(SetPoints, RiseAgainInTheNextPassWhereTheLastOneHasEndedTheStep)
{
    constexpr int forced = 199;
    const Step falling("Chg Func", "Current ", "0.05|IF(VAR1=0,0.1,0)", GetParam().range);
    startWith({Step(falling).end("Current ", "<= ", "0.02", "003"), rest(),
               Step(falling).end("Current ", " - ", "0.03", "005"), rest(),
               Step(falling).end("User Def", "", "I<0.02", "007"), rest()});
    board->setFaults({.lateReplies = 1'000'000, .delay = 3ms});
    for (const int step : {1, 3, 5}) {
        for (const bool isLastPass : {false, true}) {
            expectCurrent(0.1);
            positionExts[channel].VarF[0] = 1;
            expectStep(step + 1);
            positionExts[channel].VarF[0] = 0;
            engine->ChForceStepFromToDLL(channel, step + 2, step + (isLastPass ? 3 : 1), forced, false);
        }
    }
}

TEST_P(SetPoints, AreWhatTheFormulaOfAnotherStepSays)
{
    const char automatic = GetParam().systemType == 5 ? '4' : 'A'; // which that type refuses
    startWith({Step("Chg Func", "Current ", "0.05|0.1|4", GetParam().range),
               Step("Chg Func", "Current ", "0.05|0.12|5", GetParam().range), charge("0.01", automatic),
               discharge("0.01")});
    for (const int target : {3, 4}) {
        ASSERT_TRUE(eventually([&] { return hasCurrentWord(target); }));
        forceStep();
    }
    expectCurrent(0.1);
    expectToGoOn();
    forceStep();
    expectCurrent(-0.12);
}

// The board gets its procedure anew in between.
TEST_P(SetPoints, OfAnotherStepOutliveASuspensionAndTheProgram)
{
    startWith({Step("Chg Func", "Current ", "0.05|0.1|3", GetParam().range), charge("0.01")});
    ASSERT_TRUE(eventually([&] { return hasCurrentWord(2); }));
    forceStep();
    for (const bool restarts : {false, true}) {
        expectCurrent(0.1);
        suspend();
        if (restarts)
            restart();
        engine->ResumePosDLL(channel, 0);
        expectStep(2);
    }
    expectCurrent(0.1);
}

TEST_P(SetPoints, OfAnotherStepHoldUntilSomebodyEditsIt)
{
    const Step function("Chg Func", "Current ", "0.05|0.1|3", GetParam().range);
    startWith({function, charge("0.01")});
    ASSERT_TRUE(eventually([&] { return hasCurrentWord(2); }));
    jumpTo(3);
    expectCurrent(0.1);
    for (const auto &[value, wanted] : {std::pair("0.01", 0.1), {"0.02", 0.02}}) {
        suspend();
        resumeWith({function, charge(value)});
        expectCurrent(wanted);
    }
}

INSTANTIATE_TEST_SUITE_P(, SetPoints,
                         testing::Values(Kind{"OneRange", 0, 0, '3'}, Kind{"AutomaticRange", 0, 1, 'A'},
                                         Kind{"SmallRange", 0, 1, '3'}, Kind{"HighPower", 4, 1, '3'},
                                         Kind{"HighPowerAutomatic", 4, 1, 'A', 10},
                                         Kind{"SystemType5", 5, 0, '4'}, Kind{"SystemType6", 6, 0, 'A'},
                                         Kind{"SystemType7", 7, 0, 'A'}),
                         [](const auto &kind) { return std::string(kind.param.name); });

// Where the shown current is a running mean.
struct SystemType5 : testing::Test, Tester {
    SystemType5() : Tester({.systemType = 5}) {}
};

TEST_F(SystemType5, EndsNoStepByWhatFlowedBeforeTheFirstSetPoint)
{
    addBoard(Transport::Udp, 10).waitForTester();
    switchOn();
    start({timed(rest(), "0:0:10", "002"),
           timed(Step("Chg Func", "Current ", "0.01|0.1"), "0:0:30", "003")
               .end("User Def", "", "I<0.05", "003"),
           endStep()},
          {channel});
    ASSERT_TRUE(reaches(channel, Completed));
    EXPECT_EQ(history(pointsOf(channel)), "R0 C0.1");
}

struct Calls : testing::Test, Tester {
};

TEST_F(Calls, LeaveAStepOfTheCallerWhatAFormulaHasSetForIt)
{
    simulator::SimulatedBoard &board = addBoard(Transport::Udp, 10);
    board.waitForTester();
    switchOn();
    const auto brief = [](const Step &step, const char *next) { return timed(step, "0:0:5", next); };
    putProcedure(procedureFile("Sub.000"), "",
                 {brief(rest(), "002"), brief(rest(), "003"), brief(rest(), "004"), brief(rest(), "005"),
                  brief(charge("2"), "006"), endStep()});
    start({brief(rest(), "002"), timed(Step("Chg Func", "Current ", "1|0.5|5"), "0:0:20", "003"),
           brief(rest(), "004"), call("Sub", "005"), brief(charge("2"), "006"), endStep()},
          {channel});
    ASSERT_TRUE(reaches(channel, Completed));
    EXPECT_EQ(history(pointsOf(channel)), "R0 C1 R0 R0 R0 R0 R0 C2 C0.5");
}

} // namespace
