#include "engine/start/tests/compiler/compilerfixture.h"

#include "engine/link/vocabulary.h"
#include "records/procedures/endkinds.h"

#include <random>

namespace engine::start {
namespace {

using platform::valueAt;
using testing::ElementsAre;
using testing::ElementsAreArray;

QByteArray stepBytes(const CompiledProcedure &procedure, int index)
{
    return platform::bytesOf(procedure.steps.at(index)).toByteArray();
}

// Type, operator, value, goto and range; the rest of a record is zero.
QByteArray condition(int type, int oper, qint64 value, int target, int range)
{
    QByteArray record(32, 0);
    record[0] = char(type);
    record[1] = char(oper);
    record.replace(2, 8, platform::bytesOf(value));
    record[10] = char(target);
    record[15] = char(range);
    return record;
}

TEST(Compiler, LaysOutAProcedureAsTheBoardReadsIt)
{
    Step first =
        charge("2.5").limit("Voltage ", "2.5").end("StepTime", " = ", "0:1:30").report("StepTime", "0:0:0.5");
    first.Option1 = 'Y';
    first.Listing = "ialc";
    const auto procedure =
        compile(
            {first,
             discharge("1.5", '2').end("Current ", "<= ", "1.9", "003").end("Voltage ", "<= ", "1", "004"),
             rest().end("TestTime", " = ", "1:30", "004").report(" No Rpt ", ""), endStep()})
            .value();

    EXPECT_EQ(stepBytes(procedure, 0), hex("0181 0040 0080 ffffffff ffffffff 0000"));
    EXPECT_EQ(stepBytes(procedure, 1), hex("0201 ffbf 0000 ffffffff ffffffff 8000"));
    EXPECT_EQ(stepBytes(procedure, 2), hex("0400 0000 0000 00000000 00000000 0001"));
    EXPECT_EQ(stepBytes(procedure, 3), hex("0700 ffff ffff ffffffff ffffffff 8001"));
    EXPECT_EQ(stepBytes(procedure, 4), hex("0707 0707 0707 07070707 07070707 8001"));
    EXPECT_EQ(stepBytes(procedure, 5), QByteArray(16, 7));
    EXPECT_EQ(procedure.endArea, condition(1, 1, 9000, 2, 0) + condition(0, 1, 0, 0, 0)
                                     + condition(1, 1, 50, 0, 0) + condition(0, 1, 0, 0, 0)
                                     + condition(4, 3, -3278, 3, 0x22) + condition(5, 3, 13107, 4, 0x22)
                                     + condition(0, 1, 0, 0, 0x22) + condition(0, 1, 0, 0, 0x22)
                                     + condition(2, 1, 363000, 4, 0x33) + condition(0, 1, 0, 0, 0x33)
                                     + condition(20, 1, 0, 0, 0x33) + condition(0, 1, 0, 0, 0x33));
    EXPECT_THAT(procedure.IalcSteps, ElementsAre(1, 0, 0, 0));
}

TEST(Compiler, GivesTheBoardACodeForEachRangeWhenItChoosesTheRange)
{
    const auto procedure = compile({charge("1.5", 'A')
                                        .limit("Voltage ", "4")
                                        .limit(" Power  ", "7.5")
                                        .limit(" Resis  ", "2")
                                        .end("Current ", "<= ", "2")})
                               .value();

    EXPECT_EQ(stepBytes(procedure, 0), hex("0111 6626 cccc 66666626 00400000 0000"));
    EXPECT_EQ(procedure.endArea.first(64), hex("ffff ffbf cc4c 6626  cccc cccc cccc cccc"
                                               "ffffffff ffffffbf cccccc4c 66666626"
                                               "00800200 00400100 00800000 00400000")
                                               + QByteArray(16, 0));
    EXPECT_EQ(procedure.endArea.sliced(64, 32), condition(38, 3, 131070, 2, 0));
}

TEST(Compiler, ChoosesTheSmallestRangeThatTheBoardHasAndScalesToIt)
{
    struct Case {
        Step step;
        int boardType, specialRange, rangeByte, code;
    };
    const Case cases[] = {
        {charge("0.5", 'A'), 1, 0, 0x33, 32768},
        {charge("1", 'a'), 1, 0, 0x22, 32768},
        {charge("1", 'A'), 1, 2, 0x11, 13107},
        {charge("1", 'A'), 7, 0, 0, 6554},
        {charge("3", 'A'), 6, 0, 0, 19660},
        {charge("1", 'A').end("Current ", "<= ", "8"), 1, 0, 0, 6554},
        {charge("0.5C", 'x'), 1, 0, 0, 6554},
        {charge("1", '2'), 2, 0, 0, 6554},
        {charge("1", '1'), 0, 0, 0, 6554}, // the full range is all that this board has
        {charge("1", 'A'), 4, 0, 0, 6554},
    };
    for (const Case &c : cases) {
        SCOPED_TRACE(&c - cases);
        CompileTarget target = tenAmpereChannel();
        target.board.brdType = quint8(c.boardType);
        target.board.SpecialRange = quint8(c.specialRange);
        const auto procedure = compile({c.step}, target).value();
        EXPECT_EQ(+procedure.steps[0].SType, 0x0101);
        EXPECT_EQ(+procedure.steps[0].ILim, c.code);
        EXPECT_EQ(procedure.endArea[15], c.rangeByte);
    }
}

// In the range of such an end a coin cell would get a current of coarse steps.
TEST(Compiler, LeavesTheRangeToTheBoardWhereOnlyAGuardNeedsALargerOne)
{
    const auto guarded = [](Step step) { return step.end("Current ", ">= ", "8"); };
    const Change farApart = [](CompileTarget &target) { target.channel.chg.Ratio1 = 51; };
    const Change withoutOthers = [](CompileTarget &target) {
        target.channel.chg.Ratio2 = target.channel.chg.Ratio3 = 0;
    };
    struct Case {
        Step step;
        bool isLeft;
        std::vector<Change> changes = {};
    };
    for (const Case &c : {Case{guarded(charge("0.05", 'A')), true},
                          {guarded(discharge("0.05", 'A')), true},
                          {guarded(discharge("0.05", 'A')), true, {systemType(4)}},
                          {guarded(charge("0.01", 'A')), true, {specialRange(1)}},
                          {guarded(charge("0.01", 'A')), true, {specialRange(1), withoutOthers}},
                          {guarded(charge("0.01", 'A')), false, {specialRange(1), farApart}},
                          {guarded(charge("0.05", 'A')), false, {board(0)}},
                          {guarded(charge("0.2", 'A')), false}, // fine enough
                          {guarded(charge("0.05", 'A')).report("Current ", "3"), false}}) {
        SCOPED_TRACE(testing::Message() << c.step.SType.toStdString() << c.step.Value.toStdString());
        const auto compiled = compileOne(c.step, c.changes);
        ASSERT_TRUE(compiled) << testing::PrintToString(eventsOf(compiled));
        EXPECT_EQ((compiled->step.SType & autoRangeBit) != 0, c.isLeft);
    }
}

// What is left to the board takes more room in its table.
TEST(Compiler, HoldsALongProcedureWithGuardsOnSystemType3)
{
    std::vector<Step> steps(20, discharge("0.5", 'A')
                                    .end("StepTime", " = ", "1:0:0")
                                    .end("Voltage ", "<= ", "1")
                                    .end("Current ", ">= ", "8")
                                    .report("StepTime", "0:1:0")
                                    .report("Voltage ", "0.1"));
    steps.insert(steps.begin(), rest().end("StepTime", " = ", "0:1:0"));
    steps.push_back(endStep());
    EXPECT_THAT(eventsOf(compile(steps, onSystem(3))), ElementsAre());
}

// A board with a single range leaves all ranges equal, also for the one that replaces it.
TEST(Compiler, ChoosesNoRangeThatNobodyHasSetUp)
{
    const Step first = rest().end("StepTime", " = ", "0:0:10");
    const Step steps[] = {charge("0.1", 'A'),
                          discharge("0.1", 'A'),
                          charge("0.1", 'A').limit("Voltage ", "4"),
                          Step(" Charge ", "Voltage ", "4", 'A'),
                          Step("Dischrge", " Power  ", "0.1", 'A'),
                          charge("0", 'A')};
    for (const int type : {0, 3, 4, 6, 7}) {
        for (const Step &step : steps) {
            SCOPED_TRACE(testing::Message() << "system type " << type << ", step " << &step - steps);
            CompileTarget target = onSystem(type);
            for (records::CdParm *side : {&target.channel.chg, &target.channel.dis})
                side->Ratio1 = side->Ratio2 = side->Ratio3 = 1;
            const auto procedure = compile({first, step, rest()}, target);
            ASSERT_TRUE(procedure) << testing::PrintToString(eventsOf(procedure));
            EXPECT_EQ(procedure->steps[1].SType & autoRangeBit, 0);
            EXPECT_EQ(procedure->endArea[procedure->steps[1].EndPtr + 15], 0);
        }
    }
}

TEST(Compiler, ChoosesARangeThatHoldsTheCurrentInItsOwnDirection)
{
    CompileTarget target = tenAmpereChannel();
    target.channel.chg.Imax = 5;
    for (const auto &[step, rangeByte, code] :
         {std::tuple(charge("0.8", 'A'), 0x22, 52428), {discharge("0.8", 'A'), 0x33, 52428}}) {
        const auto procedure = compile({step}, target).value();
        EXPECT_EQ(+procedure.steps[0].ILim, code);
        EXPECT_EQ(procedure.endArea[15], rangeByte);
    }
}

// The range has to be settled before the first set point is known.
TEST(Compiler, LeavesRoomInAutomaticRangeForWhatFormulasSet)
{
    const auto function = [](char range, const char *value = "0.1|VAR1|2") {
        return Step("Chg Func", "Current ", value, range);
    };
    const Step pulse = Step("Pls Dis ", "Current ", "0.100000|VAR1", 'A')
                           .end("PulseLow", "", "0.1")
                           .end("PulseOn", "", "0.01")
                           .end("Period", "", "0.02")
                           .end("Rprt/Stp", "", "1")
                           .end("Puls/Rpt", "", "1");
    struct Case {
        std::vector<Step> steps; // the last but one is looked at
        int rangeByte;
        int systemType = 0;
    };
    const Case cases[] = {
        {{function('A', "0.1|VAR1"), rest()}, 0},
        {{function('A', "0.1|VAR1").limit("Voltage ", "4"), rest()}, 0},
        {{function('2', "0.1|VAR1"), rest()}, 0x22},
        {{rest().end("StepTime", " = ", "0:0:5"), function('A', "0.1|0.1"), rest()}, 0, 4},
        {{rest(), pulse, rest()}, 0},
        {{rest(), discharge("0.1", 'A'), pulse}, 0},
        {{function('2'), charge("0.1", 'A'), rest()}, 0x22},
        {{function('2'), charge("0.1", 'A').limit("Voltage ", "4"), rest()}, 0x22},
        {{function('2'), charge("4", 'A'), rest()}, 0x11},
        {{function('2'), charge("0.1", 'A').limit(" Power  ", "20"), rest()}, 0},
        {{function('A'), charge("0.1", 'A'), rest()}, 0},
        {{function('A'), charge("0.1", '1'), rest()}, 0x33},
    };
    for (const Case &c : cases) {
        SCOPED_TRACE(&c - cases);
        const auto procedure = compile(c.steps, c.systemType ? onSystem(c.systemType) : tenAmpereChannel());
        ASSERT_TRUE(procedure) << testing::PrintToString(eventsOf(procedure));
        const records::dlAlgParam &step = procedure->steps[c.steps.size() - 2];
        EXPECT_EQ(step.SType & autoRangeBit, 0);
        EXPECT_EQ(procedure->endArea[step.EndPtr + 15], c.rangeByte);
    }
}

TEST(Compiler, CountsVoltagesFromTheBottomOfTheScaleAndDifferencesFromZero)
{
    CompileTarget target = tenAmpereChannel();
    target.channel.minV = -5;
    const auto procedure =
        compile({charge("1").end("Voltage ", ">= ", "1").end("Voltage ", " + ", "1").report("Voltage ", "1")},
                target)
            .value();
    EXPECT_EQ(valueAt<qint64>(procedure.endArea, 2), 39321 - 65536);
    EXPECT_EQ(valueAt<qint64>(procedure.endArea, 32 + 2), 6554);
    EXPECT_EQ(valueAt<qint64>(procedure.endArea, 96 + 2), 6554);
}

TEST(Compiler, TakesTheNearestVoltageEndAsLimitWhenTheTesterSaysSo)
{
    CompileTarget target = tenAmpereChannel();
    target.settings.UseOfVEndAsVlim = records::wordTrue;
    const auto procedure = compile({charge("1")
                                        .end("Voltage ", ">= ", "4.5")
                                        .end("Voltage ", ">= ", "4")
                                        .end("Voltage ", "<= ", "1"),
                                    discharge("1").end("Voltage ", "<= ", "1").end("Voltage ", "<= ", "2")},
                                   target)
                               .value();
    EXPECT_EQ(+procedure.steps[0].VLim, 52428);
    EXPECT_EQ(+procedure.steps[1].VLim, 26214);
}

TEST(Compiler, RefusesWhatTheChannelMustNotOrCannotDo)
{
    CompileTarget target = tenAmpereChannel();
    target.channel.chg.Ilim = target.channel.dis.Ilim = 8;
    target.channel.chg.Plim = target.channel.dis.Plim = 30;
    target.channel.chg.Vsafe = 4.2f;
    target.channel.dis.Vsafe = 2.7f;
    target.board.SpecialRange = 2;
    const std::pair<Step, std::vector<int>> cases[] = {
        {charge("8.1"), {58, 23}},
        {discharge("8.1"), {71, 23}},
        {charge("1.1", '1'), {59, 64, 23}},
        {charge("-0.1"), {64, 23}},
        {charge("1").limit("Voltage ", "4.21"), {65, 23}},
        {discharge("1").limit("Voltage ", "2.69"), {73, 23}},
        {discharge("1").limit("Voltage ", "5.1"), {61, 74, 23}},
        {Step(" Charge ", " Power  ", "31"), {67, 23}},
        {Step("Dischrge", " Power  ", "6", '1'), {53, 76, 23}},
        {Step("Dischrge", " Power  ", "-5"), {76, 23}},
        {charge("1").limit(" Power  ", "-5"), {68, 23}},
        {Step("Dischrge", " Resis  ", "0"), {63, 78, 23}},
        {charge("1", '2'), {52, 23}},
        {charge("1I"), {112, 23}},
        {charge("1").end("Current ", "<= ", "11"), {59, 89, 23}},
        {charge("0.5", 'A').end("Current ", ">= ", "11"), {59, 89, 23}},
        {charge("1").end("Voltage ", "<= ", "-1"), {62, 90, 23}},
        {rest().end("StepTime", " = ", "0.001"), {522, 23}},
        {rest().end("StepTime", " = ", "5 min"), {112, 23}},
        {rest().report("StepTime", "9999:0:0"), {540, 23}},
        {rest().end("StepTime", " = ", "1", "000"), {23}},
        {rest().end("StepTime", " = ", "1", "257"), {23}},
    };
    for (const auto &[step, events] : cases) {
        const auto result = compile({rest(), step}, target);
        ASSERT_FALSE(result) << events.front();
        EXPECT_THAT(result.error().events, ElementsAreArray(events));
        EXPECT_EQ(result.error().step, 2);
    }
    EXPECT_TRUE(
        compile({charge("8").limit("Voltage ", "4.2"), discharge("8").limit("Voltage ", "2.7")}, target));
    EXPECT_TRUE(
        compile({Step("Dischrge", " Power  ", "0"), Step("Dis Func", " Power  ", "-5|VAR1")}, target));

    target.settings.VMaxCheck = records::wordTrue;
    EXPECT_THAT(compile({charge("1").end("Voltage ", "<= ", "3")}, target).error().events,
                ElementsAre(104, 23));
    EXPECT_TRUE(compile({charge("1").end("Voltage ", ">= ", "3")}, target));
}

TEST(Compiler, NamesWhatItCannotEncodeAndNeverLeavesItOut)
{
    const std::pair<Step, const char *> cases[] = {
        {Step("Charge", "Current ", "1"), "step type"},
        {Step("Get SMB "), "Get SMB"},
        {Step(" Charge ", "", "1"), "mode"},
        {charge("1")
             .limit("Voltage ", "4")
             .limit(" Power  ", "4")
             .limit(" Resis  ", "4")
             .limit("Voltage ", "3"),
         "fourth"},
        {rest().end("T_NTC   ", ">= ", "1/45"), "T_NTC"},
        {charge("0,5"), "0,5"},
        {charge("1").limit("Voltage ", "4,2"), "4,2"},
        {charge("1").end("Themocpl", ">= ", "1/45,5"), "45,5"},
        {rest().report("StepTime", "::0,5"), "0,5"},
        {charge("1").end("Loop Cnt", " = ", "3"), "loop count"},
        {Step(" Loop 1 ").end("Loop Cnt", " = ", "3"), "no Do step"},
    };
    for (const auto &[step, word] : cases) {
        const auto result = compile({step});
        ASSERT_FALSE(result) << word;
        EXPECT_THAT(result.error().sentence.toStdString(), testing::HasSubstr(word));
    }

    const std::function<void(CompileTarget &)> changes[] = {
        [](CompileTarget &t) { t.board.minorTic = 0; },
        [](CompileTarget &t) { t.channel.chg.Ratio4 = 0; },
    };
    for (const auto &change : changes) {
        CompileTarget target = tenAmpereChannel();
        change(target);
        EXPECT_FALSE(compile({charge("1")}, target)) << &change - changes;
    }
}

TEST(Compiler, RefusesWhatDoesNotFitTheBoardsMemory)
{
    EXPECT_TRUE(compile(std::vector(127, rest())));
    const Refusal tooLong = compile(std::vector(128, rest())).error();
    EXPECT_THAT(tooLong.events, ElementsAre(24));
    EXPECT_THAT(tooLong.sentence.toStdString(), testing::HasSubstr("127 steps"));

    Step full = rest();
    for (int count = 0; count < 16; ++count)
        full.end("StepTime", " = ", "1");
    std::vector steps(51, full); // 18 records each
    steps.insert(steps.end(), 4, rest());
    EXPECT_EQ(compile(steps).value().endArea.size(), 29632);
    steps.back().report(" No Rpt ", "");
    EXPECT_THAT(compile(steps).error().events, ElementsAre(24));

    // Behind a waveform the channel waits on a step whose ends lie from the 841st record on. A record that
    // closes the table is sent too.
    steps.assign(46, full);
    steps.insert(steps.end(), {Step("ZodeZaro", "", "Drive"), rest(), rest(), rest()});
    EXPECT_EQ(compile(steps).value().endArea.size(), 838 * 32);
    steps.push_back(rest());
    EXPECT_THAT(compile(steps).error().events, ElementsAre(24));
}

TEST(Compiler, RefusesARangeChangeIntoAStepOfOneTick)
{
    const Step oneTick = charge("1").end("StepTime", " = ", "0.01", "003");
    EXPECT_TRUE(compile({charge("1").end("StepTime", " = ", "5"), oneTick}));
    EXPECT_THAT(compile({charge("1", '1').end("StepTime", " = ", "5"), oneTick}).error().events,
                ElementsAre(42));
}

TEST(Compiler, GivesEachSystemTypeItsOwnRoom)
{
    Step full = rest(); // 26 records
    for (int count = 0; count < 16; ++count)
        full.end("StepTime", " = ", "0:1:0");
    for (int count = 0; count < 8; ++count)
        full.report("StepTime", "0:1:0");
    for (const auto &[system, fitting] : {std::pair{1, 38}, {2, 38}, {3, 6}, {7, 35}}) {
        EXPECT_TRUE(compile(std::vector(fitting, full), onSystem(system))) << system;
        EXPECT_THAT(eventsOf(compile(std::vector(fitting + 1, full), onSystem(system))), ElementsAre(24));
    }
    full.SType = " Charge ", full.Mode = "Voltage ", full.Range = 'A';
    EXPECT_THAT(eventsOf(compile({full}, onSystem(1))), ElementsAre(35));
}

TEST(Compiler, EndsTheProcedureAtAStepWithoutAType)
{
    const auto procedure = compile({rest(), Step("  None  "), charge("1")}).value();
    EXPECT_EQ(procedure.stepCount, 1);
    EXPECT_EQ(stepBytes(procedure, 1), hex("0707 0707 0707 07070707 07070707 4000"));
}

TEST(Compiler, TellsEachLoopStepOfTheLoopsAroundIt)
{
    const auto loop = [](const char *type) { return Step(type).end("Loop Cnt", " = ", "3"); };
    const auto procedure = compile({rest(), Step("  Do 1  "), Step("  Do 2  "), rest(), loop(" Loop 2 "),
                                    loop(" Loop 1 ").report("Loop Cnt", "5").report("Loop Cnt", "7")})
                               .value();
    EXPECT_EQ(procedure.endArea.mid(procedure.steps[4].EndPtr + 16, 8), hex("0501 0402 0402 0402"));
    EXPECT_EQ(procedure.endArea.mid(procedure.steps[5].EndPtr + 16, 8), hex("0501 0501 0501 0501"));
    EXPECT_EQ(stepBytes(procedure, 5).first(14), hex("0e00 0700 0300 00000000 00000000"));
    EXPECT_EQ(procedure.steps[6].EndPtr - procedure.steps[5].EndPtr, 64); // no reports

    std::vector fiveDeep(5, Step("  Do 1  "));
    fiveDeep.insert(fiveDeep.end(), 5, loop(" Loop 1 "));
    EXPECT_EQ(compile(fiveDeep).value().endArea.mid(16, 8), QByteArray(8, 0));
}

TEST(Compiler, HasTheBoardWaitForACallInTheModeAndRangeInWhichItBegins)
{
    const auto rows = rowsOf({rest(), Step("ZodeZaro", "", "A long name of a waveform", 'A'), rest(),
                              Step("SubRout ", "", "Sub")});
    CompileTarget target = tenAmpereChannel();
    target.board.SpecialRange = 2;
    const auto procedure = compileProcedure(target, rows, {{1, {2, 2}}, {3, {1, 1}}}).value();
    EXPECT_EQ(stepBytes(procedure, 1), hex("0200 0000 0000 ffffffff ffffffff 4000"));
    EXPECT_EQ(procedure.endArea.sliced(64, 128),
              condition(1, 1, 360000, 3, 0x11) + condition(0, 14, 0, 0, 0x11) + condition(20, 1, 0, 0, 0x11)
                  + condition(0, 1, 0, 0, 0x11));
    EXPECT_EQ(+procedure.steps[0].SType, 4);
    EXPECT_EQ(stepBytes(procedure, 2).first(14), hex("0100 0000 0000 ffffffff ffffffff"));
    EXPECT_EQ(procedure.endArea[procedure.steps[2].EndPtr + 15], 0x33);
    const auto beforeRest = compileProcedure(target, rows, {{1, {2, 2}}, {3, {4, 3}}}).value();
    EXPECT_EQ(stepBytes(beforeRest, 2).first(14), hex("0400 0000 0000 00000000 00000000"));
    EXPECT_EQ(beforeRest.endArea[beforeRest.steps[2].EndPtr + 15], 0x11);
    EXPECT_EQ(+compileProcedure(onSystem(7), rows, {{1, {2, 2}}}).value().steps[1].SType & 0xFF, 4);

    std::vector steps(124, rest());
    steps.emplace_back("ZodeZaro", "", "W");
    EXPECT_TRUE(compile(steps));
    steps.insert(steps.begin(), rest());
    EXPECT_THAT(eventsOf(compile(steps)), ElementsAre(139, 23));
    for (const int systemType : {1, 2, 3})
        EXPECT_THAT(eventsOf(compile({steps.back()}, onSystem(systemType))), ElementsAre(125, 23));
}

TEST(Compiler, AsksOfAWaveformLevelNeitherARestNorAnUpperVoltageEnd)
{
    CompileTarget target = onSystem(6);
    target.settings.VMaxCheck = records::wordTrue;
    const auto rows = rowsOf({charge("2.5").end("StepTime", " + ", "::1"), charge("11")});
    const CompiledStep level = compileWaveformLevel(target, rows[0], 1, 9600).value();
    EXPECT_EQ(platform::bytesOf(level.step).toByteArray(), hex("0101 0040 ffff ffffffff ffffffff 8025"));
    EXPECT_EQ(level.ends.first(32), condition(1, 4, 100, 2, 0));
    EXPECT_EQ(compileWaveformLevel(target, rows[1], 61, 0).error().step, 61);
}

TEST(Compiler, KeepsItsTablesInShapeWhateverAProcedureHolds)
{
    std::mt19937 random(7);
    const auto anyOf = [&](const auto &choices) { return choices[random() % std::size(choices)]; };
    const char *values[] = {"", "0", "1", "0.02", "-3", "500", "1E300", "-1E300", "1E999", "1/1E9", "0:1:0"};
    const char *operators[] = {" = ", ">= ", "+d1", "<pk"};
    for (int round = 0; round < 20000; ++round) {
        Step step("", "", anyOf(values), anyOf("1234A"));
        step.SType = anyOf(link::stepTypeNames).toString();
        step.Mode = anyOf(link::limitModeNames).toString();
        for (int index = 0, count = int(random() % 3); index <= count; ++index) {
            step.end("", anyOf(operators), anyOf(values));
            step.Ends[index].SType = anyOf(records::endTypeNames).toString();
        }
        const auto compiled =
            compileOne(step, {systemType(int(random() % 8)), specialRange(int(random() % 5)),
                              board(int(random() % 9), int(random() % 8) + 1)});
        if (compiled)
            ASSERT_EQ(compiled->ends.size() % 32, 0);
        else
            ASSERT_TRUE(!compiled.error().events.empty() || !compiled.error().sentence.isEmpty());
    }
}

TEST(StepText, ReadsValuesRatesAndTimes)
{
    const Rates rates{.C = 2, .I = 4};
    const std::pair<const char16_t *, double> values[] = {{u"2.5C/10", 5}, {u"0.5i", 2}, {u"abc", 0},
                                                          {u"1E3", 1000},  {u"2 X", 2},  {u".5|x", 0.5},
                                                          {u"2E1C", 40},   {u"", 0},     {u"3.", 3}};
    for (const auto &[text, value] : values)
        EXPECT_EQ(ParseStepValue(QStringView(text), rates).value_or(-1), value)
            << QString::fromUtf16(text).toStdString();
    EXPECT_EQ(ParseStepValue(u"2.5E", rates).error().detail, 0);
    EXPECT_EQ(ParseStepValue(u"2.5.3", rates).error().detail, '.');
    EXPECT_EQ(ParseStepValue(u"4V", rates).error().detail, 'V');

    EXPECT_EQ(ParseRateValue(u"0.5c/2", rates), 1);
    EXPECT_EQ(ParseRateValue(u"4V", rates), 0);
    EXPECT_EQ(StepDisplayName(rowsOf({Step("ZodeZaro", "", "abcdefghijklmnopqrstuvwxyz")})[0]),
              "abcdefghijklmnopqrstuvwxy");

    const std::pair<const char16_t *, double> times[] = {{u"1:2:3", 3723},    {u"90", 90},
                                                         {u"1:30", 3630},     {u"::0.25  ", 0.25},
                                                         {u"0:0:0.00004", 0}, {u" 1: 0:5s", 3605}};
    for (const auto &[text, seconds] : times)
        EXPECT_EQ(ParseHmsTime(QStringView(text)), seconds * 10000) << QString::fromUtf16(text).toStdString();
}

} // namespace
} // namespace engine::start
