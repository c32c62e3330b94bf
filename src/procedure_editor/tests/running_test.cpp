#include "procedure_editor/check/syntaxcheck.h"
#include "procedure_editor/core/tests/typedstep.h"
#include "procedure_editor/core/vocabulary/endkinds.h"
#include "procedure_editor/pulses/pulsesteps.h"
#include "sample/procedures.h"
#include "testing/bench/tester.h"
#include "testing/bench/waveform.h"

using formats::TTimeData;
using test::must;

namespace editor {
namespace {

using enum StepKind;

class SavedProcedure : public testing::Test, protected test::Tester
{
protected:
    SavedProcedure()
    {
        useSystem(systems::standard);
        systemSettings().ProcPath = rootPath + "\\Procedur";
    }

    static void save(Procedure procedure, const QString &name)
    {
        ASSERT_FALSE(HasSyntaxErrors(procedure, name))
            << syntaxCheckMessages(procedure).join(u'\n').toStdString();
        test::putFile(procedureFile(name), saved(reopened(procedure)));
    }

    std::vector<TTimeData> run(const Procedure &procedure)
    {
        save(procedure, "Road.000");
        addBoard(Transport::Udp, 10);
        switchOn();
        setState(0, records::ChannelState::Selected);
        submit(dialog());
        EXPECT_TRUE(reaches(0, records::ChannelState::Completed));
        return pointsOf(0);
    }

    // The steps that drove a current until they ended, as "2:1.5" for step 2 with 1.5 A.
    static QString currents(const std::vector<TTimeData> &points)
    {
        QStringList steps;
        for (const TTimeData &point : points) {
            if (point.EndCode >= test::ByStepTime && point.EndCode < test::Stopped
                && std::abs(point.Current) > 0.005)
                steps << QString("%1:%2")
                             .arg(point.StepNum)
                             .arg(std::round(std::abs(point.Current) * 100) / 100);
        }
        return steps.join(u' ');
    }
};

TEST(SampleProcedures, PassTheCheck)
{
    useSystem(systems::standard);
    systemSettings().UseCAN = systemSettings().EVtype = systemSettings().FRAType = 1;
    auto files = must(sample::procedureFiles());
    std::ranges::move(must(sample::deviceProcedureFiles()), std::back_inserter(files));
    for (const auto &[name, content] : files) {
        Procedure procedure =
            must(formats::TReadProcFile::fromBytes(content).and_then(procedureFrom)).procedure;
        EXPECT_FALSE(HasSyntaxErrors(procedure, name))
            << name.toStdString() << '\n'
            << syntaxCheckMessages(procedure).join(u'\n').toStdString();
    }
}

TEST_F(SavedProcedure, RunsItsFormulas)
{
    const auto points = run(typed({Typed(Rest)
                                       .end(EndKind::Function, Oper::Colon, "VAR1>1")
                                       .report(ReportKind::SetVariable, "atStart: VAR1=MAX(1.5,1)"),
                                   Typed(DisFunc, ModeKind::Current, "0.1|VAR1*2")
                                       .end(EndKind::Function, Oper::Colon, "CURRENT>2.9 | STIME>600")}));
    EXPECT_EQ(currents(points), "2:3");
}

TEST_F(SavedProcedure, CallsASubroutineAndPlaysAWaveform)
{
    save(typed({discharging("2").after("::2")}), "Rate_0.5C.000");
    test::putWaveform("Drive_1.2", test::staircase(2));
    const auto points = run(typed({resting("::1"), calling(SubRoutine, "Rate_0.5C"), resting("::2"),
                                   calling(ZodeZaro, rootPath + "\\Waveforms\\Drive_1.2.QWF"), resting("::2"),
                                   charging("1").after("::1")}));
    EXPECT_EQ(currents(points), "1:2 4:0.01 4:0.02 6:1");
}

TEST_F(SavedProcedure, EndsOnAChannelSafetyEnd)
{
    const auto points =
        run(typed({resting("::1").end(EndKind::Current, Oper::AtLeast, "2.5", 5).asSafetyEnd(),
                   charging("1").after("::1"), charging("3").after("1::"), charging("2").after("::1")}));
    EXPECT_EQ(currents(points), "2:1 3:3");
}

TEST_F(SavedProcedure, Pulses)
{
    Procedure procedure = typed({discharging("0.5").after("::1"), PulseDischarge});
    PulseTable table{.PulseType = PulseDischarge,
                     .levels = {{"2", "", "200"}, {"0.5", "", "300"}},
                     .reportInterval = "2",
                     .stepDuration = "3"};
    table.choose(EightChannels);
    must(storePulse(table, procedure, 1));

    const auto points = run(procedure);
    const auto last = std::find_if(points.rbegin(), points.rend(),
                                   [](const TTimeData &point) { return point.StepNum == 2; });
    ASSERT_NE(last, points.rend());
    EXPECT_NEAR(last->StepTime, 6 * 0.5, 0.05);
    EXPECT_NEAR(std::abs(last->Capacity) * 3600, 6 * (2 * 0.2 + 0.5 * 0.3), 0.05);
}

} // namespace
} // namespace editor
