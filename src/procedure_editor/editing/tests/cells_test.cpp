#include "procedure_editor/check/marks.h"
#include "procedure_editor/check/syntaxcheck.h"
#include "procedure_editor/core/tests/typedstep.h"
#include "procedure_editor/core/values/valuetexts.h"
#include "procedure_editor/core/vocabulary/endkinds.h"
#include "procedure_editor/editing/copiedcells.h"
#include "procedure_editor/editing/formation.h"
#include "procedure_editor/editing/movedgotos.h"
#include "procedure_editor/editing/special/smbsteps.h"
#include "procedure_editor/editing/steptype.h"
#include "procedure_editor/editing/tests/typist.h"

using namespace editor;
using namespace test;
using testing::ElementsAre;

namespace {

struct Cells : testing::Test {
    Cells()
    {
        installSystem();
        procedure = cycling();
    }

    CopiedCells copy(CellPlace from, CellPlace to) const
    {
        const GridLayout layout(procedure.StepInfo);
        return CopyGrid(procedure, QRect(QPoint(int(from.column), layout.rowOf(from)),
                                         QPoint(int(to.column), layout.rowOf(to))));
    }

    Procedure procedure;
};

TEST_F(Cells, ChoicesBringTheirDefaultsAndGiveAProcedureThatPassesTheCheck)
{
    EXPECT_THAT(
        rowsOf(procedure, 3),
        ElementsAre("Charge|Current|0.5C|Voltage|4.2|Current|<=|0.05|004|Step Time|00:01:00|ANNN|CC-CV",
                    "|||||Step Time|=|03:00:00|006|Voltage|0.01"));
    EXPECT_THAT(rowsOf(procedure, 5), ElementsAre("Loop1|||||Loop Count|=|100|006"));
    EXPECT_FALSE(HasSyntaxErrors(procedure, {}));

    const GridLayout layout(procedure.StepInfo);
    EXPECT_EQ(layout.rowOf({3}) - layout.rowOf({2}), 3);
    EXPECT_EQ(layout.placeAt(layout.rows() - 1, Column::Step).step, 6); // for a new step
    EXPECT_EQ(countEntries(procedure.StepInfo, 5).ends, 5);
    EXPECT_EQ(countEntries(procedure.StepInfo, 2, 0).reports, 2);
}

TEST_F(Cells, ListsOfferOnlyWhatFitsThePlace)
{
    const auto choices = [&](int step, int slot, Column column) {
        return choicesFor(procedure.StepInfo, {step - 1, slot, column});
    };
    EXPECT_THAT(choices(3, 1, Column::Limit), ElementsAre("Power"));
    EXPECT_THAT(choices(3, 2, Column::Limit), ElementsAre());
    EXPECT_FALSE(choices(1, 0, Column::ReportType).contains("No Report"));
    EXPECT_TRUE(choices(3, 0, Column::ReportType).contains("No Report"));
    EXPECT_FALSE(choices(3, 1, Column::ReportType).contains("No Report"));
    enter(procedure, 4, "No Report", 0, Column::ReportType);
    EXPECT_THAT(choices(4, 1, Column::ReportType), ElementsAre());

    EXPECT_TRUE(storeOnlyChoice(procedure, {4, 0, Column::EndType}));
    enter(procedure, 6, "E-Chamber");
    EXPECT_THAT(choices(6, 1, Column::EndType), ElementsAre("Proceed"));
    EXPECT_FALSE(storeOnlyChoice(procedure, {5, 1, Column::EndType})) << "nobody would wait";
    enter(procedure, 6, "Proceed", 1, Column::EndType);
    EXPECT_TRUE(storeOnlyChoice(procedure, {5, 1, Column::EndOp}));
    EXPECT_THAT(rowsOf(procedure, 6), ElementsAre("E-Chamber|||||Degrees C|=||007", "|||||Proceed|n/a||007"));
    EXPECT_EQ(procedure.StepInfo[5].Ends[1].EndParam, plainValue);
}

TEST_F(Cells, WhatComesWithAnEndPassesTheCheck)
{
    using enum StepKind;
    for (const StepKind type : {Charge, Rest, ZodeZaro, EmlpChg, EmlpDis, Chamber, Loop1}) {
        const Procedure before = typed({resting(), Typed(type)});
        for (const QString &end : choicesFor(before.StepInfo, {1, 0, Column::EndType})) {
            Procedure changed = before;
            must(UpdateComboChange(changed, {1, 0, Column::EndType}, end));
            HasSyntaxErrors(changed, {});
            const EndSlot &slot = changed.StepInfo[1].Ends[0];
            const TStepError &marks = changed.StepError[1];
            EXPECT_FALSE((slot.EndOp != Oper::None && marks.EndOpErr[0])
                         || (slot.EndParam != noValue && marks.EndValueErr[0]))
                << int(type) << ' ' << end.toStdString();
        }
    }
    enter(procedure, 6, "E-Chamber|||||Degrees C||25");
    enter(procedure, 6, "Proceed", 1, Column::EndType);
    EndAsLastStep(procedure.StepInfo);
    EXPECT_FALSE(HasSyntaxErrors(procedure, {})) << syntaxCheckMessages(procedure).join(u' ').toStdString();
}

TEST_F(Cells, ANewTypeDropsWhatItDoesNotAllowAndClosesTheGaps)
{
    enter(procedure, 3, "Rest");
    EXPECT_THAT(rowsOf(procedure, 3),
                ElementsAre("Rest|||||Step Time|=|03:00:00|006|Step Time|00:01:00|ANNN|CC-CV",
                            "|||||||||Voltage|0.01"));
    // No tester runs these in automatic range.
    enter(procedure, 3, "Scan");
    enter(procedure, 4, "Dis Func");
    EXPECT_EQ(procedure.StepInfo[2].Options.text(), "4NNN");
    EXPECT_EQ(procedure.StepInfo[3].Options.text(), "4NNN");
}

TEST_F(Cells, AStepThatIsTurnedRoundNeedsANewVoltageEnd)
{
    enter(procedure, 4, "Dis Func");
    EXPECT_EQ(procedure.StepInfo[3].Ends[0].EndOp, Oper::AtMost);
    enter(procedure, 4, "Charge|Current|1");
    EXPECT_TRUE(HasSyntaxErrors(procedure, {})) << "nothing would end it";
    enter(procedure, 4, ">=|4.2", 0, Column::EndOp);
    EXPECT_FALSE(HasSyntaxErrors(procedure, {}));
    enter(procedure, 4, "<pk|0.01", 0, Column::EndOp);
    enter(procedure, 4, "Discharge");
    EXPECT_TRUE(HasSyntaxErrors(procedure, {}));
    procedure.StepInfo[3] = resting()
                                .end(EndKind::Thermocouple, Oper::AtMost, "1 / 25", 5)
                                .end(EndKind::Voltage, Oper::AtLeast, "3", 5);
    enter(procedure, 4, "Charge|Current|1");
    EXPECT_EQ(procedure.StepInfo[3].Ends[1].EndOp, Oper::None) << "It begins as cool as the rest ended.";
    EXPECT_EQ(procedure.StepInfo[3].Ends[2].EndOp, Oper::None) << "The cell has recovered to that.";

    procedure = cycling();
    must(PasteGrid(procedure, {3, 0, Column::Type}, copy({2, 0, Column::Type}, {2, 0, Column::ModeValue})));
    EXPECT_TRUE(HasSyntaxErrors(procedure, {})) << "a pasted charge";

    procedure = cycling();
    must(PasteGrid(procedure, {2, 0, Column::Type}, copy({3, 0, Column::Type}, {3, 0, Column::ModeValue})));
    EXPECT_TRUE(rowsOf(procedure, 3)[0].startsWith("Discharge|Current|1.0|Voltage||"));

    for (const Column last : {Column::ModeValue, Column::LimitValue}) {
        procedure = cycling();
        procedure.StepInfo[3] = {};
        enter(procedure, 4, "Charge|Voltage|4.1|||Current|<=|0.1");
        must(PasteGrid(procedure, {3, 0, Column::Mode}, copy({2, 0, Column::Mode}, {2, 0, last})));
        EXPECT_EQ(procedure.StepInfo[3].Ends[0].EndOp, Oper::AtMost)
            << "It falls behind a limit, which may be to come.";
    }

    procedure = cycling();
    must(PasteGrid(procedure, {6, 0, Column::EndType}, copy({3, 0, Column::EndType}, {3, 0, Column::Goto})));
    enter(procedure, 7, "Discharge");
    EXPECT_TRUE(rowsOf(procedure, 7)[0].startsWith("Discharge|||||Voltage|<=|2.75"))
        << "They were there first.";
}

TEST_F(Cells, AnotherTypeOfEndKeepsOnlyAnOperatorThatLeadsToIt)
{
    struct Case {
        const char *step, *type;
        Oper kept;
    };
    const char charge[] = "Charge|Current|1|||Voltage|>=|4.2";
    const char fullCharge[] = "Charge|Current|1|Voltage|4.2|Current|<=|0.05";
    for (const Case &c : {Case{charge, "Current", Oper::None},
                          {charge, "Amp Hour", Oper::AtLeast},
                          {charge, "Thermocouple", Oper::AtLeast},
                          {fullCharge, "Voltage", Oper::None},
                          {fullCharge, "Amp Hour", Oper::None},
                          {fullCharge, "Power", Oper::AtMost},
                          {"Charge|Current|1|Voltage|4.2|Voltage|<pk|0.01", "Current", Oper::None},
                          {"Discharge|Current|1|||Voltage|<=|2.7", "Thermocouple", Oper::None},
                          {"Rest|||||Voltage|<=|4.1", "Thermocouple", Oper::AtMost}}) {
        procedure.StepInfo[3] = {};
        enter(procedure, 4, c.step);
        enter(procedure, 4, c.type, 0, Column::EndType);
        EXPECT_EQ(procedure.StepInfo[3].Ends[0].EndOp, c.kept) << c.step << " to " << c.type;
    }
}

TEST_F(Cells, AStepThatGetsItsOldTypeAgainIsWhatItWas)
{
    const QStringList charge = rowsOf(procedure, 3);
    const auto retyped = [&](const char *mistake, const char *edit = "") {
        Procedure edited = procedure;
        enter(edited, 3, mistake);
        markMovedGotos(procedure, edited);
        enter(edited, 3, edit, 0, Column::EndValue);
        enter(edited, 3, "Charge");
        return rowsOf(edited, 3);
    };
    for (const char *mistake : {"Rest", "Discharge", "End"})
        EXPECT_EQ(retyped(mistake), charge) << mistake;
    EXPECT_NE(retyped("Rest", "::10"), charge) << "The Rest was meant.";

    enter(procedure, 3, "Rest");
    enter(procedure, 4, "Rest"); // where it was meant
    enter(procedure, 3, "Discharge");
    enter(procedure, 3, "Charge");
    EXPECT_EQ(rowsOf(procedure, 3), charge);
    enter(procedure, 3, "Rest");
    must(InsertStepAt(3, procedure));
    enter(procedure, 3, "Charge");
    EXPECT_NE(rowsOf(procedure, 3), charge) << "Its GOTOs would lead to other steps.";
}

TEST_F(Cells, AStepThatGetsItsOldTypeAgainFollowsTheEnd)
{
    procedure = typed({resting(), charging()
                                      .limit(LimitKind::Voltage, "4.2")
                                      .after("1::")
                                      .end(EndKind::Voltage, Oper::AtLeast, "4.3")});
    for (const auto &[step, type] : {std::pair(2, "Rest"), {3, "Discharge"}, {4, "End"}, {2, "Charge"}}) {
        const Procedure before = procedure;
        enter(procedure, step, type);
        markMovedGotos(before, procedure);
    }
    EXPECT_EQ(GotoText(procedure.StepInfo[1], 0), "003");
    EXPECT_EQ(GotoText(procedure.StepInfo[1], 1), "004");
}

TEST_F(Cells, AStepThatIsNoFunctionAnyMoreHasTheUsualRangeAgain)
{
    struct Case {
        int system;
        const char *options, *next, *expected;
    };
    for (const Case &c : {Case{systems::standard, "4YNN", "Charge", "AYNN"},
                          {systems::standard, "2NNN", "Charge", "2NNN"},
                          {systems::standard, "4NNN", "Scan", "4NNN"},
                          {systems::standard, "4NNN", "External Pulse Charge", "1NNN"},
                          {systems::type5, "4NNN", "Charge", "4NNN"}}) {
        installSystem(c.system);
        enter(procedure, 4, "Chg Func");
        procedure.StepInfo[3].Options = StepOptions::fromText(QString(c.options));
        enter(procedure, 4, c.next);
        EXPECT_EQ(procedure.StepInfo[3].Options.text(), c.expected) << c.next;
    }
}

TEST_F(Cells, EveryEndAndReportOnOfferHasAWayToItsValueAndNeedsOne)
{
    const auto expectIncomplete = [](Procedure &changed, Column value, const QString &name) {
        EXPECT_NE(editorFor(changed.StepInfo, {3, 1, value}), CellEditor::None) << name.toStdString();
        EXPECT_TRUE(HasSyntaxErrors(changed, {})) << name.toStdString();
    };
    for (const QString &end : choicesFor(procedure.StepInfo, {3, 1, Column::EndType})) {
        Procedure changed = procedure;
        enter(changed, 4, end, 1, Column::EndType);
        must(UpdateComboChange(changed, {3, 1, Column::EndOp},
                               choicesFor(changed.StepInfo, {3, 1, Column::EndOp}).at(0)));
        expectIncomplete(changed, Column::EndValue, end);
    }
    for (const QString &report : choicesFor(procedure.StepInfo, {3, 1, Column::ReportType})) {
        Procedure changed = procedure;
        enter(changed, 4, report, 1, Column::ReportType);
        if (report != u"Send email")
            expectIncomplete(changed, Column::ReportValue, report);
    }
    enter(procedure, 4, "Set Variable", 0, Column::ReportType); // in place of a voltage
    EXPECT_TRUE(HasSyntaxErrors(procedure, {}));
}

TEST_F(Cells, ANumberIsNotKeptForAnotherQuantity)
{
    enter(procedure, 4, "Charge|Voltage|4.2|Current|1");
    const auto valuesAfter = [&](Column column, const char *choice) {
        Procedure edited = procedure;
        enter(edited, 4, choice, 0, column);
        return shownText(edited.StepInfo, {3, 0, Column::ModeValue}) + u'|'
               + shownText(edited.StepInfo, {3, 0, Column::LimitValue});
    };
    EXPECT_EQ(valuesAfter(Column::Mode, "Current"), "|1.0") << "It would charge with 4.2 A.";
    EXPECT_EQ(valuesAfter(Column::Limit, "Power"), "4.2|");
    EXPECT_EQ(valuesAfter(Column::Mode, "Voltage"), "4.2|1.0");
    enter(procedure, 4, "Current", 0, Column::Mode);
    enter(procedure, 4, "Power", 0, Column::Limit);
    EXPECT_EQ(valuesAfter(Column::Mode, "Voltage"), "4.2|") << "put right";
    enter(procedure, 4, "Voltage", 0, Column::Mode);
    EXPECT_EQ(valuesAfter(Column::Limit, "Current"), "4.2|1.0");

    must(PasteGrid(procedure, {3, 0, Column::Mode}, copy({2, 0, Column::Mode}, {2, 0, Column::Mode})));
    EXPECT_EQ(procedure.StepInfo[3].ModeParam, noValue);

    enter(procedure, 4, "Charge|Current|1|Voltage|4.2");
    enter(procedure, 4, "Voltage", 0, Column::Mode);
    enter(procedure, 4, "Power", 0, Column::Limit);
    enter(procedure, 4, "Rest|||||Step Time||:10:");
    enter(procedure, 4, "Charge|Current||Voltage");
    EXPECT_EQ(valuesAfter(Column::EndType, "Step Time"), "|") << "That charge is gone.";
}

TEST_F(Cells, APastedActionLeavesAnSmbRefreshComplete)
{
    for (const int index : {2, 3}) {
        enter(procedure, index + 1, "SMB Refresh");
        SmbRefresh{.deactivate = index == 2}.storeIn(procedure.StepInfo[index], index);
    }
    must(PasteGrid(procedure, {3, 0, Column::Mode}, copy({2, 0, Column::Mode}, {2, 0, Column::Mode})));
    EXPECT_FALSE(HasSyntaxErrors(procedure, {})) << syntaxCheckMessages(procedure).join(u' ').toStdString();
}

TEST_F(Cells, AValueOfAnotherFormIsNotMisread)
{
    enter(procedure, 4, "Aux Volt", 0, Column::EndType); // both in place of a voltage
    enter(procedure, 4, "Aux Volt", 0, Column::ReportType);
    EXPECT_TRUE(HasSyntaxErrors(procedure, {}));
    const TStepError &errors = procedure.StepError[3];
    EXPECT_TRUE(errors.EndValueErr[0] && errors.RptValueErr[0]);

    enter(procedure, 3, "Voltage", 0, Column::ReportType); // in place of a time
    EXPECT_EQ(procedure.StepInfo[2].Reports[0].RptParam, noValue);

    struct Case {
        EndKind type;
        Column column;
        const char *choice;
    };
    EndSlot &end = procedure.StepInfo[3].Ends[0];
    for (const Case &c : {Case{EndKind::SmbVal, Column::EndType, "Aux Volt"},
                          {EndKind::SmbVal, Column::EndOp, "="},
                          {EndKind::StepTime, Column::EndType, "Voltage"},
                          {EndKind::IoIn, Column::EndType, "Voltage"}}) {
        end = {.EndType = c.type, .EndOp = Oper::AtLeast, .EndAuxSMB = 5645, .EndParam = plainValue};
        enter(procedure, 4, c.choice, 0, c.column);
        EXPECT_EQ(std::pair(int(end.EndAuxSMB), end.EndParam), std::pair(0, noValue)) << c.choice;
    }
    end = {.EndType = EndKind::Proceed, .EndParam = plainValue};
    must(UpdateComboChange(procedure, {3, 0, Column::EndType}, "Digital OUT")); // as in a chamber's step
    EXPECT_EQ(end.EndParam, noValue);
}

TEST_F(Cells, OnlyASlopeTurnsWithItsOperator)
{
    const auto value = [&] { return procedure.StepInfo[3].Ends[0].EndValue.Value; };
    const auto valueAfter = [&](const char *oper) {
        enter(procedure, 4, oper, 0, Column::EndOp);
        return value();
    };
    enter(procedure, 4, "+d1|0.01 / 5", 0, Column::EndOp);
    EXPECT_EQ(valueAfter("<d1"), -0.01f);
    const CellPlace cell{3, 0, Column::EndValue};
    const CopiedCells fall = copy(cell, cell);
    EXPECT_EQ(valueAfter("-d1"), 0.01f);
    must(PasteGrid(procedure, cell, fall));
    EXPECT_EQ(value(), 0.01f);

    enter(procedure, 4, ">=|4.2", 0, Column::EndOp);
    EXPECT_EQ(valueAfter("<d1"), 4.2f) << "a voltage";
}

TEST_F(Cells, APastedPulseKeepsWhatHasNoCell)
{
    TStepInfo &pulse = procedure.StepInfo[3] = {.StepType = StepKind::PulseCharge, .ManPulseMode = true};
    for (int slot = 0; const LimitKind limit : {LimitKind::CurrentLow, LimitKind::PulseMode,
                                                LimitKind::MinorTick, LimitKind::BoardSpeed})
        pulse.Limits[slot++] = {.Limit = limit, .LimitValue = 2, .LimitParam = plainValue};
    must(PasteGrid(procedure, {6, 0, Column::Type}, copy({3, 0, Column::Type}, {3, 1, Column::Note})));
    EXPECT_TRUE(procedure.StepInfo[6] == procedure.StepInfo[3]);
}

TEST_F(Cells, AnEditedPulseIsShownAsItsFileHoldsIt)
{
    Typed pulse(StepKind::PulseCharge, ModeKind::CurrentHigh, "2");
    pulse.limit(LimitKind::CurrentLow, "1")
        .end(EndKind::TimeHigh, Oper::Equal, "20", 5)
        .end(EndKind::TimeLow, Oper::Equal, "80", 5)
        .end(EndKind::Voltage, Oper::AtLeast, "3", 5)
        .report(ReportKind::ReportsPerStep, "10")
        .report(ReportKind::PulsesPerReport, "5");
    procedure.StepInfo[3] = pulse;
    enter(procedure, 4, "Pulse Discharge");
    must(ClearCell(procedure, {3, 0, Column::ReportType}));
    EXPECT_EQ(procedure.StepInfo[3].Ends[2].EndOp, Oper::AtMost);
    EXPECT_EQ(rowsOf(procedure, 4), rowsOf(reopened(procedure), 4));

    const QByteArray file = saved(procedure);
    for (const Column empty : {Column::Limit, Column::LimitValue})
        must(ClearCell(procedure, {3, 0, empty}));
    EXPECT_EQ(saved(procedure), file);
}

TEST_F(Cells, ASubRoutineGetsItsRestOrIsRefused)
{
    enter(procedure, 2, "Sub-Routine");
    EXPECT_THAT(rowsOf(procedure, 3),
                ElementsAre("Rest|||||Step Time|=|00:00:05|004|Step Time|00:00:01|ANNN"));
    EXPECT_EQ(procedure.StepInfo[3].Ends[1].EndGoto, 6);
    enter(procedure, 2, "ZodeZaro");
    EXPECT_EQ(ProcedureSteps(procedure.StepInfo), 6);

    Procedure full;
    std::ranges::fill(full.StepInfo, procedure.StepInfo[3]);
    const Steps before = full.StepInfo;
    EXPECT_FALSE(setStepType(full, 5, StepKind::SubRoutine));
    EXPECT_FALSE(setStepType(full, 127, StepKind::SubRoutine));
    full.StepInfo[6].StepType = StepKind::Rest;
    EXPECT_FALSE(setStepType(full, 5, StepKind::ZodeZaro)); // steps 126 to 128 would be lost
    full.StepInfo[6] = before[6];
    EXPECT_TRUE(full.StepInfo == before);
}

TEST_F(Cells, ARefusedTextStaysInItsCellUntilItIsCorrected)
{
    const CellPlace value{3, 0, Column::EndValue}, jump{0, 0, Column::Goto};
    EXPECT_EQ(IsValidEntry(procedure, value, "2.5V").error(),
              "[Error]: Value in step 4 (Column: 9, Row: 1) is not a valid for Voltage");
    EXPECT_EQ(shownText(procedure.StepInfo, value), "2.5V");
    EXPECT_TRUE(CellHasError(procedure.StepError[3], 0, Column::EndValue));
    must(IsValidEntry(procedure, value, "2,5"));
    must(IsValidEntry(procedure, value, " "));
    EXPECT_EQ(shownText(procedure.StepInfo, value), "2.5");
    EXPECT_FALSE(CellHasError(procedure.StepError[3], 0, Column::EndValue));

    EXPECT_FALSE(IsValidEntry(procedure, jump, "145"));
    EXPECT_TRUE(HasSyntaxErrors(procedure, {}));
    systemSettings().SystemType = systems::formation;
    must(IsValidEntry(procedure, jump, "145"));
    EXPECT_EQ(shownText(procedure.StepInfo, jump), "145");
}

TEST_F(Cells, AResistanceThatMayPartThousandsIsRefused)
{
    enter(procedure, 4, "Discharge|Resistance|500");
    const CellPlace value{3, 0, Column::ModeValue};
    EXPECT_EQ(IsValidEntry(procedure, value, "2,500").error(),
              "\"2,500\" may be 2.5 or 2500 ohms. Type one of these.");
    EXPECT_TRUE(HasSyntaxErrors(procedure, {}));
    must(IsValidEntry(procedure, value, "2,5"));
    EXPECT_FALSE(HasSyntaxErrors(procedure, {}));
}

TEST_F(Cells, ClearingAnEntryMovesTheNextOneUp)
{
    must(ClearCell(procedure, {2, 0, Column::EndType}));
    must(ClearCell(procedure, {2, 0, Column::ReportType}));
    must(ClearCell(procedure, {2, 0, Column::LimitValue}));
    EXPECT_THAT(rowsOf(procedure, 3),
                ElementsAre("Charge|Current|0.5C|Voltage||Step Time|=|03:00:00|006|Voltage|0.01|ANNN|CC-CV"));
    EXPECT_FALSE(ClearCell(procedure, {2, 0, Column::Step}));
}

TEST_F(Cells, AGotoThatNoLongerLeadsToItsStepIsNamed)
{
    const auto movedBy = [&](const std::function<void(Procedure &)> &edit) {
        const Procedure before = procedure;
        edit(procedure);
        const QStringList moved = markMovedGotos(before, procedure);
        EXPECT_EQ(procedure.StepError[2].GotoErr[1], moved.isEmpty() ? 0 : mark::jump::Moved);
        procedure = before;
        return moved;
    };
    const auto inserting = [](int step) { return [step](Procedure &p) { must(InsertStepAt(step - 1, p)); }; };
    const auto deleting = [](int step) { return [step](Procedure &p) { DeleteStepAt(step - 1, p); }; };
    const auto typing = [](int step, const char *cells) {
        return [=](Procedure &p) { enter(p, step, cells); };
    };
    enter(procedure, 3, "4", 1, Column::Goto);
    EXPECT_THAT(movedBy(inserting(2)), ElementsAre());
    EXPECT_THAT(movedBy(inserting(4)), ElementsAre()) << "The step directly before just goes on.";
    enter(procedure, 3, "5", 1, Column::Goto);
    EXPECT_THAT(movedBy(inserting(5)), ElementsAre("Step 3, Row 2 (now to step 5)"));
    EXPECT_THAT(movedBy(deleting(5)), ElementsAre("Step 3, Row 2 (now to step 5)"));
    EXPECT_THAT(movedBy(typing(5, "Charge")), ElementsAre());

    enter(procedure, 3, "6", 1, Column::Goto);
    EXPECT_THAT(movedBy(inserting(6)), ElementsAre()) << "It still ends the test.";
    EXPECT_THAT(movedBy([](Procedure &p) { must(setStepType(p, 4, StepKind::SubRoutine)); }), ElementsAre())
        << "The Rest that comes behind it goes in front of the end.";
    EXPECT_THAT(movedBy([](Procedure &p) { enter(p, 3, "5", 1, Column::Goto); }), ElementsAre());
}

TEST_F(Cells, OfSeveralWaysToTheEndOnlyThoseAreNamedThatMayHaveStoppedTheTest)
{
    const Typed charge =
        charging().limit(LimitKind::Voltage, "4.2").end(EndKind::Current, Oper::AtMost, "0.1");
    const auto namedIn = [&](const Typed &step) {
        procedure = typed({resting(), step});
        const Procedure before = procedure;
        enter(procedure, 3, "Rest");
        return markMovedGotos(before, procedure);
    };
    EXPECT_THAT(namedIn(Typed(charge).after("5::")), ElementsAre());
    EXPECT_THAT(namedIn(discharging().end(EndKind::Voltage, Oper::AtMost, "3").after("5::")), ElementsAre());
    EXPECT_THAT(namedIn(charging().end(EndKind::Voltage, Oper::BelowPeak, "0.01").after("1::")),
                ElementsAre());
    EXPECT_THAT(namedIn(Typed(charge).end(EndKind::Thermocouple, Oper::AtLeast, "1 / 45")),
                ElementsAre("Step 2, Row 2 (now to step 3)"));
}

TEST_F(Cells, AGotoStaysWithTheEndWhereThatIsWrittenOver)
{
    const auto gotoAfter = [&](const std::function<void(Procedure &)> &edit) {
        Procedure edited = procedure;
        edit(edited);
        EXPECT_THAT(markMovedGotos(procedure, edited), ElementsAre());
        return GotoText(edited.StepInfo[2], 1);
    };
    EXPECT_EQ(gotoAfter([](Procedure &p) { enter(p, 6, "Charge"); }), "007");
    const CopiedCells two = copy({2, 0, Column::Type}, {3, 0, Column::Note});
    EXPECT_EQ(gotoAfter([&](Procedure &p) { must(PasteGrid(p, {5, 0, Column::Type}, two)); }), "008");
    for (const bool deletes : {true, false}) {
        const Procedure before = procedure;
        if (deletes)
            DeleteStepAt(5, procedure);
        else
            must(ClearCell(procedure, {5, 0, Column::Type}));
        EXPECT_THAT(markMovedGotos(before, procedure), ElementsAre());
        EXPECT_EQ(gotoAfter([](Procedure &p) { enter(p, 6, "Charge"); }), "007") << deletes;
        procedure = before;
    }
}

TEST_F(Cells, AGotoStaysWithItsStepWhereAnEndIsWrittenOverThatByMistake)
{
    enter(procedure, 3, "5", 1, Column::Goto);
    const auto movedBy = [&](const char *type) {
        const Procedure before = procedure;
        enter(procedure, 5, type);
        return markMovedGotos(before, procedure);
    };
    EXPECT_THAT(movedBy("End"), ElementsAre());
    EXPECT_THAT(movedBy("Rest"), ElementsAre("Step 3, Row 2 (now to step 5)")) << "unless that End was meant";
}

TEST_F(Cells, AStepThatCanOnlyGoOnIsNotNamedForIt)
{
    const std::array steps{Typed(StepKind::Chamber)
                               .end(EndKind::DegreesC, Oper::Equal, "25")
                               .end(EndKind::Proceed, Oper::None, ""),
                           Typed(StepKind::PulseCharge)
                               .end(EndKind::TimeHigh, Oper::Equal, "20")
                               .end(EndKind::TimeLow, Oper::Equal, "80")};
    for (const Typed &step : steps) {
        procedure = typed({resting(), step});
        const Procedure before = procedure;
        must(InsertStepAt(2, procedure));
        EXPECT_THAT(markMovedGotos(before, procedure), ElementsAre());
    }
}

TEST_F(Cells, TheStepBeforeTheEndGoesOnButNotByAVoltageBeyondItsOwn)
{
    for (const Typed &step : {charging().limit(LimitKind::Voltage, "4.2").after("1::"),
                              charging().end(EndKind::Voltage, Oper::AtLeast, "4.2")}) {
        procedure = typed({resting(), Typed(step).end(EndKind::Voltage, Oper::AtLeast, "4.3")});
        const Procedure before = procedure;
        must(InsertStepAt(2, procedure));
        EXPECT_THAT(markMovedGotos(before, procedure), ElementsAre());
        EXPECT_EQ(GotoText(procedure.StepInfo[1], 0), "003");
        EXPECT_EQ(GotoText(procedure.StepInfo[1], 1), "004");
    }
}

TEST_F(Cells, PastedStepsGoOnToTheirOwnNextSteps)
{
    const CopiedCells block = copy({2, 0, Column::Type}, {3, 0, Column::Note});
    EXPECT_EQ(block.lines.size(), 4);
    must(PasteGrid(procedure, {6, 0, Column::Type}, block));
    EXPECT_EQ(rowsOf(procedure, 7), rowsOf(procedure, 3).replaceInStrings("004", "008"));
    EXPECT_EQ(rowsOf(procedure, 8), rowsOf(procedure, 4).replaceInStrings("005", "009"));

    EXPECT_FALSE(PasteGrid(procedure, {127, 0, Column::Type}, block));
    EXPECT_THAT(PasteGrid(procedure, {6, 0, Column::Mode}, block).error().toStdString(),
                testing::HasSubstr("starts on the Step Type column"));
}

TEST_F(Cells, AWholeStepReplacesTheOneOverWhichItIsPasted)
{
    must(PasteGrid(procedure, {2, 0, Column::Type}, copy({3, 0, Column::Type}, {3, 0, Column::Options})));
    EXPECT_THAT(rowsOf(procedure, 3),
                ElementsAre("Discharge|Current|1.0|||Voltage|<=|2.75|004|Voltage|0.01|ANNN|CC-CV"));

    const GridLayout layout(procedure.StepInfo);
    const QRect toTheBottom(QPoint(0, layout.rowOf({5})), QPoint(0, layout.rows() - 1));
    must(PasteGrid(procedure, {1, 0, Column::Type},
                   CopyGrid(procedure, wholeSteps(procedure.StepInfo, toTheBottom))));
    EXPECT_TRUE(rowsOf(procedure, 3)[0].startsWith("Discharge")) << "The blank line is no step.";
}

TEST_F(Cells, PastedStepsLeadToTheCopiedTargetsWhereverThoseStandNow)
{
    procedure.StepInfo[3] = Typed(StepKind::ChgFunc, ModeKind::Current, "1|VAR1|5")
                                .end(EndKind::Voltage, Oper::AtLeast, "4.2", 5)
                                .end(EndKind::Voltage, Oper::AtLeast, "4.3", 6)
                                .end(EndKind::Function, Oper::Colon, "VOLT>4.4", 4);
    const CopiedCells block = copy({3, 0, Column::Type}, {3, 2, Column::Note});
    const auto pasteAsFirst = [&](Procedure &into) {
        must(PasteGrid(into, {0, 0, Column::Type}, block));
        const TStepInfo &step = into.StepInfo[0];
        return QString("%1 %2 %3 %4")
            .arg(step.ModeValue.StringValue, GotoText(step, 0), GotoText(step, 1), GotoText(step, 2))
            .toStdString();
    };
    must(InsertStepAt(0, procedure));
    EXPECT_EQ(pasteAsFirst(procedure), "VAR1|6 002 007 001");
    DeleteStepAt(5, procedure);
    EXPECT_EQ(pasteAsFirst(procedure), "VAR1|0 002 006 001") << "No other step gets the set point.";
    Procedure other = cycling();
    EXPECT_EQ(pasteAsFirst(other), "VAR1|5 002 006 001");
}

TEST_F(Cells, ACopiedGotoToAStepLeadsThereAlsoInPlaceOfTheEnd)
{
    const Typed empty = resting().end(EndKind::Voltage, Oper::AtMost, "2.5", 3);
    procedure = typed({empty, discharging().after("1::"), charging().after("1::")});
    const Procedure before = typed({empty, discharging().after("1::")});
    Procedure other = before;
    must(PasteGrid(other, {0, 0, Column::Type}, copy({0, 0, Column::Type}, {2, 0, Column::Note})));
    EXPECT_THAT(markMovedGotos(before, other), ElementsAre());
    EXPECT_EQ(GotoText(other.StepInfo[0], 1), "003");
}

TEST_F(Cells, MovedStepsKeepTheJumpsAmongThem)
{
    procedure = typed({resting(), charging().after("1::").end(EndKind::Voltage, Oper::AtLeast, "4.3", 4),
                       discharging().after("1::"), resting(), charging().after("1::")});
    const CopiedCells block = copy({1, 0, Column::Type}, {3, 0, Column::Note});
    for (int count = 0; count < 3; ++count)
        DeleteStepAt(1, procedure);
    for (int count = 0; count < 3; ++count)
        must(InsertStepAt(2, procedure));
    must(PasteGrid(procedure, {2, 0, Column::Type}, block));
    EXPECT_EQ(GotoText(procedure.StepInfo[2], 1), "005") << "the Rest, which moved too";
}

TEST_F(Cells, JumpsAmongCopiedStepsStayAmongThem)
{
    using enum StepKind;
    procedure = typed({resting(), Do1,
                       charging()
                           .end(EndKind::Voltage, Oper::AtLeast, "4.1")
                           .end(EndKind::Thermocouple, Oper::AtLeast, "1 / 45", 5)
                           .end(EndKind::AmpHour, Oper::AtLeast, "3", 7),
                       charging("0.2").after("1::"), resting(), looping(Loop1), resting()});
    const CopiedCells block = copy({1, 0, Column::Type}, {5, 0, Column::Note});
    Procedure other =
        typed({resting(), discharging().after("1::"), resting(), charging().after("1::"), resting()});
    for (Procedure *into : {&other, &procedure}) {
        const int end = ProcedureSteps(into->StepInfo);
        must(PasteGrid(*into, {end, 0, Column::Type}, block));
        EXPECT_EQ(into->StepInfo[end + 1].Ends[1].EndGoto, end + 3) << "the Rest, where 5 may be a charge";
        EXPECT_EQ(into->StepInfo[end + 1].Ends[2].EndGoto, end + 5) << "behind its own loop";
    }
}

TEST_F(Cells, AWayOutOfCopiedStepsLeadsToWhatComesBehindThemAlsoAfterSaving)
{
    procedure =
        typed({resting(), charging().after("1::").end(EndKind::Thermocouple, Oper::AtLeast, "1 / 45", 4),
               charging().after("1::"), resting()});
    Procedure other = newProcedure(), before = other;
    must(PasteGrid(other, {1, 0, Column::Type}, copy({1, 0, Column::Type}, {2, 0, Column::Note})));
    markMovedGotos(before, other);
    before = other;
    EndAsLastStep(other.StepInfo);
    markMovedGotos(before, other);
    before = other;
    enter(other, 4, "Rest");
    EXPECT_THAT(markMovedGotos(before, other), ElementsAre("Step 2, Row 2 (now to step 4)"));
}

TEST_F(Cells, AJumpOverADeletedStepIsNamedWhereAnotherIsInserted)
{
    procedure = typed({resting(),
                       charging()
                           .end(EndKind::Voltage, Oper::AtLeast, "4.1")
                           .end(EndKind::Thermocouple, Oper::AtLeast, "1 / 45", 4),
                       charging("0.2").after("1::"), resting(), discharging().after("1::")});
    Procedure before = procedure;
    DeleteStepAt(2, procedure);
    EXPECT_THAT(markMovedGotos(before, procedure), ElementsAre());
    before = procedure;
    must(InsertStepAt(2, procedure));
    EXPECT_THAT(markMovedGotos(before, procedure), ElementsAre("Step 2, Row 2 (now to step 3)"));
}

TEST_F(Cells, AJumpToTheEndOverADeletedStepStillEndsTheTest)
{
    procedure = typed({resting(),
                       charging()
                           .end(EndKind::Voltage, Oper::AtLeast, "4.1")
                           .end(EndKind::Thermocouple, Oper::AtLeast, "1 / 45", 4),
                       charging("0.2").after("1::")});
    Procedure before = procedure;
    DeleteStepAt(2, procedure);
    markMovedGotos(before, procedure);
    before = procedure;
    must(InsertStepAt(2, procedure));
    EXPECT_THAT(markMovedGotos(before, procedure), ElementsAre());
    EXPECT_EQ(GotoText(procedure.StepInfo[1], 0), "003");
    EXPECT_EQ(GotoText(procedure.StepInfo[1], 1), "004");
}

TEST_F(Cells, PastedStepsStopWhereTheCopiedOnesDo)
{
    enter(procedure, 4, "Function||VOLT>4.3|004", 1, Column::EndType);
    systemSettings().SystemType = systems::formation;
    enter(procedure, 4, "Voltage|>=|4.3|152", 2, Column::EndType); // "Emergency"
    must(PasteGrid(procedure, {6, 0, Column::Type}, copy({3, 0, Column::Type}, {3, 2, Column::Note})));
    EXPECT_THAT(rowsOf(procedure, 7).mid(1),
                ElementsAre("|||||Function|:|VOLT>4.3|007", "|||||Voltage|>=|4.3|152"));
}

TEST_F(Cells, PastedSafetyEndsGuardTheChannelOnlyFromARestInStep1)
{
    procedure.StepInfo[0].Ends[0].ChanSafetyEnds = true;
    const auto pasteAt = [&](int step, CellPlace from, Column last) {
        must(PasteGrid(procedure, {step, 0, from.column}, copy(from, {from.step, 0, last})));
        return procedure.StepInfo[step].Ends[0].ChanSafetyEnds;
    };
    const CopiedCells rest = copy({0, 0, Column::Type}, {0, 0, Column::Note});
    Procedure other;
    must(PasteGrid(other, {0, 0, Column::Type}, rest));
    EXPECT_TRUE(other.StepInfo[0].Ends[0].ChanSafetyEnds);
    EXPECT_FALSE(pasteAt(6, {0, 0, Column::Type}, Column::Note)) << "a Rest, but another step";
    EXPECT_FALSE(pasteAt(0, {6, 0, Column::EndType}, Column::Goto)) << "a plain end in its place";
    must(PasteGrid(procedure, {0, 0, Column::Type}, rest));
    EXPECT_FALSE(pasteAt(0, {2, 0, Column::Type}, Column::Type)) << "no longer a Rest";
}

TEST_F(Cells, APastedGotoThatNoLongerEndsTheTestIsNamed)
{
    const auto movedByPaste = [&](int from, int to, Procedure &into) {
        const Procedure before = into;
        must(PasteGrid(into, {to - 1, 0, Column::Type},
                       copy({from - 1, 0, Column::Type}, {from - 1, 1, Column::Note})));
        return markMovedGotos(before, into);
    };
    const auto hot = [](Typed step) { return step.end(EndKind::Thermocouple, Oper::AtLeast, "1 / 45", 3); };
    procedure = typed({hot(resting()).asSafetyEnd(), hot(charging().after("1::"))});
    Procedure other = typed({resting(), charging().after("1::"), charging().after("1::")});
    EXPECT_THAT(movedByPaste(1, 1, other), ElementsAre());
    EXPECT_EQ(GotoText(other.StepInfo[0], 1), "004") << "where it ends the test";
    Procedure unfinished;
    EXPECT_THAT(movedByPaste(2, 2, unfinished), ElementsAre()) << "Saving puts the End there.";

    must(InsertStepAt(1, procedure));
    EXPECT_THAT(movedByPaste(3, 2, procedure), ElementsAre("Step 2, Row 2 (now to step 3)"));
}

TEST_F(Cells, ACopiedGotoToTheEndLeadsToTheEndThere)
{
    procedure =
        typed({resting(), charging().after("1::").end(EndKind::Voltage, Oper::AtLeast, "4.3", 4), resting()});
    const CopiedCells withoutEnd = copy({1, 0, Column::Type}, {2, 0, Column::Note});
    Procedure other = newProcedure();
    const auto safetyGoto = [&](const std::function<void()> &edit) {
        const Procedure before = other;
        edit();
        EXPECT_THAT(markMovedGotos(before, other), ElementsAre());
        return GotoText(other.StepInfo[1], 1);
    };
    const auto paste = [&] { must(PasteGrid(other, {1, 0, Column::Type}, withoutEnd)); };
    EXPECT_EQ(safetyGoto(paste), "004") << "Saving puts the End there.";
    EXPECT_EQ(safetyGoto([&] { enter(other, 4, "Charge|Current|1|||Step Time||1::"); }), "005");
    EXPECT_EQ(safetyGoto([&] { enter(other, 5, "End"); }), "005");
    EXPECT_EQ(safetyGoto(paste), "005") << "where it was 4";
    EXPECT_EQ(safetyGoto([&] { enter(other, 2, "3", 1, Column::Goto); }), "003") << "as the user wants it";
}

TEST_F(Cells, APasteBelowAStepLeavesItsFirstLineAlone)
{
    const Steps before = procedure.StepInfo;
    for (const Column column : {Column::Type, Column::ModeValue, Column::Limit, Column::Note}) {
        const CopiedCells block = copy({2, 0, column}, {2, 0, std::max(column, Column::Options)});
        EXPECT_FALSE(PasteGrid(procedure, {3, 1, column}, block)) << int(column);
    }
    EXPECT_TRUE(procedure.StepInfo == before);
    must(PasteGrid(procedure, {3, 1, Column::Limit},
                   copy({2, 0, Column::Limit}, {2, 0, Column::ReportValue})));
    EXPECT_EQ(rowsOf(procedure, 4).value(1), "|||||Current|<=|0.05|005|Step Time|00:01:00");
    must(PasteGrid(procedure, {6, 1, Column::Type}, copy({0, 0, Column::Type}, {0, 0, Column::ReportValue})));
    EXPECT_EQ(rowsOf(procedure, 7), rowsOf(procedure, 1).replaceInStrings("002", "008"));
}

TEST_F(Cells, APasteLeavesNoGapAndTakesTheFileNameAlong)
{
    must(PasteGrid(procedure, {3, 2, Column::EndType}, copy({2, 1, Column::EndType}, {2, 1, Column::Goto})));
    EXPECT_EQ(rowsOf(procedure, 4).value(1), "|||||Step Time|=|03:00:00|006");

    enter(procedure, 2, "Sub-Routine||Rate_0.5C");
    Procedure other;
    must(PasteGrid(other, {0, 0, Column::Type}, copy({1, 0, Column::Type}, {1, 0, Column::ModeValue})));
    EXPECT_THAT(rowsOf(other, 1), ElementsAre("Sub-Routine|FileName|Rate_0.5C"));

    enter(procedure, 2, "Dis Func");
    must(PasteGrid(other, {0, 0, Column::Type}, copy({1, 0, Column::Type}, {1, 0, Column::ReportValue})));
    EXPECT_EQ(other.StepInfo[0].Options.text(), "4NNN"); // it never runs in automatic range
}

TEST_F(Cells, APasteLeavesNoValueThatItsTypeWouldMisread)
{
    const auto pasteOne = [&](int from, int to, Column column) {
        must(PasteGrid(procedure, {to - 1, 0, column}, copy({from - 1, 0, column}, {from - 1, 0, column})));
    };
    pasteOne(1, 4, Column::EndValue); // a time beside a voltage
    EXPECT_THAT(rowsOf(procedure, 4),
                ElementsAre("Discharge|Current|1.0|||Voltage|<=|2.75|005|Voltage|0.01|ANNN"));
    pasteOne(1, 4, Column::EndType);
    pasteOne(1, 4, Column::ReportType);
    EXPECT_THAT(rowsOf(procedure, 4),
                ElementsAre("Discharge|Current|1.0|||Step Time|<=||005|Step Time||ANNN"));
    pasteOne(3, 6, Column::ReportValue); // where there is no report
    EXPECT_FALSE(procedure.StepInfo[5] != TStepInfo{.StepType = StepKind::End});
}

TEST_F(Cells, AFormationProcedureHasOneGradedStepAndTrayActions)
{
    putFile("C:\\Trevik\\GradeProfiles\\a.qgf",
            QByteArray::fromHex("000001000100000018000000040000000000000000000000") + "Good");
    StrToStepGrade(procedure.StepInfo, 3, "a.qgf");
    EXPECT_EQ(procedure.StepInfo[4].StepNote, "GRADE PROFILE:a.qgf");
    EXPECT_EQ(GetGradingInfo(procedure.StepInfo), "a.qgf in Step 4. Good");
    StrToStepGrade(procedure.StepInfo, 1, "gone.qgf");
    EXPECT_EQ(GetGradingInfo(procedure.StepInfo), "Not a valid Grade Profile");
    StrToStepGrade(procedure.StepInfo, 1, {});
    EXPECT_EQ(GetGradingInfo(procedure.StepInfo), "No grade profile.");

    EXPECT_EQ(TrayAction::fromGoto(145).action, 2);
    EXPECT_EQ(TrayAction::fromGoto(145).fault, 1);
    EXPECT_EQ((TrayAction{3, 5}.gotoNumber()), 157);
}

} // namespace
