#include "engine/start/pulses/pulsesteps.h"
#include "engine/start/tests/compiler/compilerfixture.h"
#include "formats/procedure/ngreader.h"
#include "platform/texts/text.h"
#include "procedure_editor/check/syntaxcheck.h"
#include "procedure_editor/core/tests/typedstep.h"
#include "procedure_editor/core/values/cells.h"
#include "procedure_editor/core/values/fittednumbers.h"
#include "procedure_editor/core/vocabulary/allowed.h"
#include "procedure_editor/core/vocabulary/ends.h"
#include "procedure_editor/core/vocabulary/names.h"
#include "procedure_editor/pulses/pulsesteps.h"
#include "records/devices/chambermode.h"

namespace start = engine::start;
using test::must;

namespace editor {
namespace {

using enum StepKind;

QString sampleOf(EndKind type, Oper oper)
{
    const std::map<EndKind, QString> special = {
        {EndKind::IoIn, "1001X11X"},
        {EndKind::DigitalOut, "1001X11X1001X11X"},
        {EndKind::Function, "MAX(VOLT,1)>4 | STIME>9"},
        {EndKind::Proceed, ""},
        {EndKind::SmbVal, oper == Oper::Equal ? "22 H / 1XXXXXXX" : "9 / 4200"}};
    if (special.contains(type))
        return special.at(type);
    if (timeEnds.contains(type) || textEnds.contains(type) || wholeNumberEnds.contains(type))
        return timeEnds.contains(type) ? "1:2:3.5" : textEnds.contains(type) ? "0x160E" : "3";
    return (auxiliaryEnds.contains(type) ? "2 / " : "") + QString("0.254321")
           + (derivativeOpers.contains(oper) ? " / 1.53125" : "");
}

QString sampleOf(ReportKind type)
{
    if (type == ReportKind::StepTime || type == ReportKind::IoIn)
        return type == ReportKind::IoIn ? "1001X11X" : "::45";
    if (textReports.contains(type) || reportsWithoutValue.contains(type))
        return textReports.contains(type) ? "atEnd: VAR1=MIN(VOLT,4.2)" : "";
    return auxiliaryReports.contains(type) ? "2 / 0.254321"
           : type == ReportKind::LoopCount ? "2"
                                           : "0.254321";
}

Typed timed(Typed step)
{
    return step.after("::5").every("::1");
}

class EditorAndCompiler : public testing::Test
{
protected:
    EditorAndCompiler()
    {
        useSystem(systems::standard);
        TSystemSettings &system = systemSettings();
        system.UseCAN = system.FRAType = 1;
        system.AllowSMBChargeStep = true;
        system.EVtype = records::SeveralChamberTypes;
        system.ChamberEndTypes = EndKinds::range(EndKind::Humidity, EndKind::RampRate) | EndKind::DegreesC;
        test::putFile("C:\\Trevik\\Procedur\\Rate_0.5C.000", "");
        test::putFile("C:\\Trevik\\EMLP\\Levels.EMLP", "");

        target.auxInputs.fill(2);
        target.SMBbrd = target.balancerBoards = 1;
        target.ext.mode = start::ExternalMode::Charger | start::ExternalMode::Load;
        platform::setField(target.board.BrdVersion, u"R298");
    }

    // Checked, saved, reopened and saved again; then the rows that the engine reads.
    static std::vector<records::StepParam> rowsOf(Procedure procedure)
    {
        EXPECT_FALSE(HasSyntaxErrors(procedure, {}))
            << syntaxCheckMessages(procedure).join(u'\n').toStdString();
        Procedure again = reopened(procedure);
        EXPECT_EQ(saved(again), saved(procedure));
        EXPECT_FALSE(HasSyntaxErrors(again, {}));
        EXPECT_EQ(cellsOf(again), cellsOf(procedure));
        const auto file =
            must(formats::TReadProcFile::fromBytes(saved(again), formats::ProcedureVariant::Engine));
        for (int index = 0; index < file.stepCount(); ++index)
            expectNumbersWhole(procedure.StepInfo[index], file.ProcArray[index + 1]);
        return {file.ProcArray.begin() + 1, file.ProcArray.end()};
    }

    // The compiler's fields are short: each must hold all of the number that its cell shows.
    static void expectNumbersWhole(const TStepInfo &step, const records::StepParam &row)
    {
        const auto expectWhole = [](const std::optional<FittedNumber> &number, const auto &field) {
            if (number) {
                EXPECT_EQ(platform::trimmedText(field).section(u'|', 0, 0),
                          number->text(TextFor::Cell).remove(u' '));
            }
        };
        if (isNextGeneration() || pulseSteps.contains(step.StepType))
            return;
        expectWhole(modeNumber(step), row.Value);
        for (int slot = 0; slot < shownLimits; ++slot)
            expectWhole(limitNumber(step, slot), row.Limit[slot].Value);
        for (int slot = 0; slot < shownEnds; ++slot)
            expectWhole(endNumber(step, slot), row.Ends[slot].Value);
        for (int slot = 0; slot < reportSlots; ++slot)
            expectWhole(reportNumber(step, slot), row.Report[slot].Value);
    }

    static QString cellsOf(const Procedure &procedure)
    {
        QString cells;
        for (int step = 0, last = ProcedureSteps(procedure.StepInfo); step <= last; ++step) {
            for (int cell = 0; cell < shownEnds * columnCount; ++cell)
                cells +=
                    CellText(procedure.StepInfo[step], step, cell / columnCount, Column(cell % columnCount))
                    + u' ';
        }
        return cells.simplified();
    }

    start::CompiledProcedure compiled(const Procedure &procedure) const
    {
        const auto result = start::compileProcedure(target, rowsOf(procedure));
        EXPECT_TRUE(result) << testing::PrintToString(start::eventsOf(result)) << ' '
                            << cellsOf(procedure).toStdString();
        return result.value_or(start::CompiledProcedure());
    }

    static Procedure pulsing(StepKind type, StandardChoice speed, std::vector<PulseLevel> levels)
    {
        Procedure procedure =
            typed({timed(type == PulseCharge ? charging() : discharging()), type, resting()});
        PulseTable table{
            .PulseType = type, .levels = std::move(levels), .reportInterval = "5", .stepDuration = "10"};
        table.choose(speed);
        must(storePulse(table, procedure, 1));
        return procedure;
    }

    // A procedure with a step of that type, and what it needs around it.
    static Procedure around(StepKind type)
    {
        const bool charges = type == EmlpChg;
        const Typed beside = timed(charges ? charging() : discharging());
        if (LoopLevel(type) != 0)
            return typed(
                {DoStepForLevel(LoopLevel(type)), resting(), looping(LoopStepForLevel(LoopLevel(type)))});
        if (pulseSteps.contains(type))
            return pulsing(type, EightChannels, {{"2", "3.5", "20"}, {"0.5", "", "80"}});
        if (emlpSteps.contains(type))
            return typed(
                {beside,
                 calling(type, "Levels").end(EndKind::Voltage, charges ? Oper::AtLeast : Oper::AtMost, "3"),
                 beside});
        return typed({resting(), stepOf(type), resting()});
    }

    static Typed stepOf(StepKind type)
    {
        const std::vector<ModeKind> modes =
            type == Rest ? std::vector<ModeKind>() : AllowedModes(type).members();
        const QString value = fileSteps.contains(type) ? "Rate_0.5C"
                              : type == IoOut          ? "1001X11X"
                              : type == Scan           ? "0.001"
                                                       : "1|VAR1";
        Typed step = modes.empty() ? Typed(type)
                                   : Typed(type, modes.front(),
                                           functionSteps.contains(type) ? value : value.section(u'|', 0, 0));
        if (type == ExternalPulseCharge)
            step.options(u"1NNN");
        if (type == ZodeZaro)
            step.limit(LimitKind::Can, "MaxCharge;MaxDischarge");
        if (type == CellBalance)
            step.limit(LimitKind::Voltage, "4.2").limit(LimitKind::Current, "0.5");
        if (type == Chamber)
            return step.end(EndKind::DegreesC, Oper::Equal, "25");
        return AllowedEndTypes(1, type).contains(EndKind::StepTime) ? step.after("::5") : step;
    }

    start::CompileTarget target = start::tenAmpereChannel();
};

TEST_F(EditorAndCompiler, AgreeOnEveryStepType)
{
    StepKinds offered;
    for (const StepKind before : {Rest, Charge, Discharge})
        offered |= AllowedStepTypes(1, typed({before}).StepInfo);
    for (const StepKind type : offered.members()) {
        SCOPED_TRACE(StepTypeNames(type).toStdString());
        target.board.brdType = emlpSteps.contains(type) ? 3 : 1;
        const Procedure procedure = around(type);
        EXPECT_EQ(compiled(procedure).stepCount, ProcedureSteps(procedure.StepInfo) + 1);
    }
}

TEST_F(EditorAndCompiler, AgreeOnEveryEndWithEveryOperator)
{
    for (const StepKind type : {Charge, Chamber, CellBalance, SmbRefresh}) {
        for (const EndKind end : AllowedEndTypes(1, type).members()) {
            for (const Oper oper :
                 AllowedEndOpers(typed({Typed(type).end(end, Oper::None, {})}).StepInfo, 0, 0).members()) {
                Typed step = stepOf(type).end(end, oper, sampleOf(end, oper), 1);
                compiled(
                    typed({resting(), end == EndKind::Can ? step.onSignal("Pack_StateOfCharge") : step}));
            }
        }
    }
}

TEST_F(EditorAndCompiler, AgreeOnEveryReport)
{
    for (const ReportKind report : AllowedReports(Charge).members())
        compiled(typed({resting(), stepOf(Charge).report(report, sampleOf(report))}));
}

// The channel has 10 A and 5 V in 65535 parts, a C-rate of 2 A and a tick of 10 ms.
TEST_F(EditorAndCompiler, GiveTheBoardTheTypedValues)
{
    const start::CompiledProcedure board = compiled(typed(
        {charging("0.333333C").limit(LimitKind::Voltage, "4,2").after("1:2:3.5", 3).every("10:20:30.25"),
         discharging("0.000123456E4").end(EndKind::Voltage, Oper::AtMost, "2.5", 1), Do1, resting(),
         looping(Loop1, "500").report(ReportKind::LoopCount, "7")}));
    const auto entry = [&](int step, int index) {
        return platform::valueAt<records::dlERParam>(board.endArea, board.steps[step].EndPtr
                                                                        + index * sizeof(records::dlERParam));
    };
    EXPECT_NEAR(board.steps[0].ILim, 65535 * 0.66666 / 10, 1);
    EXPECT_NEAR(board.steps[0].VLim, 65535 * 4.2 / 5, 1);
    EXPECT_EQ(+entry(0, 0).Value, 372350);
    EXPECT_EQ(entry(0, 0).SGoto, 3);
    EXPECT_EQ(+entry(0, 2).Value, 3723000);
    EXPECT_NEAR(board.steps[1].ILim, 65535 * 1.23456 / 10, 1);
    EXPECT_NEAR(quint16(entry(1, 0).Value), 65535 * 2.5 / 5, 1);
    EXPECT_EQ(std::pair(+board.steps[4].VLim, +board.steps[4].ILim), std::pair(500, 7));
}

TEST_F(EditorAndCompiler, AgreeOnFastPulses)
{
    target.ext.mode = 0;
    target.board.activeChan = 3;
    target.board.minorTic = 1150;
    compiled(pulsing(PulseDischarge, Gsm, {{"2"}, {"0.2"}}));

    target.board = {.brdType = 3, .activeChan = 0, .minorTic = 1000};
    const Procedure levels =
        pulsing(PulseDischarge, HighSpeed, {{"2", "2.5", "1"}, {"1", "", "0.55"}, {"0.5", "", "10"}});
    EXPECT_EQ(compiled(levels).stepCount, 8);
    EXPECT_TRUE(start::CheckMultiLevelPulses(target, start::StepImage(rowsOf(levels))));
}

TEST_F(EditorAndCompiler, TheReaderOfTheNextGenerationGetsAllDecimals)
{
    useSystem(systems::nextGeneration);
    Procedure procedure = typed({charging("0.333333C")
                                     .limit(LimitKind::Voltage, "0.95V")
                                     .after("::0.012345")
                                     .end(EndKind::TempNtc, Oper::PlusD1, "12 / 0.123456 / 10.125")
                                     .report(ReportKind::TempPtc, "2 / 0.123456")});
    rowsOf(procedure);
    const formats::ng::TProcStep step = formats::ng::TReadProcFile::fromBytes(saved(procedure)).ProcArray[1];
    EXPECT_EQ(std::pair(step.Value, step.ValueRateMode),
              std::pair(0.333333f, qint32(formats::ng::CurrentRate)));
    EXPECT_EQ(step.Limits[0].ValueRateMode, formats::ng::VoltageRate);
    EXPECT_DOUBLE_EQ(step.Ends[0].FloatValueA, 0.012345);
    EXPECT_EQ(std::tuple(step.Ends[1].AuxChan, step.Ends[1].FloatValueA, step.Ends[1].FloatValueB),
              std::tuple(12, 0.123456, 10.125));
    EXPECT_EQ(step.Reports[0].FloatValue, 0.123456f);
    EXPECT_EQ(step.Option4, 'N');
}

} // namespace
} // namespace editor
