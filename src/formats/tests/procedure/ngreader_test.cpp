/*
 * Checks how an XML procedure becomes the numeric rows of ProcArray and the text rows of
 * ProcArrayStr. Most tests build the XML from the helpers in samples.h, parse it with
 * TReadProcFile::fromBytes() and compare the fields of one step. Steps start at row 1 in both
 * arrays, and row 0 of the text rows holds the listing. Text that cannot be converted causes no
 * failure; it leaves a value of 0 and a negative ValueConvertInfo.
 */
#include "formats/procedure/ngreader.h"
#include "samples.h"
#include "testing/mutation.h"

using namespace formats::ng;
using namespace test;

namespace {

TProcStep stepOf(const QByteArray &step)
{
    // Row 1 is the first and here the only step.
    return TReadProcFile::fromBytes(xmlProcedure(step)).ProcArray[1];
}

} // namespace

TEST(NgProcedure, ReadsEveryFieldOfAStep)
{
    const auto procedure = TReadProcFile::fromBytes(completeProcedure());
    EXPECT_EQ(std::tuple(procedure.StepCount, procedure.WBV4, procedure.FileFormatVersion),
              std::tuple(2, 17, 11));
    EXPECT_EQ(procedure.ProcArrayStr[0].Listing, "5 µA & \"more\" too");
    // The text row keeps the padding of the names, such as "Voltage ", which the numeric rows
    // replace by numbers.
    EXPECT_EQ(procedure.ProcArrayStr[1].Ends[0],
              (formats::EndParamStr{"Voltage ", ">= ", "4.1", "002", "CAN", true}));

    const TProcStep &step = procedure.ProcArray[1];
    EXPECT_EQ(step.StepNote, " two\r\nlines &lt; ");
    EXPECT_EQ(std::tuple(step.Range, step.Option1, step.Option4), std::tuple('A', 'Y', 'Y'));
    EXPECT_EQ(std::tuple(step.Limits[1].Mode, step.Limits[1].Value, step.Limits[1].ValueRateMode),
              std::tuple(10, 12.f, 10));
    // The third end comes back with -1 as its target, which is no step.
    EXPECT_EQ(std::tuple(step.Ends[0].GotoStep, step.Ends[2].GotoStep), std::tuple(2, -1));
    EXPECT_EQ(std::tuple(step.Reports[0].FloatValue, step.Reports[1].ReportType), std::tuple(10.f, -1));

    const TProcStep &last = procedure.ProcArray[2];
    // The second step shows what a step without a set value looks like: mode -1, range '4' and
    // option 'N'.
    EXPECT_EQ(std::tuple(last.StepType, last.Mode, last.Range, last.Option2), std::tuple(7, -1, '4', 'N'));
}

TEST(NgProcedure, ParsesSetValuesByTypeAndMode)
{
    using Outcome = std::tuple<int, int, float, int, int>; // type, mode, value, rate, conversion
    // The mode depends on the type, as Current is 0 for a charge and 4 for a discharge. A letter
    // behind the number sets the rate, with c giving 0 and R giving 3, and a leading ~ or anything
    // from | on is ignored. A unit that does not suit the mode, such as 4V for a power, gives
    // value 0 and conversion -2. An unknown type gives -2 for type and mode and conversion -1.
    const std::pair<QByteArray, Outcome> cases[] = {
        {xmlStep(" Charge ", "Current ", "0.5c"), {1, 0, 0.5f, 0, 0}},
        {xmlStep("Dischrge", " Current", "~2.5"), {2, 4, 2.5f, -1, 0}},
        {xmlStep("Chg Func", " Power  ", "3|VAR1*P"), {35, 2, 3.f, -1, 0}},
        {xmlStep("Pls Dis ", " Resis  ", "10Rx"), {20, 3, 10.f, 3, 0}},
        {xmlStep(" Charge ", " Power  ", "4V"), {1, 2, 0.f, -1, -2}},
        {xmlStep(" Charge ", "Cells   ", "4"), {1, 6, 0.f, -1, -1}},
        {xmlStep(" Loop 4 "), {17, -1, 0.f, -1, 0}},
        {xmlStep("AMLP    "), {18, -1, 0.f, -1, 1}},
        {xmlStep("SubRout ", "", "Other"), {31, -1, 0.f, 0, 1}},
        {xmlStep("  EDA   ", "Address ", "1"), {-2, -2, 0.f, -1, -1}},
    };
    for (const auto &[xml, outcome] : cases) {
        const TProcStep step = stepOf(xml);
        EXPECT_EQ(Outcome(step.StepType, step.Mode, step.Value, step.ValueRateMode, step.ValueConvertInfo),
                  outcome)
            << xml.data();
    }
}

TEST(NgProcedure, ParsesEndsByTypeAndOperator)
{
    using Outcome =
        std::tuple<int, int, int, double, double, int, int>; // type, operator, input, A, B, rate, conversion
    // A time of two parts is hours and seconds, so 1:30 is 3600 + 30 = 3630 s, whereas three parts
    // are hours, minutes and seconds and 0: 1:30.5 is 90.5 s. The operator n/a is read like =, and
    // a blank one has the number 1. An auxiliary end begins with its channel, so 3/1.2/60 is
    // channel 3 with the values 1.2 and 60; without the channel nothing is converted and the
    // result is -2.
    const std::pair<QByteArray, Outcome> cases[] = {
        {xmlEnd("Voltage ", "&lt;= ", "4.2V"), {5, 3, -1, 4.2, 0, 1, 0}},
        {xmlEnd("StepTime", " = ", "1:30"), {1, 2, -1, 3630, 0, -1, 0}},
        {xmlEnd("TestTime", "n/a", "0: 1:30.5"), {2, 2, -1, 90.5, 0, -1, 0}},
        {xmlEnd("Watt Hr ", " : ", "2C"), {9, 16, -1, 2, 0, 0, 0}},
        {xmlEnd("Aux Volt", "-d2", "3/1.2/60"), {30, 13, 3, 1.2, 60, -1, 0}},
        {xmlEnd("Themocpl", "&gt;*", "/1.2"), {31, 10, -1, 0, 0, -1, -2}},
        {xmlEnd("Current ", "+d1", "0.05/1"), {4, 8, -1, 0, 0, -1, -2}},
        {xmlEnd("DegreesC", "   ", "-20"), {35, 1, -1, -20, 0, -1, 0}},
        {xmlEnd("User Def", " + ", "a&amp;b"), {39, 4, -1, 0, 0, -1, 0}},
    };
    for (const auto &[xml, outcome] : cases) {
        // The end sits in a Rest step without a set value, so only the end itself decides the
        // outcome.
        const TEnd end = stepOf(xmlStep("Rest", "", "", tag("Ends", xml))).Ends[0];
        EXPECT_EQ(Outcome(end.EndType, end.Oper, end.AuxChan, end.FloatValueA, end.FloatValueB,
                          end.ValueRateMode, end.ValueConvertInfo),
                  outcome)
            << xml.data();
    }
}

TEST(NgProcedure, StopsAtAnUnknownLimitAndAtTheEndOfItsRows)
{
    // Temp is no known limit and gets mode -2. The limit behind it has mode 1, but its value stays
    // unconverted, with -1.
    const QByteArray limits = tag("Current", "1") + tag("Temp", "2") + tag("Voltage", "3");
    const QByteArray report = tag("ReportEntry", tag("ReportType", "Pressure") + tag("Value", "2/0.5"));
    // Ten reports meet eight rows. Reading of the step stops there, so the Range tag behind them
    // has no effect and the range stays '4' instead of 'B'.
    const QByteArray xml = xmlStep(
        "Charge", "", "", tag("Limits", limits) + tag("Reports", report.repeated(10)) + tag("Range", "B"));
    const auto procedure = TReadProcFile::fromBytes(xmlProcedure(xml.repeated(130)));
    // Of 130 steps 128 are kept. As steps count from 1, the last one is at index 128.
    EXPECT_EQ(procedure.StepCount, 128);
    const TProcStep &step = procedure.ProcArray[128];
    EXPECT_EQ(std::tuple(step.Limits[0].Value, step.Limits[1].Mode, step.Limits[2].Mode,
                         step.Limits[2].ValueConvertInfo),
              std::tuple(1.f, -2, 1, -1));
    EXPECT_EQ(std::tuple(step.Reports[7].AuxChan, step.Reports[7].FloatValue, step.Range),
              std::tuple(2, 0.5f, '4'));
}

TEST(NgProcedure, RemovesSafetyEndsFromTheNumericRowsOnly)
{
    auto procedure = TReadProcFile::fromBytes(procedureWithSafetyEnds());
    EXPECT_TRUE(procedure.RemoveChanSafetyEnds());
    for (int row = 1; row <= 4; ++row) {
        // Only the steps in rows 2 and 3 lose the end, whose type becomes -1; the equal end in
        // rows 1 and 4 stays. The text rows keep 4.3 everywhere, so the two arrays differ after
        // this call.
        EXPECT_EQ(procedure.ProcArray[row].Ends[1].EndType, row == 2 || row == 3 ? -1 : 5);
        EXPECT_EQ(procedure.ProcArrayStr[row].Ends[1].Value, "4.3");
    }
    // Without a procedure there is nothing to remove, and the result is false.
    EXPECT_FALSE(TReadProcFile::fromBytes("no procedure").RemoveChanSafetyEnds());
}

TEST(NgProcedure, SurvivesDamagedFiles)
{
    forEachMutation(completeProcedure(), [](const QByteArray &content) {
        // However the content is damaged, the number of steps must stay within the rows.
        EXPECT_LE(TReadProcFile::fromBytes(content).StepCount, 128);
    });
}
