#include "engine/start/tests/compiler/compilerfixture.h"

#include "platform/texts/text.h"

namespace engine::start {
namespace {

const Change external = [](CompileTarget &t) { t.ext = {.mode = 3, .EPCslope = 1, .EPCoffset = -100}; };
const Change combined = [](CompileTarget &t) { t.isCombined = true, t.nextChannel = t.channel; };
const Change balancer = [](CompileTarget &t) { t.balancerBoards = 1; };
const Change large = [](CompileTarget &t) { t.channel.dis.Imax = 121; };
const Change hyper = specialRange(4);

// Whose single-precision numbers lie a little below 0.7 and 4.2.
const Change odd = [](CompileTarget &t) {
    t.channel.chg.Imax = t.channel.chg.Ilim = 0.7f;
    t.channel.maxV = t.channel.chg.Vsafe = 4.2f;
};

Change model(const char16_t *name)
{
    return [=](CompileTarget &t) { platform::setField(t.board.BrdVersion, QStringView(name)); };
}

Change calibration(float slope, float offset)
{
    return [=](CompileTarget &t) {
        t.channel.chg.Islope3 = t.channel.chg.Vslope = slope;
        t.channel.chg.Ioffset3 = t.channel.chg.Voffset = offset;
    };
}

Change smartBattery(int board)
{
    return [=](CompileTarget &t) {
        t.settings.Smart_Battery_Boards = t.settings.SMB2_Boards = t.settings.SMB3_Boards = 1;
        t.SMBbrd = board;
    };
}

Step impedance(const char *type = "AC Imp  ", char range = '4')
{
    return Step(type, "Current ", "2.5", range).end("StepTime", " = ", "1");
}

Step emlp(const char *type, const char *voltage, char range = '2')
{
    return Step(type, "", "Profile", range).end("Voltage ", ">= ", voltage, "004");
}

TEST(StepKinds, GetTheirCodesAndLimits)
{
    struct Case {
        Step step;
        const char *record; // without EndPtr
        int conditions;
        std::vector<Change> changes = {};
    };
    const Case cases[] = {
        {Step("AdvCycle"), "0300 ffff ffff ffffffff ffffffff", 0},
        {Step("EndOnCyc"), "0301 ffff ffff ffffffff ffffffff", 0},
        {Step(" Pause  "), "0500 ffff ffff ffffffff ffffffff", 0},
        {Step("  Do 3  "), "0c00 0000 0000 00000000 00000000", 0},
        {Step("SubRout ", "", "Cells 1,2"), "1a00 0000 ffff ffffffff ffffffff", 2},
        {Step("  FRA   "), "1a00 0100 0000 ffffffff ffffffff", 2},
        {Step("EnvChmbr")
             .end("DegreesC", " = ", "25")
             .end("RelHum% ", " = ", "50", "")
             .end("EVRamp  ", "", "1"),
         "1600 ffff ffff ffffffff ffffffff", 4},
        {Step("Chg Func", "Current ", "2.5|f(a,1)"), "0101 0040 feff ffffffff ffffffff", 2},
        {Step("Dis Func", "Current ", "2.5|a"), "0201 0040 0100 ffffffff ffffffff", 2},
        {Step("SMB Chg "), "0100 0100 feff ffffffff ffffffff", 2},
        {Step("SMB Refr"), "0400 0000 0000 00000000 00000000", 2},
        {Step("Set SMB "), "1d00 ffff ffff ffffffff ffffffff", 0, {smartBattery(3)}},
        {charge("~2.5"), "0101 0040 414d5053204b6d6f6465", 2},
        {Step("GSM DIS ", "Current ", "2.5").limit("Voltage ", "1"), "0601 0040 ffff ffffffff ffffffff", 1},
        {Step("Ext Dis ", "Current ", "2.5"), "0901 0040 ffff ffffffff ffffffff", 2, {external}},
        {Step("EPC     ", "PulseCnt", "1000", '2'), "0805 ffff e003e8e003e8 3280 0080", 2, {external}},
        {Step("I/O Out ", "", "1X0XXXXX"), "1500 ffff 80a0 ffffffff ffffffff", 0},
        {Step("I/O Out ", "", "1X0XXXXX"), "1500 ffff 0000 ffffffff ffffffff", 0, {[](CompileTarget &t) {
             t.settings.SW_DIG_OUT_Boards = 1;
         }}},
        {Step("Scan    ", "Voltage ", "-0.01"), "1702 ffff 0000 ffffffff ffffffff", 2},
        {Step("Scan    ", "Current ", "-2.5"), "1701 00c0 ffff ffffffff ffffffff", 2},
        {Step("Cell Bal", "Cells", "8").end("Sample T", "", "1").end("Finish T", "", "1"),
         "0400 0000 0000 00000000 00000000",
         3,
         {balancer}},
        {Step("Cell Bal", "Cells", "8").end("Sample T", "", "1"),
         "0800 0000 0000 00000000 00000000",
         3,
         {balancer, systemType(7)}},
        {impedance(), "1b01 0040 0000 ffffffff ffffffff", 2, {model(u"R298")}},
        {impedance(), "1c01 0040 0000 ffffffff ffffffff", 2, {systemType(2)}},
        {impedance("AC Imp C"), "1b01 0040 ffff ffffffff ffffffff", 2, {systemType(3)}},
        {emlp("EMLP Dis", "3"), "1400 ffff ffff ffffffff ffffffff", 3, {board(3, 1)}},
        {Step("Pls Dis ", "Current ", "0.2", 'A').end("PulseLow", "", "3"),
         "1401 3d0a 0000 ffffffff ffffffff",
         2,
         {board(3, 1)}},
        {discharge("0.5"), "0101 0080 ffff ffffffff ffffffff", 2, {hyper}},
        {charge("0.7").limit("Voltage ", "4.2"), "0101 ffff ffff ffffffff ffffffff", 2, {odd}},
        {charge("2.5", '1'), "0101 0040 ffff ffffffff ffffffff", 2, {board(5)}},
        // System type 4 takes the small range when it suffices, and has a smallest set point.
        {charge("0.5", '3'), "0101 0080 ffff ffffffff ffffffff", 2, {systemType(4)}},
        {discharge("0.5", 'A'), "0201 0080 0000 ffffffff ffffffff", 2, {systemType(4)}},
        {charge("1.5", '2'), "0101 6626 ffff ffffffff ffffffff", 2, {systemType(4)}},
        {charge("0"), "0101 0a00 ffff ffffffff ffffffff", 2, {systemType(4)}},
        {Step(" Charge ", " Power  ", "2.5", 'A'),
         "0103 ffff ffff 00000080 ffffffff",
         2,
         {systemType(4), [](CompileTarget &t) { t.presentVoltage = 52428; }}},
        // System type 5 gets calibrated codes, which don't wrap.
        {charge("2.5").limit("Voltage ", "2.5"),
         "0101 401f 403f ffffffff ffffffff",
         2,
         {systemType(5), calibration(2, 384)}},
        {charge("2.5"),
         "0101 801e ffff ffffffff ffffffff",
         2,
         {systemType(5), calibration(2, 384), combined}},
        {charge("0"), "0101 0000 ffff ffffffff ffffffff", 2, {systemType(5), calibration(1, 384)}},
        {charge("9"), "0101 ffff ffff ffffffff ffffffff", 2, {systemType(5), calibration(0.5, 0)}},
        // Beside a voltage that would be no limit.
        {charge("10").limit("Voltage ", "2.5"), "0101 feff 0080 ffffffff ffffffff", 2, {systemType(5)}},
        {Step("Dischrge", "Voltage ", "2.5").limit("Current ", "10"),
         "0202 feff 0080 ffffffff ffffffff",
         2,
         {systemType(5)}},
    };
    for (const Case &c : cases) {
        SCOPED_TRACE(QString("%1: %2").arg(&c - cases).arg(c.step.SType).toStdString());
        const Refusable<CompiledStep> compiled = compileOne(c.step, c.changes);
        ASSERT_TRUE(compiled) << testing::PrintToString(eventsOf(compiled));
        EXPECT_EQ(platform::bytesOf(compiled->step).first(14).toByteArray(), hex(c.record));
        EXPECT_EQ(compiled->ends.size(), 32 * c.conditions);
    }
}

TEST(StepKinds, AreRefusedWhereTheyCannotRun)
{
    struct Case {
        int event; // 0: passes
        Step step;
        std::vector<Change> changes = {};
        int number = 2;
    };
    const Step pulse("Pls Chg ", "Current ", "1"), scan("Scan    ", "Voltage ", "0.01");
    const Step voltageCharge(" Charge ", "Voltage ", "4");
    const auto restOf = [](const char *time) { return rest().end("StepTime", " = ", time); };
    const Case cases[] = {
        {119, scan, {}, 1},
        {50, Step("  EDA   "), {}, 1},
        {0, Step("  FRA   "), {}, 1},
        {51, impedance(), {}, 1},
        {170, pulse, {}, 1},
        {155, restOf("0:0:4"), {systemType(4)}, 1},
        {0, restOf("0:0:5"), {systemType(5)}, 1},
        {172, charge("1"), {systemType(6)}, 1},
        {173, rest(), {systemType(6)}, 1},
        {174, restOf("10").end("Voltage ", ">= ", "4"), {systemType(6)}, 1},
        {175, restOf("9.99"), {systemType(6)}, 1},
        {176, charge("1").limit("Voltage ", "0.2999"), {systemType(6)}},
        {0, charge("1").limit("Voltage ", "0.3"), {systemType(6)}},
        {171, scan, {board(6)}},
        {121, scan, {[](CompileTarget &t) { t.isHighPowerBoard = true; }}},
        {57, Step("Scan    ", "Voltage ", "0.01", 'A')},
        {64, Step(scan).limit("Current ", "-1")},
        {128, pulse, {combined}},
        {103, Step("Pls Dis ", " Power  ", "1", 'A')},
        {105, pulse, {[](CompileTarget &t) { t.settings.VMaxCheck = 1; }}},
        {109, Step("Ext Chg ", "Voltage ", "1", 'A'), {external}},
        {108, Step("Ext Dis ", "Current ", "1")},
        {111, Step("EPC     ", "PulseCnt", "1"), {external}},
        {123, Step("SMB Chg ", "", "", 'A')},
        {52,
         Step(" Charge ", "Voltage ", "4", 'A'),
         {specialRange(1), [](CompileTarget &t) { t.channel.chg.Ratio1 = 50.5; }}},
        {185, impedance(), {combined}},
        {521, impedance("AC Imp C")},
        {84, impedance("AC Imp  ", 'A').limit("Voltage ", "1")},
        {122, impedance(), {large}},
        {85, impedance(), {large, specialRange(1)}},
        {0, impedance("AC Imp  ", '1'), {large, specialRange(1), model(u"R358")}},
        {88, impedance(), {model(u"R713")}},
        {87, impedance()},
        {177, emlp("EMLP Chg", "4")},
        {178, emlp("EMLP Chg", "4", 'A'), {board(3)}},
        {179, emlp("EMLP Chg", "5.1"), {board(3)}},
        {180, emlp("EMLP Chg", "4").end("StepTime", " = ", "1"), {board(3)}},
        {181, Step("Cell Bal", "Cells", "9"), {balancer}},
        {83, Step("Set SMB ")},
        {82, Step("Set SMB "), {smartBattery(2)}},
        {167, Step("Dischrge", "Voltage ", "1"), {hyper}},
        {166, discharge("1").limit("Voltage ", "1"), {hyper}},
        {165, scan, {hyper}},
        {114, pulse, {systemType(4)}},
        {118, Step("SubRout "), {systemType(4)}},
        {115, charge("1", 'A'), {systemType(5)}},
        {125, Step("SubRout "), {systemType(5)}},
        {125, Step("Chg Func", "Current ", "1|VAR1"), {systemType(1)}},
        {125, Step("SMB Chg ", "Current ", "1"), {systemType(1)}},
        {161, charge("1").limit("Voltage ", "4").limit(" Power  ", "4"), {systemType(5)}},
        {162, charge("1").limit(" Power  ", "4"), {systemType(5)}},
        {163, Step(voltageCharge).limit(" Power  ", "4"), {systemType(5)}},
        {164, Step(" Charge ", " Power  ", "4").limit("Voltage ", "4"), {systemType(5)}},
        {168, voltageCharge, {systemType(5)}},
        {169, Step("Dischrge", "Voltage ", "3"), {systemType(5)}},
    };
    for (const Case &c : cases)
        EXPECT_EQ(eventsOf(compileOne(c.step, c.changes, c.number)),
                  c.event ? std::vector{c.event} : std::vector<int>())
            << &c - cases;
    EXPECT_FALSE(compileOne(Step("Ext Chg ", "Current ", "1")));
}

} // namespace
} // namespace engine::start
