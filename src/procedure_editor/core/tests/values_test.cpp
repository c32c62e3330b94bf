/*
 * Checks how typed text becomes a value, whether that value is accepted, and which text comes back
 * for the cell and for the file. The tables pair a typed text with the expected ones, and a Typed
 * step carries it through the parsers. Refused text is expected back exactly as it was typed.
 * Results vary with the system, so it is set before the steps are built, and one test also
 * switches the default locale for a while.
 */
#include "procedure_editor/core/tests/typedstep.h"
#include "procedure_editor/core/values/cells.h"
#include "procedure_editor/core/values/filenames.h"
#include "procedure_editor/core/values/valuetexts.h"
#include "procedure_editor/core/vocabulary/endkinds.h"

#include <QLocale>

namespace editor {
namespace {

// Null on purpose: the tables compare it as a pointer and use it as a condition to fall back to
// the typed text.
constexpr const char *refused = nullptr;

TEST(SetPoints, LoseDecimalsUntilTheEngineReadsThemWhole)
{
    struct Case {
        const char *typed, *shown, *onNextGeneration;
    };
    // On the standard system a set point has eight characters including its unit. "0.333333C" has
    // nine and gives up a decimal, 0.000123456c shrinks to "1.23E-4c", and "100000000" has nine
    // but no decimal to lose, so it is refused. The next generation keeps all three in full.
    const Case cases[] = {{"1,5", "1.5", "1.5"},
                          {"4200.1", "4200.1", "4200.1"},
                          {"0.333333C", "0.33333C", "0.333333C"},
                          {"0.001", "0.001", "0.001"},
                          {"0.000123456c", "1.23E-4c", "1.23456E-4c"},
                          {"~2", "~2.0", "~2.0"},
                          {"100000000", refused, "100000000"},
                          {"2.5I", refused, refused},
                          {"1E99", refused, refused}};
    for (const Case &c : cases) {
        for (const auto &[system, shown] :
             {std::pair(systems::standard, c.shown), {systems::nextGeneration, c.onNextGeneration}}) {
            useSystem(system);
            const Typed step = charging(c.typed);
            EXPECT_EQ(ModeValueText(step), shown ? shown : c.typed);
            EXPECT_EQ(IsModeValueValid(step, {}), shown != refused) << c.typed;
            // Typing the shown text again must give an equal step, so editing a cell without
            // changing it does no harm to the value.
            EXPECT_TRUE(charging(ModeValueText(step)) == step) << c.typed;
        }
    }
    useSystem(systems::standard);
    EXPECT_EQ(Typed(StepKind::Scan, ModeKind::Voltage, "0.0000001").ModeParam,
              rejectedValue); // would become 0
    // Only the number before the first bar is shortened; the formula and the set step stay
    // untouched. A number alone gets a bar behind it, as the next check shows.
    EXPECT_EQ(ModeValueText(Typed(StepKind::ChgFunc, ModeKind::Current, "0.333333C|MAX(VOLT,1)|7")),
              "0.33333C|MAX(VOLT,1)|7");
    EXPECT_EQ(ModeValueText(Typed(StepKind::ChgFunc, ModeKind::Current, "1")), "1.0|");
}

TEST(EndValues, AreReadAsTheirTypeAndOperatorDemand)
{
    using enum EndKind;
    struct Case {
        EndKind type;
        Oper oper;
        // The file text equals the cell text unless a case names its own, as those with a slash
        // do: the cell has blanks around it, the file has none.
        const char *typed, *cell, *file = cell;
    };
    // Times need their colons and are rounded with a carry, so "::59.99999" becomes a full minute.
    // Other values depend on the pair of type and operator: a thermocouple end takes three parts
    // with PlusD1, while a lone 45 with AtLeast is refused.
    const Case cases[] = {
        {StepTime, Oper::Equal, "::5", "00:00:05"},
        {StepTime, Oper::Equal, "1:2:5,5", "01:02:05.5"},
        {StepTime, Oper::Equal, "::59.99999", "00:01:00"},
        {StepTime, Oper::Equal, "5", refused},
        {StepTime, Oper::Equal, "::5s", refused},
        {StepTime, Oper::Equal, "::0.00001", refused},
        {Voltage, Oper::AtMost, "2.5V", refused},
        {Current, Oper::AtMost, "0.05C", "0.05C"},
        {Voltage, Oper::BelowPeak, "0.01", "0.01"},
        {Voltage, Oper::BelowPeak, "-0.01", refused},
        {Voltage, Oper::MinusD1, "0.005/2", "0.005 / 2.0", "0.005/2.0"},
        {Thermocouple, Oper::PlusD1, "12 / 0.123456 / 10.125", "12 / 0.1235 / 10.125", "12/0.1235/10.125"},
        {Thermocouple, Oper::AtLeast, "45", refused},
        {SmbVal, Oper::Equal, "22 H / 1x0XXXXX", "22 H / 1X0XXXXX", "22H/1X0XXXXX"},
        {SmbVal, Oper::AtLeast, "9/4200", "9 / 4200", "9/4200"},
        {IoIn, Oper::Equal, "1001X11", refused},
        {LoopCount, Oper::Equal, "32767", "32767"},
        {LoopCount, Oper::Equal, "33000", refused},
        {DegreesC, Oper::Equal, "-20.12345", "-20.123"},
        {Proceed, Oper::NotApplicable, "", ""},
        {PeriodicValues, Oper::Equal, "", ""},
    };
    useSystem(systems::standard);
    for (const Case &c : cases) {
        // charging() brings no end of its own, so the case sits in slot 0.
        const Typed step = charging().end(c.type, c.oper, c.typed);
        EXPECT_EQ(IsEndValueValid(step, 0), c.cell != refused) << c.typed;
        EXPECT_EQ(EndValueText(step, 0), c.cell ? c.cell : c.typed);
        EXPECT_EQ(EndValueFileText(step, 0), c.cell ? c.file : c.typed);
    }
    EXPECT_FALSE(IsEndValueValid(charging().end(Current, Oper::BelowD1, "0.05"), 0)) << "change in no time";
    useSystem(systems::formation);
    // The rest's own time end is what is checked: 90 seconds are refused on formation, 120 are
    // accepted.
    EXPECT_FALSE(IsEndValueValid(resting("00:01:30"), 0));
    EXPECT_TRUE(IsEndValueValid(resting("00:02:00"), 0));
}

TEST(ReportValues, FitEightCharacters)
{
    useSystem(systems::standard);
    // Turns a refused value into the word "illegal", so one comparison covers both validity and
    // text.
    const auto fileText = [](StepKind step, ReportKind type, const char *text) {
        const Typed reporting = Typed(step).report(type, text);
        return IsReportValueValid(reporting, 0) ? ReportValueFileText(reporting, 0) : "illegal";
    };
    using enum ReportKind;
    EXPECT_EQ(fileText(StepKind::Rest, StepTime, "1:2:5.5"), "1:2:5.5");
    // The fraction is dropped to get from eleven characters to eight. "100:20:30" has nine and no
    // fraction to drop, so it is refused.
    EXPECT_EQ(fileText(StepKind::Rest, StepTime, "10:20:30.25"), "10:20:30");
    EXPECT_EQ(fileText(StepKind::Rest, StepTime, "100:20:30"), "illegal");
    EXPECT_EQ(fileText(StepKind::Rest, Voltage, "0"), "illegal");
    EXPECT_EQ(fileText(StepKind::Rest, AuxVolt, "12 / 0.123456"), "12/0.123");
    // Without blanks this is "123/0.002", nine characters. Cutting the last digit would leave an
    // interval of zero.
    EXPECT_EQ(fileText(StepKind::Rest, AuxVolt, "123 / 0.002"), "illegal");
    EXPECT_EQ(fileText(StepKind::Rest, Thermocouple, "12 / 0"), "illegal") << "a point at each look";
    EXPECT_EQ(fileText(StepKind::Chamber, StepTime, "::20"), "illegal");
    EXPECT_EQ(fileText(StepKind::Chamber, StepTime, "::30"), "00:00:30");
}

TEST(Values, ShowTheUsersCommaAndAreSavedWithAPoint)
{
    useSystem(systems::standard);
    // Takes the old locale before the next line replaces it, and puts it back however the test
    // ends, so later tests are not affected.
    const auto restore = qScopeGuard([before = QLocale()] { QLocale::setDefault(before); });
    QLocale::setDefault(QLocale::German);
    // The comma is a decimal sign in the leading number but separates arguments inside max() and
    // MIN(), so only the former may change to a point in the file.
    const Typed step = Typed(StepKind::ChgFunc, ModeKind::Current, "1,5|max(1.5,2)")
                           .after("::0,5")
                           .report(ReportKind::SetEvTemp, "MIN(VAR1,40)");
    EXPECT_EQ(CellText(step, 0, 0, Column::ModeValue), "1,5|max(1.5,2)");
    EXPECT_EQ(CellText(step, 0, 0, Column::EndValue), "00:00:00,5");
    const QByteArray file = saved(typed({step}));
    // The angle brackets tie each match to the whole content of an element, so a longer text
    // around the value would not pass.
    for (const char *text : {">1.5|max(1.5,2)<", ">00:00:00.5<", ">MIN(VAR1,40)<"})
        EXPECT_TRUE(file.contains(text)) << text;
}

TEST(Values, ReadBitsLeadingNumbersAndCounts)
{
    // The first character is bit 0. The ones at positions 0, 3 and 7 give 1 + 8 + 128 = 0x89, and
    // the x at positions 2 and 4 give 4 + 16 = 0x14 in the mask.
    EXPECT_EQ(TextToBits(u"10x1X001", 8), (BitPattern{.Value = 0x89, .Mask = 0x14}));
    EXPECT_EQ(vbVal(u"12,5 V"), 12.5);
    EXPECT_EQ(vbVal(u"abc"), 0);

    useSystem(systems::nextGeneration);
    // The suppression count in slot 1 is judged against the repeat count of 5 in slot 0 and has to
    // stay below it.
    const auto suppressing = [](const char *count) {
        return calling(StepKind::Amlp, "A")
            .limit(LimitKind::RepeatCount, "5")
            .limit(LimitKind::SuppressionCount, count);
    };
    EXPECT_TRUE(IsLimitValueValid(suppressing("4"), 1));
    EXPECT_FALSE(IsLimitValueValid(suppressing("5"), 1));
}

TEST(FileNames, KeepWhatFollowsADot)
{
    useSystem(systems::standard);
    test::putFile("C:\\Trevik\\Procedur\\Rate_0.5C.000", "");
    test::putFile("C:\\Trevik\\Procedur\\Sub\\Deep.000", "");
    const Typed call = calling(StepKind::SubRoutine, "Rate_0.5C");
    const Typed deepCall = calling(StepKind::SubRoutine, "c:\\trevik\\procedur\\Sub\\Deep.000");
    EXPECT_EQ(ModeValueText(call), "Rate_0.5C");
    // The second argument is the path of the calling procedure. Merely containing the called name
    // is allowed, but the same name in other case and with another extension counts as a call to
    // itself.
    EXPECT_TRUE(IsModeValueValid(call, "C:\\Trevik\\Procedur\\My Rate_0.5C test.000"));
    EXPECT_FALSE(IsModeValueValid(call, "C:\\Trevik\\Procedur\\RATE_0.5c.999"));
    EXPECT_FALSE(IsModeValueValid(deepCall, {})); // the file would hold "Deep"

    // Changes the system alone, so the paths and the steps built above stay. The same call now
    // keeps its subfolder and becomes valid.
    systemSettings().SystemType = systems::nextGeneration;
    EXPECT_EQ(ModeValueText(deepCall), "Sub\\Deep");
    EXPECT_TRUE(IsModeValueValid(deepCall, {}));

    test::putFile("C:\\Trevik\\FRA\\Sweep_0.1Hz.EDA", "");
    EXPECT_EQ(FRAFileFullName("Sweep_0.1Hz"), "C:\\Trevik\\FRA\\Sweep_0.1Hz.EDA");
    // Any folder given is replaced by the FRA folder. The name above resolves to the .EDA file put
    // there, whereas Sweep, which has no such file here, gets .FRA.
    EXPECT_EQ(FRAFileFullName("D:\\Other\\Sweep"), "C:\\Trevik\\FRA\\Sweep.FRA");
}

} // namespace
} // namespace editor
