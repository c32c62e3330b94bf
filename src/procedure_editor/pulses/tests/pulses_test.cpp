#include "platform/bytes.h"
#include "procedure_editor/core/tests/typedstep.h"
#include "procedure_editor/core/values/valuetexts.h"
#include "procedure_editor/core/vocabulary/endkinds.h"
#include "procedure_editor/core/vocabulary/names.h"
#include "procedure_editor/pulses/dialog/pulsedialog.h"
#include "procedure_editor/pulses/pulsesteps.h"
#include "testing/windows/windows.h"

#include <QSpinBox>
#include <QTest>

using namespace test;

namespace editor {
namespace {

using enum StepKind;

class Pulses : public testing::Test
{
protected:
    Pulses() { useSystem(systems::standard); }

    Result<void> storeLevels(const QString &times, int step = 1)
    {
        PulseTable table;
        loadPulse(procedure.StepInfo, step, table);
        table.choose(HighSpeed);
        table.levels.clear();
        for (const QString &time : times.split(u' '))
            table.levels.push_back({.value = "1", .time = time == u"-" ? "" : time});
        return storePulse(table, procedure, step);
    }

    // Each step's type and GOTOs.
    QString outline() const
    {
        QStringList steps;
        for (const TStepInfo &step :
             std::span(procedure.StepInfo).first(size_t(ProcedureSteps(procedure.StepInfo))))
            steps.append(QString("%1 %2 %3")
                             .arg(StepTypeNames(step.StepType), GotoText(step, 0), GotoText(step, 1))
                             .trimmed());
        return steps.join(", ");
    }

    bool edit(const std::function<void(QWidget &)> &act)
    {
        onceOpen("MultiPulseFrm", [&](QWidget &form) {
            act(form);
            form.close();
        });
        return editPulse(nullptr, procedure, 1, [](QWidget *, const QString &) { return "3NYN"; });
    }

    static void typeInto(QWidget &form, int row, int column, const QString &text)
    {
        auto &grid = child<QTableView>(form, "PulseGrid");
        grid.setCurrentIndex({});
        grid.setCurrentIndex(grid.model()->index(row, column));
        grid.edit(grid.currentIndex());
        QTest::keyClicks(grid.indexWidget(grid.currentIndex()), text);
    }

    static void choose(QWidget &form, const QString &list, int index)
    {
        child<QComboBox>(form, list).setCurrentIndex(index);
        Q_EMIT child<QComboBox>(form, list).activated(index);
    }

    Procedure procedure = typed({charging().after("::1").after("::2", 3), PulseCharge, resting()});
};

TEST_F(Pulses, AreClassifiedByTheirTimes)
{
    using enum pulse::Mode;
    struct Case {
        PulseTiming timing;
        bool isGsm;
        pulse::Mode mode;
    };
    for (const Case &c : {Case{{10000, 20000, 50000}, false, TenMs},
                          {{10000, 2000, 10000}, false, OneMs},
                          {{5000, 550, 10000}, false, HundredUs},
                          {{4600, 500, 4600}, true, Gsm},
                          {{10000, 2000, 15000}, false, None},
                          {{0, 2000, 10000}, false, None}})
        EXPECT_EQ(GetPulseMode(c.timing, c.isGsm), c.mode) << c.timing.highUs;
    EXPECT_EQ(choiceForPeriod(Gsm, 4600), StandardChoice::Gsm);
    EXPECT_EQ(choiceForPeriod(OneMs, 20000), FourChannels);
    EXPECT_EQ(choiceForPeriod(TenMs, 3000), HighSpeed);
}

TEST_F(Pulses, TakeTheSpeedOfABoardWithThatManyChannels)
{
    putFile(
        systemSettings().SystemPath + "\\Brd.cfg",
        platform::bytesOf(std::array<records::BrdTypeStruct, 2>{{{}, {.activeChan = 3, .minorTic = 1500}}}));
    PulseTable table;
    table.choose(HighSpeed);
    EXPECT_EQ(table.BoardSpeed, 1);
    table.boardIndex = 1;
    table.choose(FourChannels);
    EXPECT_EQ(table.BoardSpeed, 6);
    table.choose(EightChannels);
    EXPECT_EQ(table.BoardSpeed, 10);
}

TEST_F(Pulses, GrowAndShrinkWithoutDisturbingOtherSteps)
{
    const QUuid begin = procedure.StepIds[1], next = procedure.StepIds[2];
    const auto beginAndNext = [&] {
        return std::pair(int(procedure.StepIds.indexOf(begin)), int(procedure.StepIds.indexOf(next)));
    };
    procedure.StepInfo[1].StepNote = "warms up";
    must(storeLevels("1 2 3"));
    EXPECT_EQ(procedure.StepInfo[1].StepNote, "warms up");
    EXPECT_EQ(beginAndNext(), std::pair(1, 6));
    EXPECT_EQ(
        outline(),
        "Charge 002 007, Do1, Pulse Charge 004, Pulse Charge 005, Pulse Charge 006, Loop1 007, Rest 008");
    must(storeLevels("1", 5));
    EXPECT_EQ(outline(), "Charge 002 005, Do1, Pulse Charge 004, Loop1 005, Rest 006");
    must(storeLevels("1 2", 2));
    EXPECT_EQ(outline(), "Charge 002 006, Do1, Pulse Charge 004, Pulse Charge 005, Loop1 006, Rest 007");

    PulseTable table;
    loadPulse(procedure.StepInfo, 4, table);
    table.choose(EightChannels);
    must(storePulse(table, procedure, 4));
    EXPECT_EQ(outline(), "Charge 002 003, Pulse Charge 003 003, Rest 004");
    EXPECT_EQ(procedure.StepInfo[1].StepNote, "warms up");
    EXPECT_EQ(beginAndNext(), std::pair(1, 2));
}

TEST_F(Pulses, ThatBreakARuleChangeNothing)
{
    const auto refusal = [&](const QString &times, int step = 1) {
        const Steps before = procedure.StepInfo;
        const Result<void> stored = storeLevels(times, step);
        EXPECT_FALSE(StepsDiffer(before, procedure.StepInfo));
        return stored ? "" : stored.error().toStdString();
    };
    EXPECT_EQ(refusal("0.9 2"), "The first Pulse must be >= 1 mS");
    EXPECT_EQ(refusal("- 0.9 2"), "The first Pulse must be >= 1 mS");
    EXPECT_EQ(refusal("1 0.05 2"), "Minimum Allowable Pulse Width: 100 uS");
    EXPECT_EQ(refusal("1 12 2"), "Maximum Pulse Width: 10 mS");
    EXPECT_EQ(refusal("1 0.5"), "The last Pulse must be >= 1 mS");
    procedure = typed({Do1, Do2, Do3, Do4, PulseCharge});
    EXPECT_THAT(refusal("1 50", 4), testing::HasSubstr("Do level"));
    procedure = typed(std::vector(125, Typed(PulseCharge)));
    EXPECT_THAT(refusal("1 50"), testing::HasSubstr("128 steps"));
}

TEST_F(Pulses, AreNotEditedWithAnotherStepAmongTheirLevels)
{
    must(storeLevels("1 2"));
    EXPECT_FALSE(isPulseBroken(procedure.StepInfo, 2));
    procedure.StepInfo[4].StepType = Loop3;
    EXPECT_TRUE(isPulseBroken(procedure.StepInfo, 2)) << "the Loop of another Do";
    procedure.StepInfo[3] = resting();
    for (const int step : {1, 2, 4})
        EXPECT_TRUE(isPulseBroken(procedure.StepInfo, step)) << step;
    procedure.StepInfo[1] = charging();
    EXPECT_FALSE(isPulseBroken(procedure.StepInfo, 2)) << "the first level of a new pulse";
}

TEST_F(Pulses, KeepAMissingTimeForTheSyntaxCheck)
{
    PulseTable table{.levels = {{"2", "", "20"}, {"0.5"}}};
    table.choose(EightChannels);
    must(storePulse(table, procedure, 1));
    for (const Procedure &each : {procedure, reopened(procedure)}) {
        EXPECT_EQ(EndValueText(each.StepInfo[1], pulse::timeHigh), "20.0");
        EXPECT_FALSE(IsEndValueValid(each.StepInfo[1], pulse::timeLow));
    }
}

TEST_F(Pulses, KeepWhatWasEnteredBeforeTheirLevels)
{
    procedure.StepInfo[1] =
        Typed(PulseCharge).end(EndKind::Function, Oper::Colon, "VAR1>2").report(ReportKind::SetEvTemp, "25");
    for (Procedure each : {procedure, reopened(procedure)}) {
        PulseTable table{
            .levels = {{"2", "", "20"}, {"0.5", "", "80"}}, .reportInterval = "5", .stepDuration = "10"};
        table.choose(EightChannels);
        must(storePulse(table, each, 1));
        const TStepInfo &step = each.StepInfo[1];
        EXPECT_EQ(EndValueText(step, 0) + u' ' + EndValueText(step, 1) + u' ' + EndValueText(step, 2),
                  "20.0 80.0 VAR1>2");
        EXPECT_EQ(ReportValueText(step, pulse::firstAction), "25");
    }
}

TEST_F(Pulses, AreStoredAsTheyAreShown)
{
    PulseTable table;
    table.choose(Gsm);
    table.levels = {{"2", "4.2", "9.2"}, {"0.5", "", "13.8"}}; // five ticks of a GSM board
    table.reportInterval = "5";
    must(storePulse(table, procedure, 1));
    PulseTable again;
    loadPulse(procedure.StepInfo, 1, again);
    EXPECT_EQ(again.levels[1].time, "13.80");

    again.levels[0].time = "1.5";
    again.levels[1].time = "3.1";
    must(storePulse(again, procedure, 1));
    EXPECT_EQ(EndValueText(reopened(procedure).StepInfo[1], pulse::timeLow), "3.1");

    again.choose(EightChannels);
    again.levels[0] = {"2", "", "0.555"};
    again.levels[1].time = "9.445";
    again.reportInterval.clear();
    must(storePulse(again, procedure, 1));
    EXPECT_EQ(procedure.StepInfo[1].Ends[pulse::voltageEnd].EndType, EndKind::None);
    EXPECT_EQ(procedure.StepInfo[1].Reports[pulse::interval].RptType, ReportKind::None);
    EXPECT_EQ(EndValueText(reopened(procedure).StepInfo[1], pulse::timeHigh), "0.555");

    again.pMode = 2; // by resistance
    again.levels[0].value = "1,000";
    EXPECT_FALSE(storePulse(again, procedure, 1)) << "1 ohm or 1000";
}

TEST_F(Pulses, KeepTheirTypedBoardSpeed)
{
    for (const StandardChoice choice : {HighSpeed, EightChannels}) {
        PulseTable table;
        table.choose(choice);
        table.typeBoardSpeed("6.5");
        table.pMode = 1;
        table.levels = {{"2", "", "6.5", "3NNN"}, {"0.5", "", "13"}};
        must(storePulse(table, procedure, 1));

        PulseTable again;
        loadPulse(reopened(procedure).StepInfo, 1, again);
        EXPECT_EQ(std::tuple(again.choiceIndex, again.BoardSpeed, again.HighSpeedPulse),
                  std::tuple(int(choice), 6.5, false));
        const Steps before = procedure.StepInfo;
        must(storePulse(again, procedure, 1));
        EXPECT_FALSE(StepsDiffer(before, procedure.StepInfo));
    }
}

TEST_F(Pulses, AreTypedIntoTheDialog)
{
    Operator user;
    EXPECT_TRUE(edit([&](QWidget &form) {
        choose(form, "TimeUnitCombo", int(TimeUnit::Microseconds));
        choose(form, "BoardSpeedCombo", FourChannels);
        typeInto(form, 0, 1, "2");
        typeInto(form, 0, 3, "550");
        typeInto(form, 1, 1, "0.2");
        typeInto(form, 0, 2, "4.2V");
        click(form, "OKBtn");
        EXPECT_EQ(user.seen().filter("\"4.2V\" is not a valid Voltage End").size(), 1);
        typeInto(form, 0, 2, "4.2");
        click(form, "Level2FunctionCB");
        onceOpen("FunctionForm", [](QWidget &builder) {
            type(builder, "FunctionEdit", "FLAG1|FLAG2");
            click(builder, "OKBtn");
        });
        click(form, "Level2FunctionEdit");
        type(form, "StepDurationEdit", "2");
        type(form, "ReportIntervalEdit", "1");
        click(form, "OKBtn"); // an iDEN pulse: the two are swapped
        lookAt(form, "TwoLevels");
        click(form, "OKBtn");
    }));
    const TStepInfo &step = procedure.StepInfo[1];
    EXPECT_EQ((QStringList{ModeValueText(step), LimitValueText(step, 0), EndValueText(step, 0),
                           EndValueText(step, 1), EndValueText(step, 2), ReportValueText(step, 0),
                           ReportValueText(step, 1)}),
              (QStringList{"2.0", "0.2|FLAG1|FLAG2", "0.55", "4.45", "4.2", "1", "2"}));

    // Shown in seconds and stored again, it is the same pulse.
    const Steps before = procedure.StepInfo;
    edit([](QWidget &form) {
        choose(form, "TimeUnitCombo", int(TimeUnit::Seconds));
        click(form, "CancelBtn");
    });
    EXPECT_TRUE(edit([](QWidget &form) { click(form, "OKBtn"); }));
    EXPECT_FALSE(StepsDiffer(before, procedure.StepInfo));
    // The dialog remembers its unit, for the next test too.
    edit([](QWidget &form) { choose(form, "TimeUnitCombo", int(TimeUnit::Milliseconds)); });
}

TEST_F(Pulses, TellWhenAModeChosenByHandRoundsTheirTime)
{
    Operator user;
    EXPECT_TRUE(edit([](QWidget &form) {
        typeInto(form, 0, 1, "2");
        typeInto(form, 1, 1, "1");
        typeInto(form, 0, 3, "45");
        typeInto(form, 1, 3, "55");
        choose(form, "PulseModeCombo", int(pulse::Mode::TenMs));
        click(form, "OKBtn");
    }));
    EXPECT_EQ(user.seen().filter("Pulse ON time does not equal or is not a multiple").size(), 1);
}

TEST_F(Pulses, OfManyLevelsAreEnteredFromTheTop)
{
    must(storeLevels("1 0.55 2"));
    EXPECT_TRUE(edit([](QWidget &form) {
        auto &grid = child<QTableView>(form, "PulseGrid");
        EXPECT_FALSE(grid.model()->index(4, 1).flags().testFlag(Qt::ItemIsEditable));
        typeInto(form, 3, 1, "3");
        typeInto(form, 3, 3, "20");
        QTest::mouseClick(grid.viewport(), Qt::LeftButton, {},
                          grid.visualRect(grid.model()->index(3, 4)).center());
        type(form, "ReportIntervalEdit", "10");
        child<QSpinBox>(form, "PreviewSpin").setValue(3);
        lookAt(form, "MultiLevel");
        click(form, "OKBtn");
    }));
    EXPECT_EQ(EndValueText(procedure.StepInfo[5], 0), "20.0");
    EXPECT_EQ(procedure.StepInfo[5].Options.text(), "3NYN");
    EXPECT_EQ(ReportValueText(procedure.StepInfo[6], 0), "10");
}

} // namespace
} // namespace editor
