/*
 * Checks how a procedure compiled for the controller board is turned back into the texts of its
 * steps. decoded() stores one compiled step, followed by a step of type 7, in a file and reads the
 * first back; textOf() joins the parts of an end condition for comparison. The numbers are
 * fractions of a range, so what a text says depends on the step type, the range, the board type
 * and the external source. The last test saves the result as a procedure file and reads that.
 */
#include "formats/procedure/reader.h"
#include "formats/tests/legacy/legacyfile.h"
#include "platform/texts/text.h"

using namespace formats;
using namespace test::legacy;
using platform::trim;
using testing::ElementsAre;

namespace {

// The tests add 0x4000 or 0x1000 to these for options of the step: a synchronous charge and
// automatic range.
constexpr quint16 chargeAtCurrent = 0x101, dischargeAtPower = 0x302;

StepParamStr decoded(const CompiledStep &compiled, quint8 boardType = 1, quint16 externalFlags = 0)
{
    TReadDataFile file(
        FileBuilder(
            {.boardType = boardType, .externalFlags = externalFlags, .compiled = {compiled, {.type = 7}}})
            .save());
    StepParamStr step;
    // Steps count from 1, and 0 means success.
    EXPECT_EQ(file.GetFWTestStepStr(1, step), 0);
    return step;
}

QString textOf(const EndParamStr &end)
{
    // The texts are padded to fixed widths, so they are trimmed before they are joined.
    return QStringList{trim(end.SType), trim(end.Oper), trim(end.Value)}.join('|');
}

} // namespace

TEST(FirmwareProcedure, StepsGetTheirValuesLimitsAndOptionsBack)
{
    // 13107 is a fifth of 65535, and a fifth of 5 A gives 1 A. 39321 is three fifths and reads as
    // 4 V, which fits a span of 5 V that begins at 1 V.
    const StepParamStr charge = decoded({.type = chargeAtCurrent | 0x4000,
                                         .ILim = 13107,
                                         .VLim = 39321,
                                         .ends = {{.range = 0x11, .loopCount = 1}}});
    EXPECT_THAT((QStringList{charge.SType, charge.Mode, charge.Value, charge.Limit[0].Mode,
                             charge.Limit[0].Value, trim(charge.Limit[1].Mode)}),
                ElementsAre("Sync Chg", "Current ", "1.000000", "Voltage ", "4.000000", ""));
    EXPECT_EQ((std::string{charge.Range, charge.Option1, charge.Option2, charge.Option3}), "3NYN");

    // 0x33333333 is a fifth of the 32-bit scale, here 20 W of 100 W. The resistance has 16
    // fractional bits: 0x10000 is 1.0, times 5 V / 20 A gives 0.25.
    const StepParamStr discharge = decoded(
        {.type = dischargeAtPower, .PLim = 0x3333'3333, .RLim = 0x0001'0000, .ends = {{.range = 0x33}}}, 0);
    EXPECT_THAT((QStringList{discharge.Value, discharge.Limit[0].Mode, discharge.Limit[0].Value}),
                ElementsAre("20.00000", " Resis  ", "0.250000"));
    EXPECT_EQ(discharge.Range, '4') << "a single-range board";

    // The upper half of PLim is the register, 0x16 = 22, and the lower half the value, 0x0100 =
    // 256. Without this ILim, the same type shows the low byte of VLim as eight bits: 0x06 is
    // 00000110.
    const StepParamStr write = decoded({.type = 21, .ILim = 0x4253, .PLim = 0x0016'0100});
    EXPECT_THAT((QStringList{write.SType, trim(write.Value), trim(write.Limit[0].Value)}),
                ElementsAre("Set SMB ", "22", "256"));
    EXPECT_EQ(decoded({.type = 21, .VLim = 0xFF06}).Value, "00000110");
    EXPECT_EQ(decoded({.type = 99}).SType, "UNKNOWN ");
}

// In a charge step of range 3: 5 A, with the counters of a multi-range board in range 1, 1.25 A.
TEST(FirmwareProcedure, EndConditionsComeOutAsTheyWentIn)
{
    // Times are in hundredths of a second: 50 gives 0.5 s, and 371970 gives 3719.7 s, rounded to
    // 1:2:0. Currents and voltages are read as unsigned 16 bits, although the cast makes 52428
    // negative: 0.8 * 5 A = 4 A. Operators with d1 compare a change, so 13107 is a plain fifth of
    // 5 V. Counters add up 360000 times an hour: a full-scale hour is 1.25 Ah on board 1 and 5 Ah
    // on board 4, and 1.25 A * 5 V = 6.25 Wh.
    const struct {
        CompiledEnd end;
        quint8 board;
        const char *text;
    } cases[] = {
        {{1, 1, 50}, 1, "StepTime|=|0:0:0.5000"},
        {{2, 2, 371'970}, 1, "TestTime|>=|1:2:0"},
        {{4, 15, qint16(52428)}, 1, "Current|<|4.0000000"},
        {{5, 3, qint16(39321)}, 1, "Voltage|<=|4.0000000000"},
        {{5, 17, 13107}, 1, "Voltage|<d1|1.0000000000"},
        {{6, 16, qint32(0xCCCC'CCCC)}, 1, "Power|>d1|20.00000000"},
        {{7, 1, 0}, 1, "Resist|=|0.000000"},
        {{8, 2, 65535LL * 360000}, 1, "Amp Hour|>=|1.25000000"},
        {{8, 2, 65535LL * 360000}, 4, "Amp Hour|>=|5.00000000"},
        {{9, 2, 65535LL * 65535 * 360000}, 1, "Watt Hr|>=|6.25000000"},
        {{9, 2, 0xFFFF'FFFFLL * 360000}, 0, "Watt Hr|>=|25.00000000"},
        {{9, 2, 0xFFFF'FFFFLL * 360000}, 4, "Watt Hr|>=|25.00000000"},
        {{28, 2, 2 * 10000}, 1, "mA/hr|>=|6.7056200000"},
        {{200, 200, 1}, 1, "UNKNOWN||"},
    };
    // Copied, because the range is set in each case.
    for (auto c : cases) {
        c.end.range = 0x11;
        EXPECT_EQ(textOf(decoded({.type = chargeAtCurrent, .ends = {c.end}}, c.board).Ends[0]), c.text);
    }
}

// The external charger has 100 A and, under power control, a span of 50 V; the external load has 200 A.
TEST(FirmwareProcedure, EndConditionsAreScaledByTheSourceOfTheCurrent)
{
    // The external flag is set for all cases, but the first two step types keep the board's own
    // ranges. For the external ones, a fifth of 200 A is 40 A, a fifth of 100 A * 50 V is 1000 W,
    // and 1.0 * 50 V / 100 A is 0.5 ohm.
    constexpr quint16 externalCharge = 0x108, externalDischarge = 0x109;
    const std::tuple<quint16, CompiledEnd, const char *> cases[] = {
        {chargeAtCurrent, {.type = 38, .value = 4 * 65535}, "Current|=|5.0000000000"},
        {dischargeAtPower, {.type = 7, .value = 0x1'0000}, "Resist|=|0.25000000"},
        {externalDischarge, {.type = 4, .value = 13107, .range = 0x11}, "Current|=|40.0000000"},
        {externalCharge, {.type = 4, .value = 4 * 65535}, "Current|=|50.0000000"},
        {externalCharge, {.type = 6, .value = 0x3333'3333}, "Power|=|1000.00000000"},
        {externalCharge, {.type = 7, .value = 0x1'0000}, "Resist|=|0.50000000"},
    };
    for (const auto &[type, end, text] : cases)
        EXPECT_EQ(textOf(decoded({.type = type, .ends = {end}}, 1, 1).Ends[0]), text);
}

TEST(FirmwareProcedure, ListsSkipTheRangeSwitchesAndStayInTheirRows)
{
    std::vector<CompiledEnd> ends = {{.type = 38}, {.type = 38}, {.type = 39}};
    // Keeps the three range switches in front and adds 27 cycle conditions, more than the rows
    // checked below.
    ends.resize(30, {.type = 3, .value = 12, .goTo = 7});
    const StepParamStr step = decoded({.type = chargeAtCurrent | 0x1000,
                                       .ends = ends,
                                       .reports = std::vector<CompiledEnd>(9, {5, 1, 13107})});
    EXPECT_EQ(step.Range, 'A');
    EXPECT_EQ(textOf(step.Ends[0]), "||");
    // The target step follows the value without a separator: "12", then "007".
    EXPECT_EQ(textOf(step.Ends[15]) + step.Ends[15].Step, "CycleNum|=|12007");
    EXPECT_EQ(step.Report[7].Value, "1.000000");
}

TEST(FirmwareProcedure, APulseIsSpreadOverFiveEnds)
{
    // One compiled end becomes five rows: 13107 is a fifth of 20 A; 10 hundredths are the time on;
    // 10 + 40 = 50 hundredths are the period; 3 is taken as it is; and 4 is stored one too low,
    // giving 5 pulses.
    const StepParamStr step =
        decoded({.type = 0x114, .ends = {{.type = 21, .oper = 0, .work = {13107, 10, 40, 3, 4}}}});
    QStringList ends;
    for (int i = 0; i < 5; ++i)
        ends << textOf(step.Ends[i]);
    EXPECT_THAT(ends, ElementsAre("PulseLow||4.00000000", "PulseOn|=|0.10000000", "Period|=|0.50000000",
                                  "Rprt/Stp|=|3", "Puls/Rpt|=|5"));
    EXPECT_EQ(trim(step.Report[1].Value), "10000");
}

TEST(FirmwareProcedure, IsSavedAsAProcedureFile)
{
    TReadDataFile file(
        FileBuilder({.compiled = {{.type = chargeAtCurrent, .ends = {{}}}, {.type = 7}}}).save());
    test::must(file.SaveFWProcedureToFile("C:\\data\\board.000"));
    // Reading the file back with the ordinary procedure reader shows that it is a valid procedure,
    // not just that something was written.
    const TReadProcFile saved = test::must(TReadProcFile::fromFile("C:\\data\\board.000"));
    EXPECT_EQ(saved.Description, "Controller board version of the test procedure.");
    ASSERT_EQ(saved.stepCount(), 2);
    // As in the rows above, index 0 is no step, so the charge is at 1; the step of type 7 is the
    // second that is counted.
    EXPECT_EQ(saved.ProcArrayStr[1].SType, " Charge ");
}
