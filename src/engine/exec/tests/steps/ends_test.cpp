#include "engine/base/neighbours/batteries.h"
#include "engine/base/neighbours/devices.h"
#include "engine/base/neighbours/watchdogs.h"
#include "engine/exec/supervision/stepload.h"
#include "engine/exec/tests/steps/fixture.h"
#include "engine/link/commands/standstill.h"
#include "engine/link/polling/storedreadings.h"
#include "engine/link/readings/measurements.h"
#include "engine/start/waveform/waveformdata.h"
#include "records/channel.h"
#include "records/positionflags.h"
#include "records/readings.h"

using namespace test;
using namespace engine;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

using Ends = Steps;

TEST_F(Ends, OperatorsOnAVoltageFireAtTheirLastSample)
{
    struct Case {
        const char *oper, *value;
        std::vector<double> volts; // one every 30 s
    };
    const Case cases[] = {
        {"<pk", "0.005", {4.1, 4.2, 4.196, 4.194}}, {">d1", "0.1/1", {3, 4, 2.8, 2.8, 2.95}},
        {"<d1", "-0.1/0.5", {3, 3.2, 3.15, 3}},     {"+d1", "0.01/0.5", {3, 3.005, 2.99}},
        {"-d1", "0.01/0.5", {3, 3.1, 3, 3.005}},    {"+d2", "0.05/0.5", {3, 3.1, 3, 2.88, 2.87}},
        {"-d2", "0.01/0.5", {3, 3, 3.2, 3.3, 3.2}},
    };
    for (const Case &c : cases) {
        run({charge("1").end("Voltage ", ">= ", "1").end("Voltage ", c.oper, c.value, "005"), endStep()});
        for (const double volts : c.volts) {
            EXPECT_THAT(commands(), IsEmpty()) << c.oper << " before " << volts;
            setVolts(volts);
            advance(3001);
        }
        EXPECT_THAT(commands(), ElementsAre("0: 1 to 5 by 133")) << c.oper;
    }
}

// The boards of system type 5 end their steps themselves, but keep no earlier values.
TEST_F(Ends, OnSystemType5OnlyThoseThatNeedEarlierValuesAreLeftToThePc)
{
    settings.SystemType = 5;
    setAuxInputs({5});
    run({charge("1").end("Voltage ", "<= ", "4.195").end("Aux Volt", ">= ", "1/2", "003"), endStep()});
    setVolts(4.19);
    advance();
    EXPECT_EQ(commands().size(), 1) << "The first end hides the second.";
    for (const auto &[oper, commandCount] : {std::pair("<= ", 0), std::pair("<pk", 1)}) {
        run({charge("1").end("Voltage ", oper, oper == QString("<pk") ? "0.005" : "4.195", "002"),
             endStep()});
        for (const double volts : {4.2, 4.19}) {
            setVolts(volts);
            advance();
        }
        EXPECT_EQ(commands().size(), commandCount) << oper;
    }
}

TEST_F(Ends, WatchWhatTheBoardDoesNotHave)
{
    static quint16 word;
    settings.SMB4_Boards = settings.SW_DIG_IN_Boards = positions[0].SMBbrd = 1;
    base::arrays().digitalLines.resize(1);
    neighbours::batteries().GetSMB4WordVal = [](int, int, int device, int reg) {
        return device == 0x16 && word && reg < 16 ? std::optional(word) : std::nullopt;
    };
    neighbours::devices().FindCANDataReq = [](int, const QString &name) {
        return name == "PackCurrent" ? 3 : -1;
    };
    neighbours::devices().GetCANDataReqValue = [](int, int request) {
        return request == 3 ? std::optional<float>(word) : std::nullopt;
    };
    Step onCan = rest().end("PackCurrent", ">= ", "20");
    onCan.Ends[0].aiId = "CAN";

    struct Case {
        Step step;
        quint16 before, after;
        int code;
    };
    const Case cases[] = {
        {rest().end("Aux Volt", " + ", "2/5"), 100, 106, 157},
        {rest().end("Pressure", " - ", "1/5"), 100, 94, 160},
        {rest().end("Temp_SMB", "<= ", "20"), 0, 2930, 163},
        {rest().end("SMB Val ", ">= ", "5641/4200"), 4199, 4200, 163},
        {rest().end("SMB Val ", " = ", "5641h/1XXXXXX0"), 0x8180, 0xC001, 163},
        {rest().end("I/O : In", " = ", "XXXX01XX"), 0x0C, 0xF4, 165},
        {onCan, 19, 20, 163},
    };
    setAuxInputs({});
    for (const Case &c : cases) {
        run({c.step, endStep()});
        for (const quint16 value : {c.before, c.before, c.after}) {
            EXPECT_THAT(commands(), IsEmpty()) << c.step.Ends[0].Value.toStdString();
            word = value;
            setAuxInputs({0, value, value, 0});
            base::arrays().channelInfo[0].digitalInputs = quint8(value);
            advance();
        }
        EXPECT_THAT(commands(), ElementsAre(QString("0: 1 to 2 by %1").arg(c.code))) << c.code;
    }
}

TEST_F(Ends, BySlopeAreAsExactAfterMonths)
{
    run({charge("1")
             .end("User Def", "", "(VOLT-VAR1)/(TTIME-VAR2)<-1")
             .report(" SetVar ", "atCONT: VAR1=VOLT")
             .report(" SetVar ", "atCONT: VAR2=TTIME"),
         endStep()});
    setVolts(4);
    report(200 * 86400 * 100);
    for (int look = 0; look < 5; ++look)
        advance(11);
    EXPECT_THAT(commands(), IsEmpty()) << "It divides by zero.";
    setVolts(3);
    advance(11);
    EXPECT_EQ(commands().size(), 1);
}

TEST_F(Ends, WaitWhileTheirDeviceTellsNoValue)
{
    static std::optional<float> signal;
    settings.SMB4_Boards = positions[0].SMBbrd = 1;
    neighbours::devices().GetPosStatus = [](int, int) {
        return neighbours::SMB4Scan{.settings = {.num_fields = 1, .ScanList = {{0x16, 13}}}};
    };
    neighbours::batteries().GetSMB4WordVal = [](int, int, int, int) {
        return signal ? std::optional<quint16>(0) : std::nullopt;
    };
    neighbours::devices().FindCANDataReq = [](int, const QString &) { return 0; };
    neighbours::devices().GetCANDataReqValue = [](int, int) { return signal; };
    settings.SW_DIG_IN_Boards = 1;
    base::arrays().digitalLines.resize(1);
    positions[0].EVchamber = 1;
    setAuxInputs({});
    const auto connect = [&](bool hasReported) {
        signal = hasReported ? std::optional(0.0f) : std::nullopt;
        base::arrays().auxBuffers[0].BufSize = hasReported;
        base::arrays().channelInfo[0].digitalInputs = hasReported ? std::optional(quint8(0)) : std::nullopt;
        chambers[1].ReadTime = hasReported;
    };
    Step onCan = rest().end("SOC", "<= ", "10");
    onCan.Ends[0].aiId = "CAN";
    const Step steps[] = {onCan,
                          rest().end("Aux Volt", "<= ", "1/5"),
                          rest().end("I/O : In", " = ", "0XXXXXXX"),
                          rest().end("User Def", "", "CAN_SOC<10"),
                          rest().end("User Def", "", "SMB0X0D+SMBF0X0D<10"),
                          rest().end("User Def", "", "AUXV2<5"),
                          rest().end("User Def", "", "MAXAUXP1:2<5"),
                          rest().end("User Def", "", "EV_TEMP<5")};
    for (const Step &step : steps) {
        connect(false);
        run({step, endStep()});
        advance();
        EXPECT_THAT(commands(), IsEmpty()) << step.Ends[0].Value.toStdString();
        connect(true);
        advance();
        EXPECT_EQ(commands().size(), 1) << step.Ends[0].Value.toStdString();
    }
}

TEST_F(Ends, ADigitalInputThatIsNotConnectedReadsZero)
{
    settings.SW_DIG_IN_Boards = 1;
    base::arrays().digitalLines.resize(1);
    std::ranges::fill(base::arrays().digitalLines[0].DigIN, 0xFFFF);
    run({rest().end("I/O : In", " = ", "0XXXXXXX"), endStep()});
    advance();
    EXPECT_EQ(commands().size(), 1);
}

TEST_F(Ends, AMovementCountsFromTheFirstReadingThatIsANumber)
{
    for (const float slope : {NAN, 1.0f}) {
        setAuxInputs({20});
        auxBoards[0].Panel[0].Input[0].Cal.slope = slope;
        if (std::isnan(slope))
            run({charge("1").end("Aux Volt", " + ", "1/10"), endStep()});
        advance();
    }
    EXPECT_THAT(commands(), IsEmpty());
    setAuxInputs({31});
    advance();
    EXPECT_THAT(commands(), ElementsAre("0: 1 to 2 by 157"));
}

// Or else each resume would allow a cell the whole rise again. One that has cooled down gets no more.
TEST_F(Ends, AMovementCountsOnBehindAResume)
{
    using enum records::ChannelState;
    struct Pause {
        bool isInNextRun;
        quint16 input, ending;
    };
    for (const auto &[isInNextRun, input, ending] : {Pause{false, 28, 31}, {true, 28, 31}, {false, 15, 26}}) {
        setAuxInputs({20});
        run({charge("1").end("Aux Volt", " + ", "1/10"), endStep()});
        status[0].step_time = 0;
        const auto lookAt = [&](records::ChannelState state, quint16 reading) {
            positions[0].Stat = state;
            setAuxInputs({reading});
            status[0].step_time += 50;
            advance(50);
        };
        lookAt(Active, 20);
        lookAt(Suspended, input);
        if (isInNextRun) {
            exec::InitProcDataArray();
            exec::noteTestTakenUp(0);
        }
        for (const auto state : {Suspended, Active, Active})
            lookAt(state, input);
        EXPECT_THAT(commands(), IsEmpty());
        lookAt(Active, ending);
        EXPECT_THAT(commands(), ElementsAre("0: 1 to 2 by 157")) << isInNextRun << ' ' << input;
    }
}

// The cell has rested, and begins lower. Its board tells of the charge before the channel's state follows,
// and behind a reset that may have been active throughout.
TEST_F(Ends, APeakCountsAnewBehindAResume)
{
    using enum records::ChannelState;
    for (const auto stop : {Suspended, ShutDown, Active}) {
        run({charge("1").end("Voltage ", "<pk", "0.1"), endStep()});
        for (const auto &[state, mode, volts] : {std::tuple(Active, link::Mode::Charge, 4.2),
                                                 {stop, link::Mode::Suspended, 4.0},
                                                 {stop, link::Mode::Charge, 4.0},
                                                 {Active, link::Mode::Charge, 4.0}}) {
            if (mode == link::Mode::Suspended)
                exec::noteChannelReloaded(0);
            positions[0].Stat = state;
            status[0].RF1 = quint8(mode);
            setVolts(volts);
            advance();
            advance();
        }
        EXPECT_THAT(commands(), IsEmpty()) << int(stop);
        setVolts(3.8);
        advance();
        EXPECT_EQ(commands().size(), 1) << int(stop);
    }
}

// Without current a cell reads less, and a formula may fail.
TEST_F(Ends, AreNotJudgedByTheReadingsOfAStop)
{
    for (const Step &step :
         {charge("1").end("Voltage ", "<pk", "0.1"), charge("1").end("User Def", "", "V/I>100"),
          charge("1").report(" SetVar ", "atCONT: VAR1=V/I")}) {
        positions[0].Stat = records::ChannelState::Active;
        status[0].RF1 = quint8(link::Mode::Charge);
        setVolts(4.2);
        setAmperes(1);
        run({step, endStep()});
        advance();
        positions[0].Stat = records::ChannelState::Problem;
        status[0].RF1 = quint8(link::Mode::Problem);
        setVolts(4);
        setAmperes(0);
        advance();
        EXPECT_THAT(commands(), IsEmpty());
    }
}

// A board that is out of reach stops the cell, and tells of it later. Without current that reads less.
TEST_F(Ends, AStopOutOfReachIsNoPeakUnlessOnePassedBefore)
{
    using enum records::ChannelState;
    settings.SystemType = 4; // whose boards can't be asked where they are
    for (const bool hasPassed : {false, true}) {
        run({charge("1").end("Voltage ", "<pk", "0.1"), endStep()});
        link::noteSetUp(0);
        link::noteDataPoint(0, 0);
        for (const auto &[state, mode, volts] : {std::tuple(Active, link::Mode::Charge, 4.2),
                                                 {Active, link::Mode::Charge, hasPassed ? 4.0 : 4.2},
                                                 {Problem, link::Mode::Problem, 4.0},
                                                 {Active, link::Mode::Charge, 4.2},
                                                 {Active, link::Mode::Charge, 4.2}}) {
            positions[0].Stat = state;
            status[0].RF1 = quint8(mode);
            status[0].step_time += 50;
            setVolts(volts);
            advance(50);
            if (state == Problem)
                link::noteStatus(0);
        }
        EXPECT_EQ(commands().size(), hasPassed);
    }
}

// The channel takes no other command then.
TEST_F(Ends, APeakThatAStopHasOvertakenEndsTheStepBehindTheResume)
{
    using enum records::ChannelState;
    run({charge("1").end("Voltage ", "<pk", "0.1"), endStep()});
    for (const auto &[state, mode, volts] : {std::tuple(Active, link::Mode::Charge, 4.2),
                                             {Active, link::Mode::Charge, 4.0},
                                             {Suspended, link::Mode::Suspended, 3.9},
                                             {Active, link::Mode::Charge, 4.0},
                                             {Active, link::Mode::Charge, 4.0}}) {
        EXPECT_THAT(commands(), IsEmpty());
        positions[0].Stat = state;
        status[0].RF1 = quint8(mode);
        status[0].step_time += 50;
        setVolts(volts);
        advance(50);
        if (volts == 4.2)
            link::keepStanding(0);
        else if (state == Suspended)
            link::letRun(0);
    }
    EXPECT_EQ(commands().size(), 1);
}

// The first reading behind a board's reset may be one without current.
TEST_F(Ends, AResetThatNobodySawLooksLikeNoChange)
{
    run({charge("1").end("Voltage ", ">d1", "0.1/1"), endStep()});
    setVolts(4.2);
    advance(50);
    exec::noteChannelReloaded(0);
    for (const double volts : {4.0, 4.2}) {
        setVolts(volts);
        advance(volts < 4.1 ? 2 : 50);
    }
    advance(6000);
    EXPECT_THAT(commands(), IsEmpty());
    setVolts(4.4);
    advance(6000);
    EXPECT_EQ(commands().size(), 1);
}

// Its readings come before its state.
TEST_F(Ends, AnOutageLooksLikeNoFasterChange)
{
    using enum records::ChannelState;
    run({charge("1").end("Voltage ", ">d1", "0.1/1"), endStep()});
    for (const auto &[state, volts, ticks] : {std::tuple(Active, 3.5, 50),
                                              {NoController, 3.5, 0},
                                              {NoController, 3.8, 60000},
                                              {Active, 3.8, 50}}) {
        positions[0].Stat = state;
        setVolts(volts);
        advance(ticks);
        advance();
    }
    EXPECT_THAT(commands(), IsEmpty());
    setVolts(4);
    advance(6000);
    EXPECT_EQ(commands().size(), 1);
}

// A unit may send a fault, say, only when there is one.
TEST_F(Ends, AFormulaDoesNotWaitForAValueThatCannotChangeIt)
{
    neighbours::devices().FindCANDataReq = [](int, const QString &) { return 0; };
    neighbours::devices().GetCANDataReqValue = [](int, int) { return std::optional<float>(); };
    for (const char *formula :
         {"(CAN_FAULT=1)|(V>4.2)", "(V>4.2)&((CAN_FAULT<>3)|(V>4.2))", "IF(V>4.2,1,CAN_FAULT)"}) {
        run({charge("1").end("User Def", "", formula), endStep()});
        setVolts(4.1);
        advance();
        EXPECT_THAT(commands(), IsEmpty()) << formula;
        setVolts(4.3);
        advance();
        EXPECT_EQ(commands().size(), 1) << formula;
    }
    run({charge("1").end("User Def", "", "(CAN_FAULT<>3)&(V>4.2)"), endStep()});
    advance();
    EXPECT_THAT(commands(), IsEmpty());
}

TEST_F(Ends, TheFirstTrueFormulaEndsTheStepOnceItHasSettled)
{
    run({charge("1")
             .end("User Def", "", "V>5", "002")
             .end("User Def", "", "END_IF(V>4);", "003")
             .end("User Def", "", "1", "004")});
    setVolts(4.1);
    advance(10);
    report(1);
    EXPECT_THAT(commands(), IsEmpty());

    status[0].MRBstate = 0;
    exec::superviseChan(0);
    EXPECT_THAT(commands(), IsEmpty());

    status[0].MRBstate = 8;
    exec::superviseChan(0);
    exec::superviseChan(0);
    EXPECT_THAT(commands(), ElementsAre("0: 1 to 3 by 164"));

    status[0].RF1 = 19; // a pulse, which boards leave only for the step behind it
    advance();
    EXPECT_THAT(commands(), ElementsAre("next step", "0: 1 to 3 by 164")); // its board says that it is in 1
    run({charge("1").end("User Def", "", "1", "128")});
    status[0].RF1 = 19;
    advance();
    EXPECT_THAT(commands(), ElementsAre("next step"));
}

TEST_F(Ends, APeakIsNoneOfTheStepBefore)
{
    run({charge("4"), charge("1").end("Current ", "<pk", "0.1", "003"), endStep()});
    setAmperes(4);
    advance();
    enter(2);
    advance(5);
    setAmperes(1);
    advance();
    advance();
    EXPECT_THAT(commands(), IsEmpty());
}

TEST_F(Ends, ABrokenFormulaOrAnErrorStateStopsTheChannelInItsStep)
{
    const std::tuple<const char *, const char *, int, quint64> cases[] = {{"1/(V-V)>1", "002", 485, 0x400},
                                                                          {"AUXT1>30", "002", 485, 0x400},
                                                                          {"AUXT>30", "002", 483, 0x400},
                                                                          {"V>=0", "001", 487, 0x8000}};
    for (const auto &[formula, target, code, bit] : cases) {
        run({charge("1").end("User Def", "", "0").end("User Def", "", formula, target)});
        advance();
        EXPECT_THAT(commands(), ElementsAre("safety stop")) << formula;
        EXPECT_EQ(problems(), bit);
        const std::vector<Event> log = events();
        const Event event =
            *std::find_if(log.rbegin(), log.rend(), [](const Event &e) { return e.code > 480; });
        EXPECT_EQ(std::tuple(event.code, event.channel, event.p1, event.p2), std::tuple(code, 0, 1, 2));
    }
}

TEST_F(Ends, AWaveformIsOnlyToldToLeave)
{
    positions[0].Flags = records::waveformRunsFlag;
    run({Step("ZodeZaro", "", "Drive").end("User Def", "", "1")});
    start::waveFormData(0).CANandTvkNetWFLimit.TvkNetInUse = true;
    advance();
    EXPECT_THAT(commands(), IsEmpty());
    EXPECT_TRUE(start::waveFormData(0).CANandTvkNetWFLimit.TvkNetInUse);
    EXPECT_EQ(std::pair(start::waveFormData(0).LeaveStep, +start::waveFormData(0).LeavingEScode),
              std::pair(true, 164));
}

// The start refuses any other step by which a channel without a sensor would go.
TEST_F(Ends, ByAnInputThatTheChannelLacksStopItUnlessItsWaveformNeverHadIt)
{
    for (const char *oper : {">= ", "<= "}) {
        run({charge("1").end("Themocpl", oper, "1/45")});
        advance();
        EXPECT_THAT(commands(), ElementsAre("safety stop")) << oper;
    }
    positions[0].Flags = records::waveformRunsFlag;
    run({Step("ZodeZaro", "", "Drive").end("Themocpl", ">= ", "1/45")});
    advance();
    EXPECT_THAT(commands(), IsEmpty());
}

class EndsOfSystemType1 : public Ends
{
protected:
    EndsOfSystemType1() { settings.SystemType = 1; }

    bool fires()
    {
        report(50);
        exec::Pass pass(0, false);
        pass.stepIsOver = true; // this board would not understand the command
        exec::ExecuteChanLocal(pass);
        return pass.EndFired;
    }

    // Of which the step before had a million.
    void setCounters(qint64 ticks)
    {
        records::VBchInfoType &now = status[0];
        now.Prev_AmpH = now.Prev_Watt = now.Lhc_amp_ticks = now.Lhc_watt_ticks = 1'000'000;
        now.amp_ticks = now.watt_ticks = now.hc_amp_ticks = now.hc_watt_ticks = ticks;
        now.hc_time = quint64(ticks);
    }
};

TEST_F(EndsOfSystemType1, CountACurrentOnlyAtItsVoltageAndFourTimesRunning)
{
    run({charge("1").limit("Voltage ", "4.2").end("Current ", "<= ", "0.05")});
    setVolts(4.19);
    for (int i = 0; i < 8; ++i)
        EXPECT_FALSE(fires());
    setVolts(4.199);
    for (int i = 0; i < 4; ++i)
        EXPECT_FALSE(fires());
    EXPECT_TRUE(fires());
}

// Its boards know only a time and a voltage.
TEST_F(EndsOfSystemType1, AreJudgedWhateverTheirKind)
{
    for (const Step &step :
         {charge("1").end("TestTime", " = ", "0:1:0"), charge("1").end("CycleNum", ">= ", "3"),
          charge("1").end(" Resist ", ">= ", "4"), charge("1").end("HC Time ", ">= ", "0:1:0"),
          charge("1").end("Amp Hour", " = ", "0.0001"), charge("1").end("Prev Ahr", ">= ", "0.5"),
          charge("1").end("Prev Whr", ">= ", "0.5"), charge("1").end("LHC Ahr ", ">* ", "0.5"),
          charge("1").end("LHC Whr ", ">* ", "0.5")}) {
        status[0].test_time = status[0].cycle = 0;
        setCounters(0);
        setVolts(4);
        setAmperes(1.1);
        run({step});
        EXPECT_FALSE(fires()) << step.Ends[0].SType.toStdString();
        status[0].test_time = 400;
        status[0].cycle = 3;
        setCounters(600'000);
        setAmperes(0.9);
        int passes = 0;
        while (++passes < 9 && !fires()) {
        }
        EXPECT_LT(passes, 9) << step.Ends[0].SType.toStdString();
    }
}

TEST_F(EndsOfSystemType1, GoByTheEnergyOfALongCharge)
{
    run({charge("1").end("Prev Whr", ">= ", "0.5")});
    status[0].Prev_AmpH = 3LL << 46;
    status[0].Prev_Watt = qint64(3ULL << 62);
    status[0].amp_ticks = 1LL << 46;
    status[0].watt_ticks = 1LL << 62;
    EXPECT_FALSE(fires());
    status[0].amp_ticks *= 2;
    status[0].watt_ticks = qint64(1ULL << 63);
    EXPECT_TRUE(fires());
}

TEST_F(EndsOfSystemType1, LeaveOutAWaveformsZeroPoint)
{
    positions[0].Flags = records::waveformRunsFlag;
    for (const char *kind : {"Prev Ahr", "Prev Whr"}) {
        run({Step("ZodeZaro", "", "Drive").end(kind, ">= ", "0.5")});
        for (const int ticks : {400'000, 600'000}) {
            setCounters(ticks);
            formats::setCounters(status[0], withZeroPoint(formats::countersOf(status[0])));
            EXPECT_EQ(fires(), ticks > 500'000) << kind;
        }
    }
}

// As the compiler reads them for boards that judge them.
TEST_F(EndsOfSystemType1, AreMultiplesOfTheirRate)
{
    run({charge("1")});
    setCounters(500'000);
    setVolts(4);
    const records::ChannelMeasurements now = link::measureChannel(0, status[0]);
    for (const auto &[type, reading] :
         {std::pair("Amp Hour", +now.Capacity), std::pair("Watt Hr ", +now.Energy),
          std::pair("Voltage ", +now.Voltage), std::pair(" HC AHr ", +now.HalfCycleCapacity),
          std::pair(" HC WHr ", +now.HalfCycleEnergy)}) {
        positions[0].CrateVal = reading;
        for (const auto &[multiple, isMet] : {std::pair("1.1C", false), std::pair("0.9C", true)}) {
            run({charge("1").end(type, ">= ", multiple)});
            EXPECT_EQ(fires(), isMet) << type << multiple;
        }
    }
}

TEST_F(Ends, ReadingsBeyondASafeLimitGoToTheAudit)
{
    static int calls;
    neighbours::watchdogs().ProcessSafeties = [](int) { return ++calls > 0; };
    chParms[0].dis.Vsafe = 2.5;
    chParms[0].dis.Ilim = 2;
    chParms[0].dis.Plim = 5;
    struct Case {
        int systemType, mode;
        double volts, amperes;
        int calls;
    };
    run({discharge("1")});
    status[0].step_time = 100;
    for (const Case c : {Case{0, 2, 2, 1, 0}, Case{6, 2, 2, 1, 1}, Case{0, 24, 1, 2.1, 1},
                         Case{0, 20, 3, 1.9, 1}, Case{0, 4, 3, 3, 0}}) {
        calls = 0;
        settings.SystemType = qint16(c.systemType);
        status[0].RF1 = quint8(c.mode);
        setVolts(c.volts);
        setAmperes(c.amperes);
        advance();
        EXPECT_EQ(calls, c.calls) << c.mode;
    }
    status[0].step_time = 99; // less than a second: the audit judges by all readings
    advance();
    EXPECT_EQ(calls, 1);
}

TEST_F(Ends, SystemType5StopsACurrentThatIsAstrayAndLeavesOrdinaryEndsToTheBoard)
{
    settings.SystemType = 5;
    run({charge("1").end("Current ", ">= ", "1")});
    setAmperes(1.21);
    advance(256);
    setAmperes(1.19);
    advance(1);
    EXPECT_THAT(commands(), IsEmpty());
    setAmperes(1.21);
    advance(1);
    EXPECT_EQ(problems(), 0x200u);
}

} // namespace
