#include "engine/start/tests/compiler/compilerfixture.h"

namespace engine::start {
namespace {

using records::dlERParam;
using Words = std::array<int, 8>;

constexpr qint64 never = 0x7FFF'7FFF'FFFE; // also for a reader of the low 32 bits

const Change oneThermocouple = [](CompileTarget &t) { t.auxInputs[1] = 1; };
const Change millisecondPulses = [](CompileTarget &t) { t.board.SWFlags = 1; };
const Change externalCharger = [](CompileTarget &t) {
    t.ext = {.mode = 1, .ECCmax = 100, .Flags = 1, .ECCmaxV = 20};
};
const Change shortestTimes = [](CompileTarget &t) {
    t.settings.T5MinStepTime = 100, t.settings.T5MinRepTime = 50;
};

const Change strongLoad = [](CompileTarget &t) { t.channel.dis.Imax = 2 * t.channel.chg.Imax; };

Step ending(const char *type, const char *value, const char *oper = ">= ", Step step = charge("1"))
{
    return step.end(type, oper, value);
}

Step pulse(const char *onTime, const char *period, const char *reports = "4", Step step = discharge("5"),
           const char *low = "2.5")
{
    step.SType = "Pls Dis ";
    return step.end("PulseLow", "=  ", low)
        .end("PulseOn", "=  ", onTime)
        .end("Period", "=  ", period)
        .end("Rprt/Stp", "=  ", reports)
        .end("Puls/Rpt", "=  ", "10");
}

Step timed(const char *kind, Step step)
{
    return step.report("", kind).report("", "").report("", "").report("", "999");
}

dlERParam recordOf(const CompiledStep &compiled, int index = 0)
{
    return platform::valueAt<dlERParam>(compiled.ends, index * 32);
}

Words wordsOf(const dlERParam &record)
{
    Words words;
    for (std::size_t index = 0; index < words.size(); ++index)
        words[index] = record.WorkArea[index];
    return words;
}

TEST(Conditions, AreScaledIntoTheBoardsUnits)
{
    struct Case {
        Step step;
        int type, oper;
        qint64 value;
        std::vector<Change> changes = {};
        Words words = {};
        int index = 0; // reports follow the ends' terminator
    };
    Step canEnd = ending("Speed", "4");
    canEnd.Ends[0].aiId = "CAN";
    const Step external("Ext Chg ", "Current ", "1");
    const Case cases[] = {
        {ending("HC Time ", "1:0:0"), 25, 2, 360000},
        {ending("StepTime", "0:1:0"), 1, 2, 188, {systemType(1)}}, // 0.32 s
        {ending("StepTime", "1"), 1, 2, 25, {systemType(3)}},      // 0.04 s
        {ending("StepTime", "1"), 1, 2, 99, {[](CompileTarget &t) {
             t.board.SpecialDevice[0] = std::byte('4');
         }}},
        {ending("CycleNum", "12"), 3, 2, 12},
        {ending("Current ", "1", "<= ", rest()), 4, 3, -1},
        {ending(" Power  ", "37.5"), 6, 2, -1073741825},
        {ending(" Resist ", "0.2"), 7, 2, 0x28000},
        {ending("Amp Hour", "0.5C"), 8, 2, 23592600000},
        {ending(" HC AHr ", "1"), 10, 2, 2359260000, {board(0)}},
        {ending("Watt Hr ", "50"), 9, 2, 1546188226200000, {board(4)}},
        {ending("Watt Hr ", "5"), 9, 2, 1546188226200000},
        {ending("HC1 WHr ", "81920"), 15, 2, 6886003824351248384, {}, {0, 0, 0, 0, 0, 0, 0, 1}},
        {ending("Prev Ahr", "255"), 12, 2, 65280},
        {ending("LHC Whr ", "300"), 17, 2, 655350000},
        {ending("LHC Ahr ", "0.5", ">* "), 16, 10, 256, {strongLoad}},
        {ending("LHC Ahr ", "0.5", ">* ", discharge("1")), 16, 10, 64, {strongLoad}},
        {ending("Volt/hr ", "1000"), 22, 2, 300000},
        {ending(" mA/hr  ", "-1000"), 28, 2, -1490000},
        {ending("I/O : In", "1X0XXXXX", " = "), 37, 1, 0xA080},
        {ending("I/O : In", "1X0XXXXX", " = "), 37, 1, 0, {[](CompileTarget &t) {
             t.settings.Special_GUI = 4;
         }}},
        {ending("DegreesC", "0/2", "+d1"), 35, 8, 12000 * 65536},
        {ending("Current ", "50", ">= ", external), 4, 2, 327675, {externalCharger}},
        {ending(" Power  ", "500", ">= ", external), 6, 2, 0x40000000, {externalCharger}},
        {ending("Current ", "25", ">= ", external),
         4,
         2,
         16384,
         {externalCharger, [](CompileTarget &t) { t.ext.Flags = 0; }}},
        // What the PC watches
        {ending("Voltage ", "0.01", "<pk"), 1, 1, never},
        {ending("Current ", "1/2", "-d2"), 1, 1, never},
        {ending("Current ", "0.1", "<= ", Step("SMB Chg ")), 1, 1, never},
        {ending("Themocpl", "1/45"), 1, 1, never, {oneThermocouple}},
        {ending("User Def", "max(E,1)>2"), 1, 1, never},
        {canEnd, 1, 1, never},
        {charge("1").report(" SetVar ", "V1=2,3"), 3, 1, 0, {}, {}, 1},
        {charge("1").report("SendMail", "").report("StepTime", "2").report("StepTime", "1"),
         1,
         1,
         200,
         {systemType(7)},
         {},
         1},
        {charge("1").report("Max Rate", ""), 47, 1, 0, {board(3)}, {}, 1},
        // Settings in the work area
        {ending("Reps    ", "3", " = ", Step("AC Imp C", "Current ", "1"))
             .end("", "", "20")
             .end("", "", "30")
             .end("", "", "40"),
         39,
         5,
         0x10000,
         {systemType(3)},
         {30, 20, 3, 40, 0}},
        {ending("Imp     ", "1.25", ">= ", Step("AC Imp  ", "Current ", "1")).end("", "", "20"),
         41,
         2,
         0,
         {systemType(3)},
         {0, 20, 1, 2500}},
        {ending("CycleNum", "1", " = ", Step("Scan    ", "Current ", "1/-0.5")),
         3,
         1,
         1,
         {},
         {0, 0, 0, 0, 0, 0, 0x8020, 50298}},
        {ending("CycleNum", "1", " = ", Step("Scan    ", "Voltage ", "0.01")),
         3,
         1,
         1,
         {},
         {0, 0, 0, 0, 0, 0, 1, 20362}},
        {ending("Voltage ", "3", "<= ", Step("EMLP Dis", "", "P")), 22, 3, 0, {board(3)}},
        // Pulses
        {pulse("0.02", "0.05"), 21, 0, 0, {}, {16384, 2, 3, 4, 9}},
        {pulse("0.08", "0.2"), 21, 0, 0, {systemType(3)}, {16384, 2, 3, 4, 10}},
        {pulse("0.002", "0.05"), 21, 1, 0, {millisecondPulses}, {16384, 8, 5, 4, 9, 0, 0, 3277}},
        {pulse("0.08", "0.2"), 21, 0, 0, {systemType(3), strongLoad}, {8192, 2, 3, 4, 10}},
        {pulse("0.0004", "0.05"), 21, 2, 0, {}, {16384, 1800, 5, 4, 10, 0, 0, 2621}},
        {timed("3", pulse("0.002", "0.05")), 21, 2, 0, {}, {16384, 9800, 5, 4, 10, 0, 0, 13107}},
        {pulse("500", "0"), 21, 2, 0, {}, {16384, 2300, 1, 4, 10, 0, 0, 3277}},
        {pulse("150.00", "300.00"), 21, 0, 0, {}, {16384, 15000, 15000, 4, 9}},
        {pulse(".00000055", "0"), 21, 2, 0, {}, {16384, 2550, 1, 4, 10}},
        {pulse("0.02", "0.05", "4", Step("", " Power  ", "25"), "12.5"),
         21,
         0,
         0,
         {},
         {0, 2, 3, 4, 9, 0, 0x4000}},
        {Step("Pls Dis ", "Current ", "1").end("PulseLow", "=  ", "2"),
         21,
         5,
         0,
         {board(3, 1)},
         {0, 5000, 1, 19660}},
    };
    for (const Case &c : cases) {
        SCOPED_TRACE(&c - cases);
        const Refusable<CompiledStep> compiled = compileOne(c.step, c.changes);
        ASSERT_TRUE(compiled) << testing::PrintToString(eventsOf(compiled));
        const dlERParam record = recordOf(*compiled, c.index);
        EXPECT_EQ(std::tuple(+record.SType, +record.Oper, +record.Value),
                  std::tuple(c.type, c.oper, c.value));
        EXPECT_EQ(wordsOf(record), c.words);
    }
}

TEST(Conditions, AreRefusedWhereTheBoardCannotKeepThem)
{
    struct Case {
        std::vector<int> events;
        Step step;
        std::vector<Change> changes = {};
    };
    const Case cases[] = {
        {{101}, ending("StepTime", "0:1:30"), {systemType(2)}},
        {{124}, ending("StepTime", "0.09"), {systemType(5), shortestTimes}},
        {{160}, ending("StepTime", "0.1").report("StepTime", "0.04"), {systemType(5), shortestTimes}},
        {{104}, ending(" HC AHr ", "1"), {[](CompileTarget &t) { t.board.minorTic = 1000; }}},
        {{89}, ending("Current ", "-1")},
        {{53, 91}, ending(" Power  ", "51")},
        {{63, 92}, ending(" Resist ", "0")},
        {{62, 93}, ending("Volt/hr ", "-1")},
        {{59, 94}, ending(" mA/hr  ", "1E6")},
        {{59}, ending("Current ", "101", ">= ", Step("Ext Chg ", "Current ", "1")), {externalCharger}},
        {{100}, ending("Themocpl", "2/45"), {oneThermocouple}},
        {{113}, ending(" Therm_T", "1/45")},
        {{126}, charge("1").report("StepTime", "1").report("Max Rate", ""), {board(3)}},
        {{127}, charge("1").report("Max Rate", "")},
        {{83}, charge("1").report("SMB Ext ", "")},
        {{96}, pulse("0.02", "0.05"), {board(4, 1)}},
        {{97}, pulse("0.005", "0.015")},
        {{97}, pulse("500", "0").report("", "").report("", "15000")},
        {{98}, pulse("0.0004", "0.05"), {specialRange(3)}},
        {{99}, pulse("0.0004", "0.05"), {externalCharger}},
        {{89}, pulse("0.02", "0.05", "4", discharge("5"), "-1")},
        {{59}, pulse(".00000055", "0", "4", discharge("5"), "11")},
        {{300}, pulse("0.02", "0.05", "70000")},
        {{302}, pulse("0.05", "0.2"), {systemType(3)}},
        {{303}, pulse("0.00005", "0.05")},
        {{303}, pulse("0.06", "0.05")},
        {{305}, pulse("0.02", "321")},
        {{306}, pulse("0.015", "0.05"), {millisecondPulses}},
        {{307}, pulse("0.002", "0.05")},
        {{308}, pulse("0.0004", "0.05"), {millisecondPulses}},
        {{309}, pulse("0.0004", "0.05", "4", Step("", " Resis  ", "1"))},
    };
    for (const Case &c : cases)
        EXPECT_EQ(eventsOf(compileOne(c.step, c.changes)), c.events) << &c - cases;

    EXPECT_FALSE(compileOne(ending("Themocpl", "0/45"), {oneThermocouple}));
    EXPECT_FALSE(compileOne(ending("Amp Hour", "1E12")));
    EXPECT_FALSE(compileOne(ending(" SetVar ", "VAR1=2"))) << "a report's action, which nobody would judge";
    EXPECT_FALSE(compileOne(pulse("0.02", "0.05"), {board(1, 5)}));
    const Step trayAction = charge("1").end("Voltage ", ">= ", "4", "200");
    EXPECT_FALSE(compileOne(trayAction));
    EXPECT_EQ(recordOf(compileOne(trayAction, {systemType(1)}).value()).SGoto, 200);
    const Step impedance("AC Imp  ", "Current ", "1");
    EXPECT_TRUE(compileOne(impedance, {systemType(3)}));
    EXPECT_FALSE(compileOne(Step(impedance).end("Reps    ", " = ", "1", "200"), {systemType(3)}));
}

TEST(Conditions, OfAPulseInResistanceModeCarryBothLevels)
{
    const dlERParam record =
        recordOf(compileOne(pulse("0.02", "0.05", "4", Step("", " Resis  ", "0.2"), "2")).value());
    EXPECT_EQ(std::pair(+record.pwrIon, +record.extPos_loopCnt), std::pair(2, 0x8000));
    EXPECT_EQ(wordsOf(record), (Words{0, 2, 3, 4, 9, 0x4000, 0}));
}

TEST(Conditions, OfALevelBeforeARangeChangeEndEarlier)
{
    const auto level = [](char range) {
        return Step("Pls Dis ", "Current ", "1", range).end("PulseLow", "=  ", "2");
    };
    const auto procedure =
        compile({rest(), level('1'), level('1'), level('2')}, changed({board(3, 1)})).value();
    for (const auto &[index, counts] : {std::pair{1, 5000}, {2, 4750}, {3, 5000}})
        EXPECT_EQ(platform::valueAt<quint16>(procedure.endArea, procedure.steps[index].EndPtr + 18), counts);
}

} // namespace
} // namespace engine::start
