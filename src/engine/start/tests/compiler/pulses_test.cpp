#include "engine/start/tests/compiler/compilerfixture.h"

#include "engine/start/pulses/emlpprofile.h"
#include "engine/start/pulses/emlpsteps.h"
#include "engine/start/pulses/pulsesteps.h"

namespace engine::start {
namespace {

using Steps = std::vector<Step>;
using Verdict = std::pair<int, int>; // event and step

Verdict verdictOf(const Refusable<void> &result)
{
    return result ? Verdict() : Verdict(result.error().events.at(0), result.error().step);
}

Step level(const char *milliseconds, char range = '1')
{
    return Step("Pls Dis ", "Current ", "1", range).end("PulseLow", "=  ", milliseconds, "100");
}

// The levels begin at step 3.
Steps train(Steps levels, Step after = rest())
{
    levels.insert(levels.begin(), {discharge("1", '1').end("StepTime", " = ", "1", "002"), Step("  Do 1  ")});
    levels.insert(levels.end(), {Step(" Loop 1 "), after, endStep()});
    return levels;
}

Steps with(Steps steps, int number, const std::function<void(Step &)> &change)
{
    change(steps.at(number - 1));
    return steps;
}

TEST(PulseSteps, StandOnlyWhereTheBoardCanRunThem)
{
    struct Case {
        Verdict verdict;
        Steps steps;
        Change board = start::board(3, 1);
    };
    const Steps one = train({level("1")});
    const Steps twoLevels = {discharge("1").end("StepTime", " = ", "1", "002"),
                             level("0.5", '4').end("PulseOn", "=  ", "0.02", "003"), endStep()};
    const Case cases[] = {
        {{}, train(Steps(16, level("1")))},
        {{313, 20}, train(Steps(17, level("1")))},
        {{311, 4}, train({level("1"), discharge("1", '1').end("StepTime", " = ", "1")})},
        {{312, 3}, with(one, 3, [](Step &s) { s.SType = "Pls Chg "; })},
        {{314, 3}, one, board(1)},
        {{315, 3}, one, board(4, 2)},
        {{316, 3}, train({level("0.9")})},
        {{317, 3}, train({level("1ms")})},
        {{318, 4}, train({level("1"), level("0.09")})},
        {{320, 3}, train({level("1", 'A')})},
        {{321, 5}, train({level("1"), level("0.4", '2'), level("1")})},
        {{322, 6}, train({level("1"), level("0.3"), level("0.3", '2')})},
        {{323, 5}, train({level("1"), Step("  Do 2  "), level("1")})},
        {{324, 3}, train({level("10.1")})},
        {{325, 1}, {charge("1"), level("1"), endStep()}},
        {{327, 4}, train({level("1"), level("0.9")})},
        {{329, 4}, train({level("1")}, Step("AdvCycle"))},
        {{330, 1}, Steps(one.begin() + 1, one.end())},
        {{337, 5}, train({level("1")}, rest().end("StepTime", " = ", "1", "002"))},
        {{}, twoLevels, board(0)},
        {{331, 1}, with(twoLevels, 1, [](Step &s) { s.SType = " Charge "; }), board(0)},
        {{332, 1}, with(twoLevels, 1, [](Step &s) { s.Mode = " Power  "; }), board(0)},
        {{333, 1}, with(twoLevels, 1, [](Step &s) { s.Range = '3'; }), board(0)},
        {{334, 1}, with(twoLevels, 1, [](Step &s) { s.Ends[0].SType = "Voltage "; }), board(0)},
        {{336, 1}, with(twoLevels, 1, [](Step &s) { s.Ends[0].Step = "x"; }), board(0)},
    };
    for (const Case &c : cases) {
        const CompileTarget target = changed({c.board});
        const auto rows = rowsOf(c.steps);
        const StepImage steps(rows);
        EXPECT_EQ(verdictOf(CheckMultiLevelPulses(target, steps).and_then([&] {
                      return CheckPulseSteps(target, steps);
                  })),
                  c.verdict)
            << &c - cases;
    }
}

CompileTarget emlpChannel()
{
    CompileTarget target = changed({board(3, 1)});
    target.channel.chg.Imax = 1; // not the side of the step
    target.channel.dis.IoutSlope2 = 1.25;
    target.channel.dis.IoutOffset2 = 100;
    target.channel.dis.Vslope = 0.5;
    target.channel.dis.Voffset = 7;
    return target;
}

Steps emlpProcedure()
{
    const auto neighbour = [](const char *time, const char *next) {
        return discharge("0", '2').end("StepTime", " = ", time, next).report("StepTime", "0.1");
    };
    return {neighbour("0:0:1", "002"), Step("EMLP Dis", "", "P", '2').end("Voltage ", "<= ", "1", "004"),
            neighbour("2", "005"), neighbour("2", "005"), endStep()};
}

Verdict emlpVerdict(const Steps &steps,
                    const std::optional<QStringList> &profile = QStringList{"2\t0.1\t0.1"},
                    const CompileTarget &target = emlpChannel())
{
    const auto rows = rowsOf(steps);
    return verdictOf(checkEmlpStep(target, StepImage(rows), 2, profile));
}

TEST(EmlpSteps, NeedTheirThreeNeighbours)
{
    struct Case {
        Verdict verdict;
        std::function<void(Step &)> change; // of the step that the verdict names
    };
    const Case cases[] = {
        {{1202, 2}, [](Step &s) { s.Ends[0].Step = "127"; }},
        {{1203, 2}, [](Step &s) { s.Ends[0].Step = "002"; }},
        {{1204, 2}, [](Step &s) { s.Ends[0].SType = "Current "; }},
        {{1206, 1}, [](Step &s) { s.Ends[0].Step = "003"; }},
        {{1207, 2}, [](Step &s) { s.Range = 'a'; }},
        {{1247, 4}, [](Step &s) { s.Option3 = 'y'; }},
        {{1248, 1}, [](Step &s) { s.Option1 = 'Y'; }},
        {{1249, 3}, [](Step &s) { s.Option2 = 'Y'; }},
        {{1209, 3}, [](Step &s) { s.SType = " Charge "; }},
        {{1211, 2}, [](Step &s) { s.Ends[0].Oper = ">= "; }},
        {{1242, 2}, [](Step &s) { s.Ends[0].Value = "-0.1"; }},
        {{1212, 1}, [](Step &s) { s.Mode = " Power  "; }},
        {{1217, 1}, [](Step &s) { s.Ends[0].Value = "0.9"; }},
        {{1245, 1}, [](Step &s) { s.Ends[0].Value = "0:0:6"; }},
        {{1222, 3}, [](Step &s) { s.Range = '1'; }},
        {{1226, 3}, [](Step &s) { s.Ends[0].Value = "1.9"; }},
        {{1232, 4}, [](Step &s) { s.limit("Voltage ", "1"); }},
        {{1238, 4}, [](Step &s) { s.Report[0].Value = "0.09"; }},
        {{1239, 5}, [](Step &s) { s.end("StepTime", " = ", "1", "002"); }},
        {{1240, 5}, [](Step &s) { s = Step("EMLP Dis", "", "Q", '2'); }},
    };
    for (const Case &c : cases)
        EXPECT_EQ(emlpVerdict(with(emlpProcedure(), c.verdict.second, c.change)), c.verdict);

    EXPECT_EQ(emlpVerdict(emlpProcedure()), Verdict());
    EXPECT_EQ(emlpVerdict(emlpProcedure(), {}), Verdict(1205, 2));
    CompileTarget target = emlpChannel();
    target.board.activeChan = 1;
    EXPECT_EQ(emlpVerdict(emlpProcedure(), QStringList(), target), Verdict(1241, 0));
    target.channel.dis.IoutOffset2 = 0;
    EXPECT_EQ(emlpVerdict(emlpProcedure(), QStringList(), target), Verdict(1243, 2));
}

TEST(EmlpProfiles, AreCheckedLevelByLevel)
{
    const std::pair<Verdict, QStringList> cases[] = {
        {{}, {"Current\tms\tms", "1,5\t2000\t1\tnote", " 0 \t1E3\t0.5"}},
        {{1259, 3}, {"1\t2000\t1", "1\t1000\t1", "1\t0.1\t0.1"}},
        {{1253, 1}, {"current", "x\t1\t1"}},
        {{1254, 1}, {"2.001\t1\t1"}},
        {{1255, 1}, {"2\t0.09\t0.05"}},
        {{1255, 1}, {"2\t1,500\t1"}}, // which may be 1500
        {{1256, 1}, {"2\t2001\t1"}},
        {{1257, 1}, {"2\t1"}},
        {{1258, 1}, {"2\t1\t1.1"}},
        {{1260, 15001}, QStringList(15001, "1\t0.1\t0.1")},
    };
    for (const auto &[verdict, lines] : cases)
        EXPECT_EQ(emlpVerdict(emlpProcedure(), lines), verdict);
}

TEST(EmlpProfiles, ReachTheBoardCalibratedAndWithoutWrapping)
{
    const EmlpOutput output(emlpChannel().channel, rowsOf(emlpProcedure())[1]);
    const PreparedProfile prepared = prepareEmlpProfile({"CURRENT", "0,5\t10\t1", "2\t5", "1"}, output, 1);
    EXPECT_EQ(prepared.table, "EMLP profile:   " + hex("0300 5866 00") + QByteArray(11, 0)
                                  + hex("6450 6400  ffff 3200  6400 0100"));
    EXPECT_EQ(prepared.profile.EMLPDuration, 151u);
    const EmlpLevel first = prepared.profile.Profile.at(0);
    EXPECT_EQ(std::tuple(first.LevelFloat, +first.LevelRaw, +first.Width, +first.SampleT),
              std::tuple(0.5f, 16384, 100, 10));
}

} // namespace
} // namespace engine::start
