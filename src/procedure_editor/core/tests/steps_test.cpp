/*
 * Exercises insertion and deletion in a list of steps, and the vocabulary that each tester system
 * offers. The list tests build a procedure with typed(), change its rows, and compare the GOTO
 * texts, set steps, notes or slots that result. The outcome can depend on the system chosen with
 * useSystem(), which fills settings shared by the whole program. Row indexes count from 0, whereas
 * the step numbers in GOTO texts count from 1. The vocabulary tests compare sets of codes written
 * as runs, and look up names and codes in both directions.
 */
#include "procedure_editor/core/steps/clearing.h"
#include "procedure_editor/core/tests/typedstep.h"
#include "procedure_editor/core/values/valuetexts.h"
#include "procedure_editor/core/vocabulary/allowed.h"
#include "procedure_editor/core/vocabulary/endkinds.h"
#include "procedure_editor/core/vocabulary/names.h"

namespace editor {
namespace {

// Reads the slots up to the first empty one, so an end behind a gap would not appear in the text.
QString gotosOf(const TStepInfo &step)
{
    QStringList texts;
    for (int slot = 0; step.Ends[slot].EndType != EndKind::None; ++slot)
        texts.append(GotoText(step, slot));
    return texts.join(u' ');
}

TEST(StepList, RenumbersGotosAndSetStepsButNoTrayAction)
{
    useSystem(systems::formation);
    // After the insertion at index 1, the GOTO 002 stays and so leads to the new step, 003 becomes
    // 004 because its step moved down, and the tray actions 128 and 159 keep their numbers. The
    // set step in "VAR1|2" behaves differently from the GOTO 002: it keeps to the step it named
    // and becomes 3.
    Procedure procedure =
        typed({charging().after(":1:", 2).after(":1:", 3).after(":1:", 128).after(":1:", 159), resting(),
               Typed(StepKind::ChgFunc, ModeKind::Current, "1|VAR1|2")});
    test::must(InsertStepAt(1, procedure));
    EXPECT_EQ(gotosOf(procedure.StepInfo[0]), "002 004 128 159");
    EXPECT_EQ(procedure.StepInfo[3].ModeValue.StringValue, "VAR1|3");
    DeleteStepAt(1, procedure);
    EXPECT_EQ(gotosOf(procedure.StepInfo[0]), "002 003 128 159");
    EXPECT_EQ(procedure.StepInfo[2].ModeValue.StringValue, "VAR1|2");
    EXPECT_TRUE(IsModeValueValid(procedure.StepInfo[2], {}));
    // Removes the very step that the set step names. Another step moves up into number 2, so the
    // value has to turn invalid instead of passing to that one.
    DeleteStepAt(1, procedure); // no other step may get the set point unnoticed
    EXPECT_FALSE(IsModeValueValid(procedure.StepInfo[1], {}));
    // The lost reference must survive saving too, or reopening would make the value valid for the
    // wrong step.
    EXPECT_FALSE(IsModeValueValid(reopened(procedure).StepInfo[1], {}));
}

TEST(StepList, KeepsAStepThatStopsTheChannelByLeadingToItself)
{
    useSystem(systems::standard);
    // Step 2 names itself as its target. Once it has become step 3, a GOTO left at 002 would lead
    // to the new step instead of back to itself.
    Procedure procedure = typed({resting(), charging().end(EndKind::Function, Oper::Colon, "VOLT>4.3", 2)});
    test::must(InsertStepAt(1, procedure));
    EXPECT_EQ(gotosOf(procedure.StepInfo[0]), "002");
    EXPECT_EQ(gotosOf(procedure.StepInfo[2]), "003");
    DeleteStepAt(1, procedure);
    EXPECT_EQ(gotosOf(procedure.StepInfo[1]), "002");
}

TEST(StepList, KeepsTheJumpsToTheEndWhereAStepIsInsertedInFrontOfIt)
{
    useSystem(systems::standard);
    // The End step is number 4 here. The first two steps jump to it and follow it to 005, while
    // the third stands directly before the insertion, so its 004 stays and now means the new step.
    Procedure procedure =
        typed({resting().after("1::", 4).asSafetyEnd(), charging().after("1::", 4), charging().after("1::")});
    test::must(InsertStepAt(3, procedure));
    EXPECT_EQ(gotosOf(procedure.StepInfo[0]), "002 005");
    EXPECT_EQ(gotosOf(procedure.StepInfo[1]), "005");
    EXPECT_EQ(gotosOf(procedure.StepInfo[2]), "004") << "The step directly before leads to the new one.";

    // Both ends lead to step 2, the End step. The ordinary one stays at 002 and reaches the new
    // step; the safety end follows the End step to 003.
    procedure = typed({resting().after("1::").asSafetyEnd()});
    test::must(InsertStepAt(1, procedure));
    EXPECT_EQ(gotosOf(procedure.StepInfo[0]), "002 003") << "A safety end is that of all steps.";
}

TEST(StepList, KeepsANoteBehindTheStepThatItGrades)
{
    Procedure procedure = typed({resting(), charging(), resting()});
    procedure.StepInfo[2].StepNote = "GRADE PROFILE:a.qgf";
    // Gives the size of the list when no step carries a note, which the last check relies on.
    const auto placeOfNote = [&] {
        const auto isNoted = [](const TStepInfo &step) { return !step.StepNote.isEmpty(); };
        return std::ranges::find_if(procedure.StepInfo, isNoted) - procedure.StepInfo.begin();
    };
    useSystem(systems::standard);
    test::must(InsertStepAt(2, procedure));
    EXPECT_EQ(placeOfNote(), 3) << "A note of the step itself moves along.";
    DeleteStepAt(2, procedure);

    useSystem(systems::formation);
    // The graded step is at index 1, so on this system the note stays at index 2, in the row of
    // the new step, while the step that had it moves on to 3.
    test::must(InsertStepAt(2, procedure));
    EXPECT_EQ(placeOfNote(), 2);
    // Neither clearing the row nor deleting it may lose the note: it must be back at index 2,
    // behind the same graded step.
    ClearStep(procedure.StepInfo[2], procedure.StepError[2]);
    DeleteStepAt(2, procedure);
    EXPECT_EQ(placeOfNote(), 2);
    DeleteStepAt(0, procedure);
    EXPECT_EQ(placeOfNote(), 1);
    DeleteStepAt(0, procedure);
    EXPECT_EQ(placeOfNote(), std::ssize(procedure.StepInfo)) << "It goes with the graded step.";
}

TEST(StepList, RefusesAnInsertionThatWouldPushOutAStep)
{
    useSystem(systems::standard);
    // With the End step that typed() adds, 125 rows are filled, and one more still fits.
    Procedure procedure = typed(std::vector(124, resting()));
    EXPECT_TRUE(InsertStepAt(0, procedure));
    DeleteStepAt(0, procedure);
    // A single ZodeZaro step reduces the room, so the same insertion is refused. The End step is
    // then still at index 124, because a refusal must not move any rows.
    procedure.StepInfo[1].StepType = StepKind::ZodeZaro;
    EXPECT_FALSE(InsertStepAt(0, procedure));
    EXPECT_EQ(procedure.StepInfo[124].StepType, StepKind::End);

    useSystem(systems::formation);
    // 126 rests and the End step make 127 steps, so an insertion would give the End step number
    // 128. After one deletion there are 126, and the End step can move to 127.
    procedure = typed(std::vector(126, resting("::10")));
    EXPECT_FALSE(InsertStepAt(0, procedure)) << "No GOTO can lead to step 128: it is a tray action.";
    DeleteStepAt(0, procedure);
    EXPECT_TRUE(InsertStepAt(0, procedure));
}

TEST(StepList, CountsEveryTextAndFlagAsAChange)
{
    useSystem(systems::standard);
    // Each entry alters one field of a freshly built procedure, so a field that the comparison
    // missed could not hide behind another.
    const std::function<void(Procedure &)> changes[] = {
        [](Procedure &p) { p.Description = "new"; },
        [](Procedure &p) { p.StepInfo[0].ModeValue.StringValue = "VOLT"; },
        [](Procedure &p) { p.StepInfo[0].Ends[0].EndTypeStr = "SOC"; },
        [](Procedure &p) { p.StepInfo[0].Ends[0].ChanSafetyEnds = true; },
        [](Procedure &p) { p.StepInfo[0].ManPulseMode = true; },
    };
    for (const auto &change : changes) {
        Procedure procedure = reopened(typed({charging().limit(LimitKind::Voltage, "4.2").after("::5")}));
        // "4,20" is the 4.2 already there in another spelling, and a note of one blank counts as
        // none, so neither may show up as a change.
        ParseLimitValue(u"4,20", procedure.StepInfo[0], 0);
        procedure.StepInfo[0].StepNote = " ";
        EXPECT_FALSE(procedure.ChangesMade());
        change(procedure);
        EXPECT_TRUE(procedure.ChangesMade());
    }
}

TEST(StepList, ClosesGapsWithSignalAndMarks)
{
    TStepInfo step =
        charging().after("::1").after("::2").end(EndKind::Can, Oper::AtLeast, "80").onSignal("SOC");
    TStepError errors;
    // The mark belongs to the third end. When slot 0 is emptied and the gap closed, that end moves
    // to index 1 and its mark has to go with it, leaving slot 2 like a new one.
    errors.GotoErr[2] = 3;
    ClearEnd(step, errors, 0);
    closeGaps(step, errors);
    EXPECT_EQ(step.Ends[1].EndTypeStr, "SOC");
    EXPECT_EQ(errors.GotoErr[1], 3);
    EXPECT_TRUE(step.Ends[2] == EndSlot());
}

TEST(StepList, KnowsTheLevelsOfItsLoops)
{
    using enum StepKind;
    const Steps steps = typed({Rest, Do2, Rest, Do3, Loop3, Loop2}).StepInfo;
    const std::vector<int> levels = StepFont(steps);
    // A row has the level of the innermost open loop, and the Do and Loop rows count as inside:
    // Loop3 still gives 3. The seventh entry is the End step added by typed().
    EXPECT_EQ(std::vector(levels.begin(), levels.begin() + 7), (std::vector{0, 2, 2, 3, 3, 2, 0}));
    // Levels 2 and 3 are in use, which leaves 1 as the lowest. The 0 in the next check means that
    // no level is free.
    EXPECT_EQ(FirstFreeDoLevel(5, steps), 1);
    EXPECT_EQ(FirstFreeDoLevel(3, typed({Do1, Do2, Do3, Do4}).StepInfo), 0);
}

// "0-2 5"
template<typename Code>
std::string listed(CodeSet<Code> set)
{
    // A member without a predecessor opens a run, the last member of a longer run closes it, and
    // those between add nothing: 0, 1, 2 and 5 give "0", then "0-2", then "0-2 5". This needs
    // members() in ascending order.
    QStringList runs;
    for (const Code code : set.members()) {
        if (!set.contains(Code(int(code) - 1)))
            runs.append(QString::number(int(code)));
        else if (!set.contains(Code(int(code) + 1)))
            runs.last() += QString("-%1").arg(int(code));
    }
    return runs.join(u' ').toStdString();
}

TEST(Vocabulary, OffersWhatEachSystemCanRun)
{
    struct Case {
        int system;
        const char *stepsAfterRest, *dischargeLimits, *chargeEnds, *firstRestEnds, *chargeReports;
    };
    constexpr char allReports[] = "0 2-8 10-12 17-18 20-23";
    const Case cases[] = {
        {0, "0-23 25 35-36 38-39 43 46", "0-3", "0-7 9-10 12-13 15-17 28 30 34",
         "0-2 4 6 9-10 12-13 15-17 28 30 34", allReports},
        {1, "0-2 4-5 8-15 17-18 20 23", "0-3", "0-7", "0 2", "0 2"},
        {2, "0-2 4-5 8-15 23", "0-3", "", "", ""},
        {3, "0-5 8-18 20 23-25", "0-3", "0-7 9-10 12-13 15-16 33", "0 2 12-13 15-16", "0 2-8 10-12 20"},
        {4, "0-15 19-20 35 38-39", "0-3", "0-7 9-10 12-13 15-17 30 34", "0 2 9-10 12-13 15-17 28 30 34",
         allReports},
        {5, "0-5 8-15 19-20 35 38-39", "1", "0-7 9-10 12-13 15-17 30 34", "0 2 9-10 12-13 15-17 28 30 34",
         allReports},
        {6, "0-5 8-15 19-20 35 38-39", "0-2", "0-7 9-10 12-13 15-17 30 34", "0", allReports},
        {7, "0-16 19-21 35 38-39 43", "0-2", "0-7 9-10 12-13 15-17 28 30 34",
         "0-2 4 6 9-10 12-13 15-17 28 30 34", allReports},
        {100, "0-6 8-16 20-21 23-25 35 38-39 46", "0-3 15", "0-7 12-13 16-17 34 42-43",
         "0-2 4 6 12-13 16-17 34 42-43", "0 2-8 11-12 17-18 20-25"},
    };
    for (const Case &c : cases) {
        SCOPED_TRACE(c.system);
        useSystem(c.system);
        // Has to come after useSystem(), which replaces the settings as a whole.
        systemSettings().EVtype = systemSettings().FRAType = 1;
        EXPECT_EQ(listed(AllowedStepTypes(1, typed({resting()}).StepInfo)), c.stepsAfterRest);
        EXPECT_EQ(listed(AllowedLimits(StepKind::Discharge, ModeKind::Current, 0)), c.dischargeLimits);
        EXPECT_EQ(listed(AllowedEndTypes(1, StepKind::Charge)), c.chargeEnds);
        EXPECT_EQ(listed(AllowedEndTypes(0, StepKind::Rest)), c.firstRestEnds);
        EXPECT_EQ(listed(AllowedReports(StepKind::Charge)), c.chargeReports);
    }
    // Still runs under system 100, the last of the table. After a rest that reports nothing, only
    // one of the two types in the mask may be left.
    const StepKinds afterSilentRest =
        AllowedStepTypes(1, typed({resting().report(ReportKind::NoReport)}).StepInfo);
    EXPECT_EQ(listed(afterSilentRest & StepKinds{StepKind::SubRoutine, StepKind::ZodeZaro}), "35");
}

TEST(Vocabulary, NamesAndCodesLeadBackToTheirMember)
{
    useSystem(systems::standard);
    EXPECT_EQ(StepTypeToCode(StepKind::Pause), " Pause  ");
    EXPECT_EQ(EndTypeFromCode(EndTypeToCode(EndKind::PeriodicI2cOption)), EndKind::PeriodicI2cOption);
    EXPECT_EQ(ModeFromCode(u"RptCnt"), ModeKind::Activate);
    EXPECT_EQ(ModeFromCode(u"Address"), ModeKind::None);
    EXPECT_EQ(LimitFromCode(u"  CAN   "), LimitKind::Can);
    // The shown name is unknown on the standard system, although the code T_NTC is understood
    // there.
    EXPECT_EQ(EndTypeIndex(u"Temp NTC"), EndKind::None);
    EXPECT_EQ(EndTypeFromCode(u"T_NTC"), EndKind::TempNtc);
    useSystem(systems::nextGeneration);
    EXPECT_EQ(EndTypeIndex(u"Temp NTC"), EndKind::TempNtc);
}

} // namespace
} // namespace editor
