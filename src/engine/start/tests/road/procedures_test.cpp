#include "engine/start/tests/road/startfixture.h"

#include "engine/start/procedures/formulachecks.h"
#include "engine/start/procedures/scans.h"
#include "engine/start/remote/remotecheck.h"
#include "engine/start/remote/remotestart.h"
#include "engine/start/request/pendingstart.h"
#include "platform/files/paths.h"
#include "records/position.h"

#include <filesystem>
#include <set>

namespace engine::start {
namespace {

Step call(const char *procedure)
{
    return {"SubRout ", "", procedure};
}

QString put(const QString &name, const std::vector<Step> &steps)
{
    const QString path = Bench::rootPath + "\\Procedur\\" + name + ".000";
    test::putProcedure(path, "", steps);
    return path;
}

bool answers(qint32 (*question)(const char *const *), const char *name)
{
    return question(&name) == -1;
}

using CallTree = StartTest;

TEST_F(CallTree, FindsACRateWhereverOneCounts)
{
    bench.initialize();
    put("Top", {rest(), call("Missing"), call("Called")});
    const std::pair<Step, bool> cases[] = {
        {charge("0.5C"), true},
        {charge("0.5"), false},
        {Step("Chg Func", "Current ", "CURRENT"), false},
        {charge("1").limit("Voltage ", "4").limit("Current ", "2c"), true},
        {charge("1").end("Current ", "<= ", "0.05C"), true},
        {charge("1").end("Amp Hour", ">= ", "1C"), false},
        {charge("1").report("Current ", "0.1C"), true},
        {charge("1").end("User Def", "", "END_IF(I<0.05*crate)"), true},
        {charge("1").end("User Def", "", "I<0.05*CRATE[2]"), false},
        {Step("Chg Func", "Current ", "1|0.5*CRATE"), true},
        {rest().report(" SetVar ", "atEnd: VAR1=C/CRATE"), true},
    };
    for (const auto &[step, found] : cases) {
        put("Called", {step});
        EXPECT_EQ(answers(HasCRateSteps, "Top.000"), found) << step.Value.toStdString();
    }
    EXPECT_FALSE(answers(HasCRateSteps, "Missing.000"));
}

TEST_F(CallTree, EndsAtFiftyLevelsAndInEveryCycle)
{
    bench.initialize();
    for (int level = 1; level <= 51; ++level) {
        const QByteArray next = "L" + QByteArray::number(level + 1);
        put(QString("L%1").arg(level), {call(next), call(next), level == 51 ? charge("1C") : rest()});
    }
    put("Self", {call("Self"), call("SELF")});
    put("Both", {call("L3"), call("L2")});

    for (const auto &[name, endless] :
         {std::pair("L1.000", true), {"L2.000", false}, {"Self.000", true}, {"Both.000", true}})
        EXPECT_EQ(answers(HasInfiniteSubLoop, name), endless) << name;
    EXPECT_FALSE(answers(HasCRateSteps, "L1.000"));
    EXPECT_TRUE(answers(HasCRateSteps, "L2.000"));
}

TEST_F(CallTree, GivesTheFastestReportAndStopsAtABadWaveform)
{
    switchOn();
    put("Called",
        {rest().report("StepTime", "0:0:0.1").report("StepTime", "0"), Step("ZodeZaro", "", "Gone")});
    const ProcedureFile top =
        must(readProcedureFile(put("Plain", {rest().report("StepTime", "0:0:1"), call("Called")})));
    WaveformRates rates;
    must(ScanProcedureReportRate(top, rates));
    EXPECT_EQ(rates.RecordRate, 10);

    start({0});
    expectAbandoned(0);
    EXPECT_EQ(bench.countEvents(1, 154), 1);
}

// What they are to end or drive would go on without them.
TEST_F(CallTree, WithAFormulaThatCannotWorkIsNotStarted)
{
    switchOn();
    const Step limited = charge("1").end("User Def", "", "I<0.05*CRATE");
    put("Called", {limited, endStep()});
    put("Driven", {Step("Chg Func", "Current ", "1").limit(" Power  ", "1|EV_TEMP"), endStep()});
    for (const auto &[steps, complaint] :
         {std::pair(std::vector{rest(), charge("1").end("User Def", "", "AUXT>45")}, "step 2: An auxiliary"),
          {{Step("Chg Func", "Current ", "1|AUXV")}, "step 1: An auxiliary"},
          {{rest().report(" SetVar ", "atEnd: VAR1=AUXV")}, "step 1: An auxiliary"},
          {{Step("Chg Func", "Current ", "1|IF(CAN_TMAX>45,0,1)")}, "in Plain.000 need CAN_TMAX"},
          {{rest(), call("Driven")}, "in Driven.000 need EV_TEMP"},
          {{Step("Chg Func", "Current ", "1|0.1*MASS")}, "in Plain.000 needs the mass of the cell"},
          {{Step("Chg Func", "Current ", "1|0.1*AREA")}, "in Plain.000 needs AREA, which no start enters"},
          {{limited}, "step 1: \"I<0.05*CRATE\" in Plain.000 needs a C-rate"},
          {{rest(), call("Called")}, "step 1: \"I<0.05*CRATE\" in Called.000 needs a C-rate"}}) {
        put("Plain", steps);
        start({0});
        expectAbandoned(0);
        EXPECT_TRUE(isTold(complaint)) << complaint;
    }
    ordinary.Crate = 2;
    start({0});
    EXPECT_EQ(startsHeard(0), 1);
}

// As a script writes them.
TEST_F(CallTree, WithAStepThatWouldLoseARateOrALimitIsNotStarted)
{
    switchOn();
    ordinary.Crate = 1;
    put("Called", {charge("0.3333333C"), endStep()});
    for (const auto &[step, complaint] :
         {std::pair(charge("0.3333333C"), "step 2: In Plain.000 the number \"0.3333333C\""),
          {charge("1").limit("Power", "1.0000E+1"), "step 2: In Plain.000 the number \"1.0000E+1\""},
          {charge("1").end("Current ", "<= ", "0.03333333333333333C"), "the number \"0.03333333333333333C\""},
          {charge("1").limit("SMBVolt", "4.2"), "step 2: In Plain.000 the limit with the value \"4.2\""},
          {call("Called"), "step 1: In Called.000 the number"}}) {
        put("Plain", {rest(), step});
        start({0});
        expectAbandoned(0);
        EXPECT_TRUE(isTold(complaint)) << complaint;
    }
    put("Plain",
        {rest(), charge("0.333333333").limit("Voltage", "4.200000000").report("StepTime", "100:00:00")});
    start({0});
    EXPECT_EQ(startsHeard(0), 1);
}

// Its levels would stay as they are written.
TEST_F(CallTree, WithAPulseThatItsBoardLetsNoFormulaChangeIsNotStarted)
{
    bench.initialize();
    const auto pulse = [](const char *mode, const char *high, const char *low) {
        return Step("Pls Dis ", mode, high).end("PulseLow", "=  ", low);
    };
    struct Case {
        Step step;
        std::set<int> systemTypes; // that run it
    };
    for (const Case &c : {Case{pulse("Current ", "1|VOLT", "0"), {0}},
                          {pulse(" Power  ", "1", "0|VOLT"), {0}},
                          {pulse(" Resis  ", "1|VOLT", "0"), {}},
                          {pulse("Current ", "1", "0"), {0, 3, 6, 7}}}) {
        put("Called", {c.step, endStep()});
        const ProcedureFile caller = must(readProcedureFile(put("Plain", {rest(), call("Called")})));
        for (const int systemType : {0, 3, 6, 7}) {
            bench.settings.SystemType = qint16(systemType);
            EXPECT_EQ(checkPulseFormulas(caller).has_value(), c.systemTypes.contains(systemType))
                << c.step.Value.toStdString() << " on system type " << systemType;
        }
    }
    bench.settings.SystemType = 0;
}

// A voltage limit would stay where the step begins.
TEST_F(CallTree, WithAFunctionThatItsBoardFollowsOnlyWithTheCurrentIsNotStarted)
{
    bench.initialize();
    const auto function = [](const char *mode, const char *value, const char *voltage = "") {
        const Step step("Chg Func", mode, value);
        return *voltage ? Step(step).limit("Voltage ", voltage) : step;
    };
    for (const auto &[step, isFollowed] : {std::pair(function("Current ", "1|VAR1", "4.1|4"), false),
                                           {function("Current ", "1|VAR1", "4.1|IF(STIME<60,4,4.1)"), false},
                                           {function("Voltage ", "4|VAR1"), false},
                                           {function("Current ", "1|VAR1", "4.1|4.10"), true},
                                           {function("Current ", "1|VAR1", "2c|2C"), true},
                                           {function("Current ", "1|VAR1", "4.1"), true},
                                           {function("Voltage ", "4|EXTERNAL"), true}}) {
        put("Called", {step, endStep()});
        const ProcedureFile caller = must(readProcedureFile(put("Plain", {rest(), call("Called")})));
        for (const int systemType : {0, 5}) {
            bench.settings.SystemType = qint16(systemType);
            EXPECT_EQ(checkFunctions(caller).has_value(), isFollowed || systemType == 0)
                << step.Value.toStdString() << " " << step.Limit[0].Value.toStdString();
        }
    }
    bench.settings.SystemType = 0;
}

// It would empty the cell.
TEST_F(CallTree, WithAPulseThatNothingEndsIsNotStarted)
{
    bench.initialize();
    const auto pulse = [](const char *reports, const char *interval, const char *onTime = "0.5") {
        return Step("Pls Dis ", "Current ", "1")
            .end("PulseLow", "=  ", "0")
            .end("PulseOn", "=  ", onTime)
            .end("Period", "=  ", "1")
            .end("Rprt/Stp", "=  ", reports)
            .end("Puls/Rpt", "=  ", interval);
    };
    const CompileTarget formation{.settings = {.SystemType = 1},
                                  .board = {.activeChan = 7, .minorTic = 1953}};
    for (const auto &[step, ends] : {std::pair(pulse("", ""), false),
                                     {pulse("1", "0"), false},
                                     {pulse("", "1"), true},
                                     {pulse("", "", "0.0005"), true}, // for want of an interval it comes once
                                     {pulse("", "").limit("Voltage ", "3"), true},
                                     {pulse("", "").end("User Def", "", "VOLT<3"), true},
                                     {Step("Pls Dis ", "Current ", "1").end("PulseLow", "=  ", "2"), true}}) {
        put("Called", {step, endStep()});
        const ProcedureFile caller = must(readProcedureFile(put("Plain", {rest(), call("Called")})));
        EXPECT_EQ(checkPulseEnds({.board = {.activeChan = 7, .minorTic = 1250}}, caller).has_value(), ends);
        EXPECT_TRUE(checkPulseEnds(formation, caller)) << "it takes none for one too";
    }
}

TEST_F(CallTree, NamesTheValuesThatItsChannelLacks)
{
    switchOn();
    Step onSignal = rest().end("SOC", ">= ", "80");
    onSignal.Ends[0].aiId = "CAN";
    put("Called", {onSignal, rest().report(" SetVar ", "atEnd: VAR1=MAXAUXT1:8"), endStep()});
    put("Plain", {rest().end("Temp_SMB", ">= ", "45").end("User Def", "", "EV_TEMP>45"), call("Called"),
                  Step("Chg Func", "Current ", "1|IF(SMB_OK_0X14=1,SMBF0X14,0.5)"), endStep()});
    start({0});
    EXPECT_EQ(startsHeard(0), 1);
    for (const char *value : {"Step 1 of Plain.000: Temp_SMB", "Step 1 of Plain.000: EV_TEMP",
                              "Step 1 of Called.000: SOC", "Step 2 of Called.000: MAXAUXT001:008"})
        EXPECT_TRUE(isTold(value)) << value;
}

TEST_F(CallTree, NamesTheLibraryThatIsMissing)
{
    test::putProcedure(procedureFile, "[DLL=Mine]", {rest(), endStep()});
    switchOn();
    start({0});
    EXPECT_TRUE(isTold("the library \"Mine\""));
}

TEST_F(CallTree, IsKeptWithThePulseProfilesThatItPlays)
{
    bench.initialize();
    const QString profile = putFile(Bench::rootPath + "\\EMLP\\Burst.EMLP", "as it was");
    put("Called", {Step("EMLP Dis", "", "Burst")});
    must(keepCalledFiles(0, presentCalledFiles(must(readProcedureFile(put("Plain", {call("Called")}))))));
    putFile(profile, "edited");
    EXPECT_EQ(must(calledFile(0, "Burst.EMLP")), "as it was");
    dropCalledFiles(0);
    EXPECT_EQ(must(calledFile(0, "Burst.EMLP")), "edited");
}

TEST_F(CallTree, SharesItsWaveformsWithThoseOfOtherChannelsUntilOneChanges)
{
    bench.initialize();
    const auto keep = [](int channel, const char *content) {
        must(keepCalledFiles(channel, {{"Drive.QWF", content}}));
    };
    for (const int channel : {0, 1, 2, 1, 1})
        keep(channel, "as it was");
    const QString copy = keptWaveformPath(2, "Drive");
    EXPECT_EQ(std::filesystem::hard_link_count(platform::nativePath(copy).toStdString()), 3u);
    keep(1, "as it is");
    EXPECT_EQ(must(calledFile(0, "Drive.QWF")), "as it was");
    EXPECT_EQ(must(calledFile(1, "Drive.QWF")), "as it is");
    EXPECT_EQ(platform::findFiles(platform::folderOf(copy), "*").size(), 3);
}

using Remote = StartTest;

TEST_F(Remote, ChecksAStartWithoutMakingIt)
{
    bench.initialize();
    put("Gap", {rest(), call("Missing")});
    putFile(put("Half", {rest()}), contentOf(put("Half", {rest()})).left(500));
    put("Wrong", {charge("99")});
    put("CallsWrong", {rest(), call("Wrong")});
    put("PerGram", {Step("Chg Func", "Current ", "1|0.1*MASS")});
    put("PerArea", {Step("Chg Func", "Current ", "1|0.1*AREA")});
    put("Warm", {rest(), Step("EnvChmbr", "", "25").end("StepTime", " = ", "0:1:0", "003"), endStep()});
    putFile(archive + "\\Old.001", "x");
    putFile(archive + "\\Random.001", "x");
    bench.positions[1].Stat = Active;
    bench.positions[1].EVchamber = 2;

    struct Case {
        int channel;
        const char *name, *procedure;
        int chamber, result;
    };
    for (const Case &c :
         {Case{8, "A", "Plain.000", 0, -1}, Case{1, "A", "Plain.000", 0, 1}, Case{0, "A", "None.000", 0, 2},
          Case{0, "A", "Gap.000", 0, 3}, Case{0, "old", "Plain.000", 0, 4}, Case{0, "", "Plain.000", 0, 5},
          Case{0, "O*", "Plain.000", 0, 5}, Case{0, "A", "..\\Procedur\\Plain.000", 0, 5},
          Case{0, "A", "Warm.000", 0, 6}, Case{0, "A", "Warm.000", 2, 6}, Case{0, "A", "Warm.000", 3, 0},
          Case{0, "A", "CallsWrong.000", 0, 7}, Case{0, "A", "Half.000", 0, 7},
          Case{0, "A", "PerArea.000", 0, 7}, Case{0, "A", "PerGram.000", 0, 0},
          Case{0, "random", "Plain.000", 0, 0}}) {
        EXPECT_EQ(int(CheckRemoteStartFile(c.channel, c.name, c.procedure, c.chamber, 2)), c.result)
            << c.name << " " << c.procedure;
    }
    EXPECT_EQ(+bench.positions[0].CrateVal, 2);
}

TEST_F(Remote, RefusesAStartAndLeavesTheChannelAsItWas)
{
    switchOn();
    bench.positions[1].Stat = Active;
    bench.positions[1].EVchamber = 2;
    const std::pair<RemoteStart, int> cases[] = {
        {{.channel = -1}, 1},
        {{.channel = 1}, 2},
        {{.options = RemoteStart::ArchivedProcedure}, 3},
        {{.options = 3, .archivedName = "Old.001"}, 4},
        {{.options = 3, .archivedName = "..\\Old.001"}, 5},
        {{.testName = "A", .procedure = "None"}, 5},
        {{.testName = "A", .procedure = "Plain", .step = 128}, 6},
        {{.testName = "A", .procedure = "Plain", .step = 3}, 7},
        {{.testName = "A", .procedure = "Plain", .step = 2}, 8},
        {{.procedure = "Plain", .options = 1, .archivedName = "Old.001"}, 9},
        {{.testName = "A", .procedure = "Plain", .chamber = 2}, 25},
    };
    for (const auto &[refused, result] : cases) {
        EXPECT_EQ(int(StartTestFromRemote(refused)), result);
        EXPECT_EQ(bench.positions[0].Stat, Available);
        EXPECT_EQ(bench.advancedStart.AdvStart, 0);
    }
}

TEST_F(Remote, TakesWhatItIsNotToldFromTheArchivedTest)
{
    bench.chParms[0].dis.Imax = 10; // twice that of the charge side
    switchOn();
    putProcedure({rest(), charge("1", 'A').end("StepTime", " = ", "1:0:0", "003"), endStep()});
    start({0});
    ResetChan(0);
    bench.chParms[2].chg.Imax = bench.chParms[2].maxV = 20; // of the channel that goes on with the test
    records::chInfoType last{.RF1 = 1,
                             .cycle = 4,
                             .Step = 1,
                             .test_time = 6000,
                             .amp_ticks = 65535 * 360000LL, // an hour at full scale
                             .watt_ticks = 65535LL * 65535 * 360000,
                             .loopcount = {2},
                             .Rec_Number = 49};
    must(platform::appendToFile(archive + "\\Cell7.001", platform::bytesOf(records::dtType{1, last})));
    last.RF1 = 30; // it was suspended then
    last.Rec_Number = 50;
    must(platform::appendToFile(archive + "\\Cell7.001", platform::bytesOf(records::dtType{1, last})));

    RemoteStart remote{.channel = 2,
                       .options = 3,
                       .archivedName = "Cell7.001",
                       .recordsBack = 50,
                       .testTime = -1,
                       .step = -1,
                       .cycle = -1,
                       .loops = {-1, 5},
                       .capacity = -1,
                       .energy = -1};
    EXPECT_EQ(StartTestFromRemote(remote), RemoteStartResult::TooFewRecords);
    remote.recordsBack = 0;
    ASSERT_EQ(StartTestFromRemote(remote), RemoteStartResult::Started);
    const records::TAdvancedStartData taken = pendingStart(2).advanced;
    EXPECT_EQ(std::tuple(+taken.Step, +taken.Cycle, +taken.Loops[1], +taken.Loops[2], +taken.Range,
                         +taken.StepTypeIndex, +taken.SelectedRecord),
              std::tuple(2, 4, 2, 5, 0, 1, 50));
    EXPECT_NEAR(taken.TestTime, 60, 1e-3);
    EXPECT_NEAR(taken.Capacity, 5, 1e-4);
    EXPECT_NEAR(taken.Energy, 25, 1e-3);
    EXPECT_THAT(findFiles(activeFolder, "*"), ElementsAre("Cell7.003"));
}

} // namespace
} // namespace engine::start
