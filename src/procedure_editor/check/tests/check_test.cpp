#include "procedure_editor/check/syntaxcheck.h"
#include "procedure_editor/core/tests/typedstep.h"
#include "procedure_editor/core/vocabulary/endkinds.h"

namespace editor {
namespace {

using enum StepKind;

// From the first step on, without the "[Error] Step " in front.
QStringList faultsOf(Procedure procedure)
{
    const bool hasErrors = HasSyntaxErrors(procedure, "Main.000");
    QStringList lines = syntaxCheckMessages(procedure).replaceInStrings("[Error] Step ", "");
    EXPECT_EQ(hasErrors, !lines.isEmpty());
    std::ranges::reverse(lines);
    return lines;
}

struct Case {
    std::vector<Typed> steps;
    QStringList faults;
};

void expectFaults(const std::vector<Case> &cases)
{
    for (const Case &c : cases)
        EXPECT_EQ(faultsOf(typed(c.steps)).join(u'\n'), c.faults.join(u'\n'));
}

Typed timed(Typed step, const QString &time = "::5", int target = 0)
{
    return step.after(time, target).every("::1");
}

TEST(SyntaxCheck, MarksFields)
{
    useSystem(systems::standard);
    systemSettings().UseCAN = 1;
    expectFaults({
        {{resting(), None, resting()},
         {"1, Row 1: GOTO target is not a valid test step", "2: Missing step TYPE"}},
        {{Charge},
         {"1: There must be a MODE for Charge", "1, Row 1: Minimum of 1 END TYPE required for Charge"}},
        {{timed(charging("2.5I").limit(LimitKind::Current, "1"))},
         {"1: Illegal Mode VALUE entered", "1, Row 1: LIMIT cannot be the same as Mode"}},
        {{timed(charging().limit(LimitKind::Voltage, "4").limit(LimitKind::Voltage, ""))},
         {"1, Row 1: LIMIT duplicated in Step", "1, Row 2: There must be a Limit VALUE for Voltage"}},
        {{resting().end(EndKind::Voltage, Oper::Equal, "2.5V")},
         {"1, Row 2: Not a valid End Type OPerator for Voltage", "1, Row 2: Illegal End VALUE for Voltage"}},
        {{resting().end(EndKind::Can, Oper::AtLeast, "1")}, {"1, Row 2: Illegal END TYPE for Rest"}},
        {{resting().report(ReportKind::NoReport).report(ReportKind::Voltage).report(ReportKind::SendEmail)},
         {"1, Row 1: No Report not allowed in step 1",
          "1, Row 2: Must have a VALUE for Voltage Report Type"}},
    });
}

Typed balancing(const QString &volts, const QString &amperes)
{
    return Typed(CellBalance, ModeKind::Cells, "8")
        .limit(LimitKind::Voltage, volts)
        .limit(LimitKind::Current, amperes)
        .after("10::")
        .end(EndKind::SampleTime, Oper::Equal, "::1")
        .end(EndKind::FinishTime, Oper::Equal, "::30")
        .end(EndKind::Tolerance, Oper::Equal, "0.003");
}

Typed taking(const QString &ampHours)
{
    return discharging().end(EndKind::AmpHour, Oper::AtLeast, ampHours);
}

TEST(SyntaxCheck, TellsWhatATesterRefuses)
{
    useSystem(systems::standard);
    expectFaults({
        {{Typed(AcImp, ModeKind::Current, "1")}, {"1: this step TYPE cannot be first step in procedure"}},
        {{timed(resting()), timed(charging("-1"))}, {"2: Illegal Mode VALUE entered"}},
        {{timed(resting()), timed({Discharge, ModeKind::Power, "-10"})}, {"2: Illegal Mode VALUE entered"}},
        {{timed(resting()), timed({DisFunc, ModeKind::Power, "-10|VAR1"})}, {}},
        {{timed(resting()), timed({ChgFunc, ModeKind::Current, "0.5"})}, {"2: Illegal Mode VALUE entered"}},
        {{timed(resting()),
          timed(Typed(ChgFunc, ModeKind::Current, "0.5|0.5").limit(LimitKind::Voltage, "4|"))},
         {"2, Row 1: Illegal Limit VALUE entered for Voltage Limit"}},
        {{timed(resting()), timed({ChgFunc, ModeKind::Current, "0.5|EXTERNAL"})}, {}},
        {{timed(resting()), timed(discharging().limit(LimitKind::Power, "-10"))},
         {"2, Row 1: Illegal Limit VALUE entered for Power Limit"}},
        {{timed(resting()), timed(taking("-2"))}, {"2, Row 1: Illegal End VALUE for Amp Hour"}},
        {{timed(resting()), timed(taking("-2").options(u"4NYN")), timed(taking("-2").options(u"4NNY"))}, {}},
        {{timed(resting()), balancing("4", "0.1")}, {}},
        {{timed(resting()), balancing("0", "0")},
         {"2, Row 1: Illegal Limit VALUE entered for Voltage Limit",
          "2, Row 2: Illegal Limit VALUE entered for Current Limit"}},
    });
    useSystem(systems::type5);
    const Typed steady(Charge, ModeKind::Voltage, "4");
    expectFaults({
        {{timed(Typed(resting()).options(u"ANNN"))}, {"1: Only range 4 is permitted on this system"}},
        {{resting(), timed(steady)}, {"2, Row 1: A voltage MODE needs a current LIMIT on this system"}},
        {{resting(), timed(Typed(Discharge, ModeKind::Power, "4").limit(LimitKind::Resistance, "1"))},
         {"2, Row 1: LIMIT not Allowed for Discharge"}},
    });
    const Typed chamber = Typed(Chamber).end(EndKind::DegreesC, Oper::Equal, "25");
    for (const int system : {systems::type4, systems::type5}) {
        useSystem(system);
        systemSettings().EVtype = 27;
        expectFaults({{{resting(), chamber}, {"2: Not a valid step TYPE"}}});
    }
    useSystem(systems::type6);
    expectFaults({{{resting("::9")}, {"1, Row 1: The first step must last at least 10 sec on this system"}}});
}

TEST(SyntaxCheck, FollowsLoopsAndGotos)
{
    useSystem(systems::standard);
    expectFaults({
        {{Do1, Do2, resting(), looping(Loop1), looping(Loop2)}, {}},
        {{Do1, Do1, looping(Loop1)}, {"2: DO1 cannot be nested inside itself"}},
        {{Do1, resting(), looping(Loop2)}, {"1: DO1 does not have a corresponding Loop1"}},
        {{resting(), looping(Loop3)}, {"2: LOOP3 does not have a mathcing corresponding Do3"}},
        {{resting().after("::1", 3), Do1, resting().after("::1", 5), looping(Loop1, "2", 1)},
         {"1, Row 2: GOTO cannot branch into DO-LOOP", "4, Row 1: After Loop, GOTO next step only."}},
        {{resting().after("::1", 1).end(EndKind::Function, Oper::Colon, "VAR1", 1).after("::1", 136)},
         {"1, Row 2: GOTO must branch to another step",
          "1, Row 4: GOTO Value is outside test procedure tolerances"}},
        {{resting().end(EndKind::Function, Oper::Colon, "VOLT>4.25", 1).asSafetyEnd(),
          charging().after("::5")},
         {"1, Row 2: GOTO must branch to another step"}},
    });

    Procedure procedure = typed({resting()});
    ParseGoto(u"300", procedure.StepInfo[0], 0, 127);
    EXPECT_EQ(faultsOf(procedure), QStringList{"1, Row 1: GOTO Value is outside test procedure tolerances"});
    useSystem(systems::formation);
    expectFaults({{{resting(":1:").after(":1:", 128).after(":1:", 159)}, {}}});
}

TEST(SyntaxCheck, WantsRestsAroundCallsAndTimeBetweenChamberSteps)
{
    useSystem(systems::standard);
    systemSettings().EVtype = 1;
    test::putFile("C:\\Trevik\\Procedur\\Sub.000", "");
    const Typed call = calling(SubRoutine, "Sub"), waveform = calling(ZodeZaro, "Drive");
    const Typed chamber = Typed(Chamber).end(EndKind::DegreesC, Oper::Equal, "25");
    Typed wasRest = Typed(Rest).end(EndKind::DegreesC, Oper::Equal, "25").every("::1");
    wasRest.StepType = Chamber;
    expectFaults({
        {{call, resting()}, {"1: this step TYPE cannot be first step in procedure"}},
        {{resting(), call}, {"2: a REST step must follow this step TYPE"}},
        {{resting("::1"), waveform, Typed(Rest).end(EndKind::Function, Oper::Colon, "stime>3")},
         {"1, Row 1: Both the WaveForm pre step and post step must be longer than 2 sec."}},
        {{resting(), waveform, Typed(Rest).end(EndKind::Voltage, Oper::AtMost, "3", 2)},
         {"3, Row 1: Waveform post step must contain step time end condition or function end with step time "
          "included.",
          "3, Row 1: Cannot jump into Waveform step. Waveform must be entered from preceding step."}},
        {{chamber, resting("::29"), chamber, chamber},
         {"2, Row 1: Must have at least 30 seconds between E-Chamber steps",
          "4: Insert a step of at least 30 seconds between E-Chamber steps"}},
        {{wasRest}, {"1, Row 1: Illegal Report VALUE for Step Time"}},
    });

    Procedure overlong = typed(std::vector(125, resting()));
    overlong.StepInfo[1] = waveform;
    EXPECT_EQ(faultsOf(overlong), QStringList{"126: Illegal step number"});
}

TEST(SyntaxCheck, WantsAPulseEnteredFromItsPreStep)
{
    useSystem(systems::standard);
    const Typed level =
        Typed(PulseDischarge, ModeKind::Current, "1").end(EndKind::TimeHigh, Oper::Equal, "2");
    const QString badEntry =
        ": This step mode must be preceded by a charge or discharge step that is of the same range "
        "and mode as the first level of the pulse. Time ends only.";
    expectFaults({
        {{timed(discharging()), Do1, level, level, looping(Loop1)}, {}},
        {{timed(discharging()), Do1, level, resting(), looping(Loop1)}, {"4: Not a valid step TYPE"}},
        {{Do1, level, looping(Loop1), AdvanceCycle},
         {"2" + badEntry, "3: Time must increment between MLP loops"}},
        {{timed(discharging()).options(u"3NNN"), Do1, level, looping(Loop1)}, {"3" + badEntry}},
        {{timed(discharging()), Do1, level, looping(Loop1), timed(Rest, "::5", 2)},
         {"3" + badEntry, "5, Row 1: GOTO a pulse step is not permitted"}},
    });
}

TEST(SyntaxCheck, RefusesPulsesThatNoTesterStarts)
{
    const auto level = [](const QString &time, const char16_t *options = u"4NNN",
                          StepKind type = PulseDischarge) {
        return Typed(type, ModeKind::Current, "1").end(EndKind::TimeHigh, Oper::Equal, time).options(options);
    };
    const auto pulse = [](std::vector<Typed> levels) {
        levels.insert(levels.begin(), {timed(discharging()), Do1});
        levels.push_back(looping(Loop1));
        return levels;
    };
    const auto twoLevels = [](const QString &milliseconds) {
        return Typed(PulseDischarge, ModeKind::CurrentHigh, "2")
            .limit(LimitKind::CurrentLow, "1")
            .end(EndKind::TimeHigh, Oper::Equal, milliseconds)
            .end(EndKind::TimeLow, Oper::Equal, "9.95");
    };
    const auto counting = [](Typed step, const QString &reports, const QString &interval) {
        return step.report(ReportKind::ReportsPerStep, reports).report(ReportKind::PulsesPerReport, interval);
    };
    const QStringList endless{"2: Without a Report Interval nothing ends this pulse"};
    const Typed shortPulse = Typed(twoLevels("0.5")).limit(LimitKind::PulseMode, "3");
    const Typed toVoltage = Typed(twoLevels("1")).end(EndKind::Voltage, Oper::AtMost, "3");
    useSystem(systems::standard);
    expectFaults({
        {pulse({level("1"), level("0.1"), level("10")}), {}},
        {pulse({level("0.9"), level("0.05"), level("12"), level("0.5")}),
         {"3, Row 1: The first Pulse must be >= 1 mS", "4, Row 1: Minimum Allowable Pulse Width: 100 uS",
          "5, Row 1: Maximum Pulse Width: 10 mS", "6, Row 1: The last Pulse must be >= 1 mS"}},
        {pulse({level("1"), level("2", u"4NNN", PulseCharge), level("20")}),
         {"4: Only Pls Dis is legal", "5, Row 1: Maximum Pulse Width: 10 mS"}},
        {pulse({level("1"), level("0.2", u"3NNN"), level("0.2", u"3NNN"), level("1", u"ANNN")}),
         {"5: Minimum time in a range >= 600 us", "6: Autorange not allowed"}},
        {{timed(discharging()), counting(twoLevels("0.05"), "1", "1")},
         {"2, Row 1: Minimum Allowable Pulse Width: 100 uS"}},
        {{timed(discharging()), twoLevels("1")}, endless},
        {{timed(discharging()), counting(twoLevels("1"), "1", "0")}, endless},
        {{timed(discharging()), toVoltage}, {}},
        {{timed(discharging()), Typed(toVoltage).report(ReportKind::ReportsPerStep, "5")}, endless},
        {{timed(discharging()), shortPulse}, {}},
    });
    useSystem(systems::primaryCell);
    expectFaults({{{timed(discharging()), twoLevels("1")}, {}}});
}

TEST(SyntaxCheck, KnowsThePatternAroundALevelProfile)
{
    const auto profile = [](StepKind type, const char *file, int target) {
        return calling(type, file).end(EndKind::Voltage, Oper::AtLeast, "4.2", target);
    };
    useSystem(systems::standard);
    test::putFile("C:\\Trevik\\EMLP\\Levels.EMLP", "");
    const Typed beside = timed(charging()), emlp = profile(EmlpChg, "Levels", 3);
    expectFaults({
        {{beside, emlp, beside, profile(EmlpChg, "LEVELS", 5), beside}, {}},
        {{beside, emlp, beside, profile(EmlpChg, "Other", 5), beside}, {"4: EMLP name is different"}},
        {{beside, profile(EmlpChg, "Levels", 2), beside}, {"2, Row 1: EMLP cannot go to itself"}},
        {{timed(charging(), "::0.5"), emlp, beside},
         {"1, Row 1: EMLP pre step end time must be larger than 1 sec"}},
        {{beside, emlp, Typed(beside).options(u"4NYN")},
         {"3: Inhibit Amp-Hr and Watt-Hr reset at change of step option must be the same as the EMLP step"}},
        {{beside, profile(EmlpChg, "Levels", 4), beside, timed(discharging()).after("::9", 2)},
         {"4: EMLP voltage post step step type must be the same",
          "4, Row 2: EMLP voltage post step only one end allowed",
          "4, Row 2: No other steps can GOTO EMLP step"}},
    });
    useSystem(systems::nextGeneration);
    expectFaults({{{timed(discharging()), profile(Amlp, "Levels", 3), Typed(beside).options(u"ANNNN")},
                   {"2: AMLP file not found", "3: AMLP autorange not permitted"}}});
}

TEST(SyntaxCheck, CountsWhatStepsAndBoardsHold)
{
    Typed full = charging();
    for (int count = 0; count < 15; ++count)
        full.after(":1:");
    useSystem(systems::formation);
    Procedure crowded = typed({resting(":1:").asSafetyEnd().after(":2:").asSafetyEnd(), full});
    test::Operator user;
    EXPECT_EQ(faultsOf(crowded).first(), "2, Row 15: Unknown END TYPE Error");
    user.willAnswer(platform::Button::No);
    EXPECT_FALSE(HasSyntaxErrors(crowded, {})) << "neither safety end counts in the step that it leads to";
    for (EndSlot &end : crowded.StepInfo[0].Ends)
        end.EndGoto = 2;
    user.willAnswer(platform::Button::No);
    EXPECT_TRUE(HasSyntaxErrors(crowded, {})) << "the file would lack a safety end";

    useSystem(systems::nextGeneration);
    systemSettings().CtrlBoardType = R836;
    const auto voltage = [](Typed step) { return step.end(EndKind::Voltage, Oper::AtLeast, "4"); };
    expectFaults({
        {std::vector(21, full),
         {"Too many end conditions, 315. Maximum 300, exclude AUX, SMB, CAN, DIG, EV, Function."}},
        {{voltage(charging()).after("::0.001")}, {}},
        {{voltage(charging().after("::0.001"))},
         {"1, Row 3: When step time is shorter than 1.5 ms, the step time end must be the last end "
          "condition"}},
        {{charging().after("::0.0004")}, {"1, Row 1: Steps shorter than 500us are not permitted"}},
    });
}

TEST(SyntaxCheck, StopsAtAPauseInFront)
{
    useSystem(systems::standard);
    test::Operator user;
    Procedure procedure = typed({Pause, Charge});
    EXPECT_TRUE(HasSyntaxErrors(procedure, {}));
    EXPECT_EQ(user.seen(), QStringList{"Procedure cannot begin with Pause step. Use Rest step first."});
    EXPECT_TRUE(syntaxCheckMessages(procedure).isEmpty());
}

} // namespace
} // namespace editor
