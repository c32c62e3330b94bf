#include "engine/base/neighbours/batteries.h"
#include "engine/base/neighbours/devices.h"
#include "engine/base/stores/runningsteps.h"
#include "engine/exec/supervision/cansignals.h"
#include "engine/exec/supervision/limits/limitwords.h"
#include "engine/exec/supervision/stepload.h"
#include "engine/exec/tests/steps/fixture.h"
#include "engine/link/commands/memory.h"
#include "engine/start/waveform/waveformdata.h"
#include "records/channel.h"
#include "records/positionext.h"
#include "records/positionflags.h"

using namespace test;
using namespace engine;
using records::dlAlgParam;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

Step function(const char *value)
{
    return {"Chg Func", "Current ", value};
}

struct Functions : Steps {
    // The step function follows the test time of the pass before.
    void evaluate()
    {
        advance();
        advance(1);
    }

    template<typename T>
    T onBoard(int address)
    {
        return platform::valueAt<T>(board.memory(0, address, sizeof(T)), 0);
    }
};

TEST_F(Functions, TheTextsOfAStepMakeItsFormula)
{
    const std::pair<Step, const char *> cases[] = {
        {function("5|VAR1*2|3").limit("Voltage ", "4.2"), "I=VAR1*2;V=4.2;SETSTEP=3"},
        {function("5|V // why").limit(" Power  ", "1|VAR2").limit(" Resis  ", "2"), "I=VOLT;P=VAR2;R=2"},
        {function("5|FLAG1|FLAG2"), "I=FLAG1|FLAG2"},
        {function("5").limit("Voltage ", "4|VAR1"), ";V=VAR1"},
        {function("0.5C|0.5C").limit("Voltage ", "2C|2C"), "I=1;V=4"},
        {function("0|external[ABC]").limit("Voltage ", "4.2"), "EXTERNAL[ABC]"},
        {function("0|EXTERNAL|3"), "EXTERNAL;SETSTEP=3"},
        {Step("  Rest  ", "External"), "EXTERNAL"},
        {rest(), ""},
        {Step("Pls Dis ", "Current ", "1|VAR1").limit("Voltage ", "3").end("PulseLow", "", "1|VAR2"),
         "I=VAR1;I=VAR2"},
        {Step("Pls Dis ", "Current ", "1").end("PulseLow", "", "1"), ""},
    };
    positions[0].CrateVal = 2;
    for (const auto &[step, text] : cases) {
        run({step});
        EXPECT_EQ(exec::procData(0).StepFormula.text(), text);
    }
}

TEST_F(Functions, SendTheirLimitsWhenTheyChange)
{
    base::PutCompiledStep(0, 1, {.SType = 1, .ILim = 999, .EndPtr = 4000});
    const QByteArray nextStep(sizeof(dlAlgParam), 7);
    ASSERT_TRUE(link::SendChannelDataSegments(0, nextStep, 1056));
    run({rest(), function("1|VAR1").limit("Voltage ", "4").limit(" Power  ", "5").limit(" Resis  ", "0.5")});
    enter(2);
    evaluate();
    const auto sent = onBoard<dlAlgParam>(1040);
    EXPECT_EQ(std::tuple(+sent.SType, +sent.ILim, +sent.VLim, +sent.PLim, +sent.RLim, +sent.EndPtr),
              std::tuple(1, 0, 52428, 858993459u, 2u << 16, 4000));
    EXPECT_EQ(board.memory(0, 1056, sizeof(dlAlgParam)), nextStep);

    positionExts[0].VarF[0] = 0.5;
    advance(30);
    advance(1);
    EXPECT_EQ(+onBoard<dlAlgParam>(1040).ILim, 0) << "not before 400 ms";
    evaluate();
    EXPECT_EQ(+onBoard<dlAlgParam>(1040).ILim, 6554);

    const qint64 sentAt = exec::procData(0).LastSetTime;
    evaluate();
    EXPECT_EQ(exec::procData(0).LastSetTime, sentAt);
}

TEST_F(Functions, AreAsPromptAfterMonths)
{
    run({function("1|VAR1")});
    report(200 * 86400 * 100);
    evaluate();
    positionExts[0].VarF[0] = 0.5;
    advance(41);
    advance(1);
    EXPECT_EQ(+onBoard<dlAlgParam>(1024).ILim, 6554);
}

TEST_F(Functions, LeaveTheBoardAloneUntilTheirValuesHaveArrived)
{
    run({function("1|VAR1+AUXV1")});
    setAuxInputs({});
    base::arrays().auxBuffers[0].BufSize = 0;
    evaluate();
    EXPECT_FALSE(exec::procData(0).LastdlAlg);
    base::arrays().auxBuffers[0].BufSize = 1;
    evaluate();
    EXPECT_TRUE(exec::procData(0).LastdlAlg);
    EXPECT_EQ(problems(), 0u);
}

// The last set point stays for a moment, as a reading may be missed.
TEST_F(Functions, StopTheirChannelWhenAValueStaysAway)
{
    positions[0].EVchamber = 1;
    const auto current = [this] { return +onBoard<dlAlgParam>(1024).ILim; };
    run({function("1|IF(EV_TEMP<45,1,0)")});
    for (const bool returns : {true, false}) {
        chambers[1] = {.ActTemp = 25, .ReadTime = 1};
        evaluate();
        chambers[1] = {};
        evaluate();
        if (returns)
            continue;
        EXPECT_EQ(std::pair(current(), problems()), std::pair(13107, quint64(0)));
        exec::procData(0).valueGap->lastLookMs -= 30'000;
        evaluate();
        EXPECT_EQ(problems(), 0u) << "Nobody has looked meanwhile.";
        exec::procData(0).valueGap->lengthMs += 15'000;
        evaluate();
        EXPECT_EQ(std::pair(countEvents(1, 480), problems()), std::pair(1, quint64(0x400)));
    }
}

// That comes 10 to 20 seconds behind the start.
TEST_F(Functions, WaitForTheFirstReadingOfAChamber)
{
    positions[0].EVchamber = 1;
    run({function("1|IF(EV_TEMP<45,1,0)")});
    evaluate();
    for (const auto &[milliseconds, problem] : {std::pair(20'000, 0u), {10'000, 0x400u}}) {
        exec::procData(0).valueGap->lengthMs += milliseconds;
        evaluate();
        EXPECT_EQ(problems(), problem);
    }
}

// Their board keeps its set points, and may go on to the next step meanwhile.
TEST_F(Functions, GoOnWhileTheirDevicesConnectAfterAStartOfTheProgram)
{
    base::PutCompiledStep(0, 0, {.SType = 1, .ILim = 999});
    positions[0].EVchamber = 1;
    chambers[1] = {.ActTemp = 50, .ReadTime = 1};
    const Step limited = function("1|IF(EV_TEMP<45,1,0)").limit("Voltage ", "4");
    run({limited, limited});
    evaluate();
    chambers[1] = {};
    exec::ClearProcData(0);
    status[0].step_time = status[0].test_time;
    exec::noteTestTakenUp(0);
    advance();
    evaluate();
    EXPECT_EQ(+onBoard<dlAlgParam>(1024).ILim, 0) << "It would begin with the step's initial value again.";

    exec::procData(0).valueGap->lengthMs += 20'000;
    enter(2);
    evaluate();
    EXPECT_EQ(problems(), 0u);
    *exec::procData(0).takenUpAtMs -= 90'000;
    evaluate();
    EXPECT_EQ(problems(), 0x400u);
}

TEST_F(Functions, TakeNoZeroForWhatTheChannelLacks)
{
    base::PutCompiledStep(0, 0, {.SType = 1, .ILim = 999});
    for (const auto &[formula, word] : {std::pair("1|5-CAN_X", -1),
                                        {"1|1+MAXAUXV1:2", -1},
                                        {"1|IF(SMB_OK_0X14=1,SMBF0X14,0.5)", 6554},
                                        {"1|0.5+(SMB_OK_0X14=1)*SMBF0X14", 6554}}) {
        run({function(formula)});
        evaluate();
        const auto &sent = exec::procData(0).LastdlAlg;
        EXPECT_EQ(sent ? +sent->ILim : -1, word) << formula;
    }
}

TEST_F(Functions, GetNoCurrentUntilTheirCanSignalHasCome)
{
    static std::optional<float> signal;
    neighbours::devices().FindCANDataReq = [](int, const QString &) { return 0; };
    neighbours::devices().GetCANDataReqValue = [](int, int) { return signal; };
    base::PutCompiledStep(0, 0, {.SType = 1, .ILim = 999, .EndPtr = 64});
    base::PutCompiledEndCond(0, 0, 0, {.SType = 4, .Range = 2});
    base::PutCompiledEndCond(0, 0, 1, {.Range = 2});
    const auto currentAndEnds = [this] {
        const auto step = onBoard<dlAlgParam>(1024);
        return std::pair(+step.ILim, +step.EndPtr);
    };
    signal.reset();
    run({function("1|5-CAN_X").end("User Def", "", "I<0.5"), rest()});
    evaluate();
    evaluate();
    EXPECT_THAT(commands(), IsEmpty()) << "This isn't the step's own current.";
    run({function("1|5-CAN_X|2").end("User Def", "", "I<0.5"), rest()});
    evaluate();
    evaluate();
    EXPECT_FALSE(commands().isEmpty()) << "Only the current of the other step is held.";
    run({function("1|5-CAN_X")});
    advance(3);
    EXPECT_EQ(currentAndEnds(), std::pair(0, 96)) << "An end on a low current would leave the step.";
    signal = 6;
    evaluate();
    EXPECT_EQ(currentAndEnds(), std::pair(0, 64)) << "It allows none.";
    signal = 4;
    evaluate();
    EXPECT_EQ(currentAndEnds(), std::pair(13107, 64));

    // The board has gone on while the program was started again.
    signal.reset();
    exec::ClearProcData(0);
    status[0].step_time = status[0].test_time;
    exec::noteTestTakenUp(0);
    advance();
    evaluate();
    EXPECT_EQ(currentAndEnds(), std::pair(13107, 64));
    exec::noteChannelReloaded(0);
    evaluate();
    EXPECT_EQ(currentAndEnds(), std::pair(0, 96)) << "It would begin with the step's initial value again.";
}

// It would hold their current until their CAN signals have come.
TEST_F(Functions, HaveBegunForTheNextRunOfTheProgramFromTheFirstLook)
{
    run({rest(), function("1|1")});
    enter(2);
    LoadPosXX();
    EXPECT_EQ(base::runningStep(0).Step, 1);
}

TEST_F(Functions, SendAZeroAsTheirFirstValueAndAgainWhatWasLost)
{
    base::PutCompiledStep(0, 0, {.SType = 1, .ILim = 999});
    run({function("1|0")});
    board.setFaults({.silent = true});
    evaluate();
    board.setFaults({});
    ASSERT_TRUE(eventually([&] {
        evaluate();
        return onBoard<dlAlgParam>(1024).SType == 1;
    }));
    EXPECT_EQ(+onBoard<dlAlgParam>(1024).ILim, 0);
}

// Or else a loop's next pass would be over before the PC has computed anything.
TEST_F(Functions, BeginWithTheirInitialValueAgainWhereTheLastSetPointMeetsAnEnd)
{
    const auto ending = [](Step step, const char *oper = "<= ") { return step.end("Current ", oper, "0.1"); };
    struct Case {
        Step step;
        float last;
        bool beginsAnew;
    };
    for (const bool programStartsAnew : {false, true}) {
        for (const Case &c : {Case{ending(function("1|VAR1")), 0.05f, true},
                              {ending(function("1|VAR1")), 0.1004f, true}, // and its board reads less
                              {ending(function("1|VAR1")), 0.2f, false},
                              {ending(function("1|VAR1"), ">= "), 0.1f, true},
                              {ending(function("1|VAR1"), ">= "), 0.05f, false},
                              {function("1|VAR1"), 0, false},
                              {ending(function("1|VAR1|1")), 0.05f, false},
                              {ending(Step("Chg Func", " Power  ", "4|VAR1")), 0.2f, true},
                              {ending(Step("Dis Func", " Resis  ", "4|VAR1")), 50, true},
                              {ending(Step("Dis Func", " Resis  ", "4|VAR1")), 5, false},
                              {ending(Step("Chg Func", "Voltage ", "4.2|VAR1")), 3.5f, true},
                              {ending(Step("Chg Func", "Voltage ", "4.2|VAR1")), 4.1f, false},
                              {ending(function("1|VAR1"), " - "), 0.5f, true}}) {
            base::PutCompiledStep(0, 0, {.SType = 1, .ILim = 13107});
            run({c.step, rest()});
            setVolts(4);
            positionExts[0].VarF[0] = c.last;
            evaluate();
            const auto words = [this] {
                const auto step = onBoard<dlAlgParam>(1024);
                return std::tuple(+step.ILim, +step.VLim, +step.PLim, +step.RLim);
            };
            const auto sent = words();
            if (programStartsAnew) {
                exec::ClearProcData(0);
                exec::noteTestTakenUp(0);
            }
            enter(2);
            EXPECT_EQ(words(), c.beginsAnew ? std::tuple(13107, 0, 0u, 0u) : sent)
                << c.step.Value.toStdString() << " at " << c.last;
        }
    }
}

// In a loop's next pass it still is the last set point, which may have ended the step.
TEST_F(Functions, AreNotEndedByTheCurrentFromBeforeTheirFirstSetPoint)
{
    run({function("1|0.6").end("User Def", "", "I<0.5"), rest()});
    for (const auto &[amperes, ends] : {std::pair(0.1, false), {0.6, false}, {0.4, true}}) {
        setAmperes(amperes);
        advance();
        EXPECT_EQ(commands().size(), ends) << amperes;
    }
}

TEST_F(Functions, EndAlsoIfTheirBoardTakesNoSetPoint)
{
    run({function("1|0.6").end("User Def", "", "V>4"), rest()});
    setVolts(4.1);
    board.setFaults({.silent = true});
    advance(600);
    board.setFaults({});
    advance();
    EXPECT_FALSE(commands().isEmpty());
}

TEST_F(Functions, SetAnotherStepWithItsCurrentWords)
{
    chParms[0].dis.IoutOffset4 = 100;
    chParms[0].dis.IoutSlope4 = 2;
    base::PutCompiledStep(0, 2, {.SType = 2});
    run({function("1|VAR1|3")});
    for (const auto &[amperes, raw, calibrated] :
         {std::tuple(1.0f, 13107, 26414), std::tuple(4.0f, 52428, 65535)}) {
        positionExts[0].VarF[0] = amperes;
        evaluate();
        EXPECT_EQ(std::pair(+onBoard<dlAlgParam>(1056).SType, +onBoard<dlAlgParam>(1056).ILim),
                  std::pair(2, raw));
        EXPECT_EQ(std::pair(+onBoard<quint16>(306), +onBoard<quint16>(562)), std::pair(raw, calibrated));
    }
    settings.SystemType = 7; // whose outputs have scales in place of slopes
    positionExts[0].VarF[0] = 1;
    evaluate();
    EXPECT_EQ(std::pair(+onBoard<quint16>(306), +onBoard<quint16>(562)), std::pair(13107, 13107));
}

TEST_F(Functions, ScaleTheirCurrentAsTheBoardRunsTheStepThatGetsIt)
{
    chParms[0].chg.Ratio2 = 100;
    chParms[0].dis.Imax = 10; // twice that of the charge side
    struct Case {
        Step step; // whatever range it names
        quint16 type;
        quint8 range;
        int word;
    };
    for (const Case &c :
         {Case{function("1|0.01"), 1, 0x22, 13107},
          {Step("Chg Func", "Current ", "1|0.01", '2'), 1, 0, 131},
          {function("1|0.02|3"), 2, 0x22, 13107},
          {Step("Dis Func", "Current ", "1|2"), 2, 0, 13107},
          {Step("Pls Dis ", "Current ", "1|2").end("PulseLow", "", "1|1"), 0x114, 0, 13107}}) {
        const int target = c.step.Value.endsWith("|3") ? 2 : 0;
        base::PutCompiledStep(0, target, {.SType = c.type});
        base::PutCompiledEndCond(0, target, 0, {.Range = c.range});
        run({c.step});
        evaluate();
        EXPECT_EQ(+exec::procData(0).dlAlg.ILim, c.word) << c.step.Value.toStdString();
    }
    EXPECT_EQ(exec::procData(0).ExtraLim, 6554u);

    run({Step("Dis Func", " Power  ", "1|5")});
    evaluate();
    EXPECT_EQ(+exec::procData(0).dlAlg.PLim, 429496730u);
}

TEST_F(Functions, StopTheChannelForWhatCannotBeSet)
{
    chParms[0].minV = 1;
    const std::tuple<Step, int, quint64> cases[] = {{function("1|6"), 486, 0x1000},
                                                    {Step("Dis Func", "Voltage ", "3|0.5"), 486, 0x1000},
                                                    {function("1|SQRT(-1)"), 480, 0x400},
                                                    {function("1|1|128"), 480, 0x400},
                                                    {function("1|EXTERNAL"), 467, 0x400}};
    for (const auto &[step, code, bit] : cases) {
        const int before = countEvents(1, code);
        run({step});
        evaluate();
        EXPECT_GT(countEvents(1, code), before) << step.Value.toStdString();
        EXPECT_EQ(problems(), bit) << step.Value.toStdString();
        EXPECT_FALSE(exec::procData(0).LastdlAlg);
    }
}

TEST_F(Functions, MaySetAVoltageBelowZeroWhereTheChannelHasOne)
{
    base::PutCompiledStep(0, 0, {.SType = 2});
    run({Step("Dis Func", "Voltage ", "1|VAR1")});
    for (const auto &[minV, volts, expected] :
         {std::tuple(-5.0f, 1.0f, 1.0), {-5, -1, -1}, {0, 2, 2}, {0, -1, 2}}) {
        chParms[0].minV = minV;
        positionExts[0].VarF[0] = volts;
        evaluate();
        const double span = chParms[0].maxV - minV;
        EXPECT_NEAR(onBoard<dlAlgParam>(1024).VLim / 65535.0 * span + minV, expected, 0.001) << minV << volts;
    }
    EXPECT_EQ(problems(), 0u);
}

// In single precision 150 mA are a little more than themselves.
TEST_F(Functions, MaySetTheFullScaleOfAFineRange)
{
    base::PutCompiledStep(0, 0, {.SType = 1});
    base::PutCompiledEndCond(0, 0, 0, {.Range = 0x11});
    run({Step("Chg Func", "Current ", "0.1|VAR1", '3')});
    positionExts[0].VarF[0] = 0.15f;
    evaluate();
    EXPECT_EQ(std::pair(problems(), +onBoard<dlAlgParam>(1024).ILim), std::pair(quint64(0), 65535));
}

TEST_F(Functions, APulseWithAFormulaForItsLowLevelKeepsItsMainLevel)
{
    base::PutCompiledStep(0, 0, {.SType = 20 | 1 << 8, .ILim = 40000});
    run({Step("Pls Dis ", "Current ", "3").end("PulseLow", "", "0.5|1")});
    evaluate();
    const exec::THandleProcData &data = exec::procData(0);
    ASSERT_TRUE(data.LastdlAlg);
    EXPECT_EQ(std::pair(+data.LastdlAlg->ILim, data.LastExtraLim), std::pair(40000, 13107u));
    EXPECT_EQ(problems(), 0u);
}

TEST_F(Functions, APulseGetsTheLevelsThatItsBoardHasMissed)
{
    base::PutCompiledStep(0, 0, {.SType = 20 | 1 << 8});
    run({Step("Pls Dis ", "Current ", "3|2").end("PulseLow", "", "0.5|1")});
    board.setFaults({.silent = true});
    evaluate();
    EXPECT_FALSE(exec::procData(0).LastdlAlg);
    board.setFaults({});
    EXPECT_TRUE(eventually([&] {
        evaluate();
        return exec::procData(0).LastdlAlg.has_value();
    }));
}

TEST_F(Functions, SystemType5CalibratesTheCurrentOfCombinedChannels)
{
    run({function("1|1")});
    settings.SystemType = 5;
    chParms[0].chg.Ioffset3 = 107;
    chParms[0].chg.Islope3 = 0.5;
    chParms[1].chg.Ioffset3 = 1000;
    chParms[1].chg.Islope3 = 1.5;
    const auto wordFor = [](float amperes) {
        exec::LimitWords words(0);
        words.set({.I = amperes});
        return words.outOfRange() ? -1 : exec::procData(0).dlAlg.ILim;
    };
    EXPECT_EQ(std::tuple(wordFor(1), wordFor(0), wordFor(4), wordFor(5.1f)), std::tuple(26000, 0, 65534, -1))
        << "65535 is no limit there";
    combinedChannels[0].NumBlocked = 1;
    EXPECT_EQ(wordFor(1), 12000);
}

TEST(ResistanceLimit, IsAConductanceWithSixteenBinaryPlaces)
{
    EXPECT_EQ(exec::EncodeResistanceLimit(10, 1, 0.5), 1310720u);
    EXPECT_EQ(exec::EncodeResistanceLimit(5, 1, 4), 0x14000u);
    EXPECT_EQ(exec::EncodeResistanceLimit(32768, 1, 1), 0xFFFFFFFFu);
    EXPECT_EQ(exec::EncodeResistanceLimit(5, 0, 1), 0u);
}

TEST_F(Functions, AFinishedBalanceDoesNotForceAStepThatAnEndHasLeft)
{
    static int balancer;
    neighbours::devices().GetBalancingStatus = [](int) { return balancer; };
    neighbours::devices().StopAndClearBalancing = [](int) { balancer = 0; };
    const std::tuple<int, const char *, const char *> cases[] = {{3, "0", "next step"},
                                                                 {3, "1", "0: 1 to 2 by 164"},
                                                                 {-1, "0", "safety stop"},
                                                                 {4, "0", "safety stop"}};
    for (const auto &[state, condition, command] : cases) {
        balancer = 0;
        run({Step("Cell Bal", "", "4")
                 .limit("Voltage ", "4.1")
                 .end("Sample T", "", "0:1:0")
                 .end("User Def", "", condition)});
        advance(5);
        exec::procData(0).LastCount100ms = -100;
        balancer = state;
        advance();
        EXPECT_THAT(commands(), ElementsAre(command));
        EXPECT_NE(balancer, 3);
    }
    const exec::TCellBalanceData &balance = exec::procData(0).CellBalanceData;
    EXPECT_EQ(std::tuple(balance.Cells, balance.Voltage, balance.SampleTime), std::tuple(4, 4.1f, 60));
}

TEST_F(Functions, ASmartChargeFollowsItsBatteryAndStopsWithoutIt)
{
    static quint8 clientStatus;
    static quint16 ownMillivolts;
    static bool linkIsStarting;
    neighbours::batteries().isCheckingFirmware = [] { return linkIsStarting; };
    settings.SMB4_Boards = positions[0].SMBbrd = 1;
    neighbours::devices().GetPosStatus = [](int, int) {
        return neighbours::SMB4Scan{.data = {.ClientInfo = {.Status_Client = clientStatus}}};
    };
    neighbours::batteries().GetSMB4WordVal = [](int, int, int, int reg) {
        return std::optional<quint16>(reg == 9 ? ownMillivolts : reg == 20 ? 1000 : 4200);
    };
    const auto fiveSecondsLater = [&](quint8 state) {
        clientStatus = state;
        exec::procData(0).SetPoints.LastSMBChgSetTime -= 5000;
        evaluate();
    };
    linkIsStarting = true;
    run({Step("SMB Chg ")});
    setVolts(4);
    fiveSecondsLater(0);
    fiveSecondsLater(0);
    EXPECT_EQ(problems(), 0u);
    linkIsStarting = false;
    ownMillivolts = 1900; // the leads can't lose the rest
    fiveSecondsLater(2);
    EXPECT_FALSE(exec::procData(0).LastdlAlg);
    ownMillivolts = 3900;
    fiveSecondsLater(2);
    EXPECT_EQ(+onBoard<dlAlgParam>(1024).ILim, 13107);
    EXPECT_NEAR(onBoard<dlAlgParam>(1024).VLim / 65535.0 * 5, 4.2998, 1e-4);
    EXPECT_EQ(problems(), 0u);
    fiveSecondsLater(1);
    EXPECT_EQ(problems(), 0x200000u);
    EXPECT_EQ(countEvents(1, 489), 1);
}

// On a channel of 5 A and 5 V. 0xFFFF stands for "no limit", but also for a bus that nobody drives.
TEST_F(Functions, ASmartChargeGivesAtMostWhatTheChannelHas)
{
    static int milliamps, millivolts;
    settings.SMB4_Boards = positions[0].SMBbrd = 1;
    neighbours::devices().GetPosStatus = [](int, int) {
        return neighbours::SMB4Scan{.data = {.ClientInfo = {.Status_Client = 2}}};
    };
    neighbours::batteries().GetSMB4WordVal = [](int, int, int, int reg) {
        return std::optional<quint16>(reg == 9 ? 3900 : reg == 20 ? milliamps : reg == 21 ? millivolts : 0);
    };
    const Step free("SMB Chg "), withVoltage = Step("SMB Chg ").limit("Voltage ", "4");
    const std::tuple<Step, int, int, int> cases[] = {
        {free, 6000, 4200, 65535}, {free, 0xFFFF, 4200, 65535},
        {free, 0xFFFF, 0xFFFF, 1}, {withVoltage, 0xFFFF, 0xFFFF, 1},
        {free, 6000, 12000, 1},    {Step("SMB Chg ", "Current ", "1"), 6000, 4200, 1}};
    base::PutCompiledStep(0, 0, {.SType = 1, .ILim = 1, .VLim = 0xFFFE});
    for (const auto &[step, current, voltage, word] : cases) {
        milliamps = current;
        millivolts = voltage;
        run({step});
        setVolts(3.9);
        exec::procData(0).SetPoints.LastSMBChgSetTime -= 5000;
        evaluate();
        EXPECT_EQ(+exec::procData(0).dlAlg.ILim, word) << current << " mA, " << voltage << " mV wanted";
    }
}

TEST_F(Functions, ASmartChargeEndsByALowCurrentOnceItsBatteryHasToldHowMuchItWants)
{
    settings.SMB4_Boards = positions[0].SMBbrd = 1;
    neighbours::devices().GetPosStatus = [](int, int) {
        return neighbours::SMB4Scan{.data = {.ClientInfo = {.Status_Client = 2}}};
    };
    neighbours::batteries().GetSMB4WordVal = [](int, int, int, int reg) {
        return std::optional<quint16>(reg == 9 ? 3900 : reg == 20 ? 1000 : 4200);
    };
    run({Step("SMB Chg ").end("Current ", "<= ", "0.1"), rest()});
    setVolts(3.9);
    advance();
    EXPECT_THAT(commands(), IsEmpty());
    exec::procData(0).SetPoints.LastSMBChgSetTime -= 5000;
    evaluate();
    for (const auto &[amperes, ends] : {std::pair(1.0, false), {0.05, true}}) {
        setAmperes(amperes);
        advance();
        EXPECT_EQ(commands().size(), ends) << amperes;
    }
    exec::noteChannelReloaded(0);
    advance();
    EXPECT_THAT(commands(), IsEmpty()) << "Its board has begun anew.";
}

TEST_F(Functions, AWaveformTakesACanLimitThatHasMovedByItsThreshold)
{
    static std::optional<float> allowed;
    neighbours::devices().FindCANDataReq = [](int, const QString &name) { return name == "IMAX" ? 0 : -1; };
    neighbours::devices().GetCANDataReqValue = [](int, int) { return allowed; };
    positions[0].Flags = records::waveformRunsFlag;
    const std::vector steps = {Step("ZodeZaro", "", "Drive").limit("CAN", "IChg:IMAX|VDis:NONE|IThr:0.5")};
    run(steps);
    constexpr float none = start::TCANandTvkNetWFLimit::noValue;
    for (const auto &[signal, limit] :
         {std::pair(std::optional<float>(), none), std::pair(std::optional(-2.0f), -2.0f),
          std::pair(std::optional(3.0f), 3.0f), std::pair(std::optional(2.6f), 3.0f),
          std::pair(std::optional(-0.6f), 0.0f), std::pair(std::optional(-0.7f), 0.0f),
          std::pair(std::optional(2.4f), 2.4f)}) {
        allowed = signal;
        evaluate();
        EXPECT_EQ(start::waveFormData(0).CANandTvkNetWFLimit.IChgVal, limit);
    }
    run(steps); // as after a resume, when the board may hold other limits
    EXPECT_EQ(start::waveFormData(0).CANandTvkNetWFLimit.IChgVal, none);
    neighbours::exec().refreshWaveformLimits(0); // before the next resume sends it
    EXPECT_EQ(start::waveFormData(0).CANandTvkNetWFLimit.IChgVal, 2.4f);
    positions[0].Flags = 0;
    run(steps); // its first levels are limited already
    EXPECT_EQ(start::waveFormData(0).CANandTvkNetWFLimit.IChgVal, 2.4f);
    allowed = -0.6f; // the battery became full before this one
    run(steps);
    EXPECT_EQ(start::waveFormData(0).CANandTvkNetWFLimit.IChgVal, 0);
}

// It tells what it allows with a minus, and 0 when it is empty.
TEST_F(Functions, AWaveformDrivesAPackThatTellsItsLimitWithAMinusInEachPass)
{
    static float allowed;
    neighbours::devices().FindCANDataReq = [](int, const QString &name) { return name == "IMAX" ? 0 : -1; };
    neighbours::devices().GetCANDataReqValue = [](int, int) { return std::optional(allowed); };
    positions[0].Flags = records::waveformRunsFlag;
    allowed = -200;
    for (int pass = 0; pass < 2; ++pass) {
        run({Step("ZodeZaro", "", "Drive").limit("CAN", "IDis:IMAX|IThr:0.5")});
        for (const float each : {-200.0f, 0.0f}) {
            allowed = each;
            evaluate();
            EXPECT_EQ(start::waveFormData(0).CANandTvkNetWFLimit.IDisVal, each) << "pass " << pass;
        }
    }
}

TEST_F(Functions, AWaveformTakesTheLimitOfAFullOrEmptyPackWhateverItsThreshold)
{
    static float told;
    neighbours::devices().FindCANDataReq = [](int, const QString &name) { return name == "MAX" ? 0 : -1; };
    neighbours::devices().GetCANDataReqValue = [](int, int) { return std::optional(told); };
    positions[0].Flags = records::waveformRunsFlag;
    using Limits = start::TCANandTvkNetWFLimit;
    struct Case {
        const char *limit;
        float Limits::*value;
        std::vector<float> told, taken;
    };
    for (const Case &c :
         {Case{"IDis:MAX|IThr:5", &Limits::IDisVal, {-10, -4, 0, -3, 0.2f, -10}, {-10, -4, 0, 0, 0, -10}},
          Case{"IDis:MAX|IThr:5", &Limits::IDisVal, {-0.2f, -10, 0, -10}, {0, -10, 0, -10}},
          Case{"IDis:MAX|IThr:5", &Limits::IDisVal, {-100, 0, 0.6f, -100}, {-100, 0, 0.6f, -100}},
          Case{"IChg:MAX|IThr:0.5", &Limits::IChgVal, {-0.7f, 0.3f, -0.7f}, {-0.7f, 0.3f, 0}},
          Case{"IChg:MAX|IThr:5", &Limits::IChgVal, {10, 6, 4, 0, 3, 1}, {10, 10, 4, 0, 3, 3}},
          Case{"PDis:MAX|PThr:5", &Limits::PDisVal, {10, 4, -0.2f, 3}, {10, 4, 0, 3}},
          Case{"IChg:MAX|IThr:5", &Limits::IChgVal, {4, 1e-6f, 0.2f, 0, 0.2f, 1}, {4, 0, 0, 0, 0, 1}},
          Case{"VChg:MAX|VThr:5", &Limits::VChgVal, {4, 0, 10}, {4, 4, 10}}}) {
        exec::ClearProcData(0);
        base::runningStep(0) = {}; // the next battery
        told = c.told[0];
        run({Step("ZodeZaro", "", "Drive").limit("CAN", c.limit)});
        std::vector<float> taken;
        for (const float each : c.told) {
            told = each;
            evaluate();
            taken.push_back(start::waveFormData(0).CANandTvkNetWFLimit.*c.value);
        }
        EXPECT_EQ(taken, c.taken) << c.limit;
    }
}

TEST_F(Functions, AWaveformKeepsAFullPackAt0AcrossARestartAndDrivesOneThatTellsItsLimitWithAMinus)
{
    static float told;
    neighbours::devices().FindCANDataReq = [](int, const QString &name) { return name == "MAX" ? 0 : -1; };
    neighbours::devices().GetCANDataReqValue = [](int, int) { return std::optional(told); };
    positions[0].Flags = records::waveformRunsFlag;
    struct Case {
        std::vector<float> before;
        float after, taken;
    };
    for (const Case &c : {Case{{10, 0}, -0.7f, 0}, Case{{10, -0.7f}, -0.8f, 0}, Case{{10, -0.04f}, -0.7f, 0},
                          Case{{-10, 0}, -10, -10}, Case{{-0.04f}, -10, -10}}) {
        base::runningStep(0) = {}; // the next battery
        told = c.before[0];
        run({Step("ZodeZaro", "", "Drive").limit("CAN", "IChg:MAX|IThr:0.5")});
        for (const float each : c.before) {
            told = each;
            evaluate();
        }
        for (int restart = 0; restart < 2; ++restart) {
            exec::InitProcDataArray();
            start::waveFormData(0) = {};
            status[0].step_time = status[0].test_time;
            exec::noteTestTakenUp(0);
            told = c.after;
            advance();
            evaluate();
            EXPECT_EQ(start::waveFormData(0).CANandTvkNetWFLimit.IChgVal, c.taken)
                << c.before[0] << ", " << c.after << ", restart " << restart;
        }
    }
}

TEST_F(Functions, AWaveformGetsALimitThatItsBoardHasMissed)
{
    neighbours::devices().FindCANDataReq = [](int, const QString &name) { return name == "IMAX" ? 0 : -1; };
    neighbours::devices().GetCANDataReqValue = [](int, int) { return std::optional(1.0f); };
    positions[0].Flags = records::waveformRunsFlag;
    run({Step("ZodeZaro", "", "Drive").limit("CAN", "IChg:IMAX|IThr:0.5")});
    start::waveFormData(0).ring[0] = {.step = {.SType = 1, .ILim = 0xFFFF}, .range = 4};
    board.setFaults({.silent = true});
    evaluate();
    board.setFaults({});
    EXPECT_TRUE(eventually([&] {
        evaluate();
        return onBoard<dlAlgParam>(1024).ILim == 13107;
    }));
    constexpr int otherHalf = 1024 + start::levelsPerBlock * sizeof(dlAlgParam);
    EXPECT_EQ(+onBoard<dlAlgParam>(otherHalf).SType, start::restKeepingCounters) << "0 would end the test.";
}

TEST_F(Functions, ALostCanSignalCountsWhereverTheStepGoesByIt)
{
    neighbours::devices().FindCANDataReq = [](int, const QString &name) {
        return int(QStringList{"A", "B", "C", "D", "E", "F"}.indexOf(name));
    };
    Step step = function("5|CAN_A")
                    .end("B", ">= ", "50")
                    .end("User Def", "", "CAN_C>4")
                    .report(" SetVar ", "atCONT: VAR1=CAN_D")
                    .report(" SetVar ", "atStart: VAR2=CAN_E");
    step.Ends[0].aiId = "CAN";
    run({step, endStep()});
    EXPECT_THAT(exec::canRequestsOf(0), ElementsAre(0, 1, 2, 3));
    run({Step("ZodeZaro", "", "Drive").limit("CAN", "IChg:F|VDis:NONE|IThr:0.5")});
    EXPECT_THAT(exec::canRequestsOf(0), ElementsAre(5));
}

TEST_F(Functions, AWaveformKeepsARemoteClientsLimitAcrossASuspension)
{
    positions[0].Flags = records::waveformRunsFlag;
    run({Step("ZodeZaro", "", "Drive")});
    start::TCANandTvkNetWFLimit &limits = start::waveFormData(0).CANandTvkNetWFLimit;
    limits.IChgVal = 2;
    limits.NewTvkNetData = true;
    evaluate();
    for (const auto state : {records::ChannelState::Suspended, records::ChannelState::Active}) {
        positions[0].Stat = state;
        evaluate();
    }
    EXPECT_EQ(std::tuple(limits.TvkNetInUse, limits.IChgVal), std::tuple(true, 2.0f));
}

// The last point of a file may only go if it is of a level without records: some boards tell of these, others
// don't.
TEST_F(Functions, AWaveformReplacesNoPointOfARecordedLevel)
{
    for (const auto &[told, replacing] : {std::pair(std::vector{1, 2, 3, 3, 4}, std::vector{3, 4}),
                                          std::pair(std::vector{1, 4}, std::vector<int>())}) {
        positions[0].Flags = 0;
        start::MarkStepVisited(0, 1); // of the step before
        positions[0].Flags = records::waveformRunsFlag;
        start::waveFormData(0).ring = {};
        start::waveFormData(0).ring[1].noRecord = start::waveFormData(0).ring[2].noRecord = true;
        std::vector<int> replaced;
        for (const int level : told) {
            if (start::MarkStepVisited(0, level) && (replaced.empty() || replaced.back() != level))
                replaced.push_back(level);
        }
        EXPECT_EQ(replaced, replacing);
    }
}

// It tells of the reset, also in a level without records.
TEST_F(Functions, AWaveformKeepsThePointWithWhichItGoesOnBehindItsBoardsReset)
{
    positions[0].Flags = records::waveformRunsFlag;
    start::waveFormData(0).ring = {};
    start::waveFormData(0).ring[1].noRecord = true;
    start::MarkStepVisited(0, 1);
    status[0].RF2 = records::StopReason::BoardReset;
    EXPECT_FALSE(start::MarkStepVisited(0, 2));
    status[0].RF2 = 0;
    EXPECT_FALSE(start::MarkStepVisited(0, 3));
}

TEST_F(Functions, ChannelBehindTheLastLevelIsSentOnByAnyRunOfTheProgram)
{
    run({Step("ZodeZaro", "", "Drive"), rest()});
    exec::ClearProcData(0); // as after a start of the program
    status[0].Step = 127;
    advance();
    EXPECT_THAT(commands(), ElementsAre("0: 128 to 1 by 1")) << "No level has been played.";
    positions[0].Flags = records::waveformHasPlayedFlag;
    advance();
    EXPECT_THAT(commands(), ElementsAre("0: 128 to 2 by 1"));
}

} // namespace
