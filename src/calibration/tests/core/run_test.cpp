#include "calibration/core/constants/constants.h"
#include "calibration/core/results/calactivity.h"
#include "calibration/core/run/choice.h"
#include "calibration/core/run/driver.h"
#include "calibration/core/run/readings.h"
#include "calibration/core/run/uncertaintyinputs.h"
#include "calibration/tests/core/bench.h"
#include "calibration/tests/core/states.h"
#include "platform/files/paths.h"
#include "platform/texts/text.h"
#include "records/channel.h"

#include <filesystem>

using namespace calibration;
using namespace std::chrono_literals;
using namespace test;

namespace {

// What the stand-ins below have been asked for, and what they answer.
struct Script {
    std::vector<std::pair<Target, QString>> calls;
    std::map<Target, int> failures; // verifications that fail before one passes
    SlopeOffset measured{1.02, -3};
    std::function<void(Run &)> during;
};
Script *script = nullptr;

void calibrate(Run &run, const Measurement &measurement)
{
    for (const Target &target : measurement.targets) {
        script->calls.emplace_back(target, "calibrate");
        run.begin(target, Phase::Calibrate);
        run.setOutput(target, 0);
        run.steps.then([&run] {
            if (script->during)
                script->during(run);
        });
        run.steps.then([&run, target] { run.session.newConstants[target] = script->measured; });
        run.switchOff(target.channel);
    }
}

void verify(Run &run, const Measurement &measurement, VerifyType type, Take<Verdicts> take)
{
    Verdicts verdicts;
    for (const Target &target : measurement.targets) {
        script->calls.emplace_back(target, type == VerifyType::PreCal ? "before" : "after");
        verdicts.push_back({.passed = script->failures[target]-- <= 0});
        VerifyParam record = newVerification(run.session.settings, 10);
        record.points.fill({.SetVal = 5, .MeasVal = 5, .ChVal = 5});
        run.store(type, target, record);
    }
    run.steps.then([=] { take(verdicts); });
}

constexpr Measurements scripted{.calibrateCurrent = calibrate,
                                .calibrateVoltage = calibrate,
                                .calibrateExternal = calibrate,
                                .verifyCurrent = verify,
                                .verifyVoltage = verify};

class CalibrationRunTest : public testing::Test
{
protected:
    explicit CalibrationRunTest(const sample::Laboratory &laboratory = {.channels = 16,
                                                                        .temperatures = false})
        : m_bench(laboratory)
    {
        script = &m_script;
        platform::setPace(20);
        CalibrateOptions &options = session().settings.calibrate;
        options = {.task = int(Task::CalibrateVerify), .chargeMode = true, .singleChannel = true};
        options.ranges[3] = true;
    }
    ~CalibrationRunTest() override { platform::setPace(1); }

    Session &session() { return *m_bench.session; }
    CalibrateOptions &options() { return session().settings.calibrate; }
    void start()
    {
        m_hasEnded = false;
        must(m_run.start([this] { m_hasEnded = true; }));
    }
    void run()
    {
        start();
        ASSERT_TRUE(eventually([this] { return m_hasEnded; }, 60s));
    }
    QStringList calls() const
    {
        QStringList texts;
        for (const auto &[target, call] : m_script.calls)
            texts << QString("%1 %2 %3 %4")
                         .arg(target.channel + 1)
                         .arg(ModeName(target.charges))
                         .arg(target.range)
                         .arg(call);
        return texts;
    }
    bool isTold(const QString &part) const { return !m_user.seen().filter(part).isEmpty(); }
    bool isOn(int position)
    {
        return m_bench.board->with(
            [&](simulator::Board &each) { return each.channel(position).isMaintained(); });
    }

    CalibrationBench m_bench;
    Operator m_user;
    Script m_script;
    CalibrationRun m_run{*m_bench.session, scripted};
    bool m_hasEnded = false;
};

TEST_F(CalibrationRunTest, RepeatsWhatFailsAndStoresWhatItMeasured)
{
    const Target target{0, true, fullRange};
    m_script.failures[target] = 1;
    run();
    EXPECT_THAT(calls(), testing::ElementsAre("1 Charge 4 calibrate", "1 Charge 4 after",
                                              "1 Charge 4 calibrate", "1 Charge 4 after"));
    EXPECT_FLOAT_EQ(session().tester.ChParms[0].chg.Islope3, 1.02f);
    EXPECT_EQ(session().tester.ChParms[0].dis.Islope3, 1.f);
    EXPECT_THAT(m_user.seen(), testing::Contains("New calibration values have been saved."));
    EXPECT_FALSE(isOn(0));

    // Another program start reads the verification.
    VerifyData read;
    EXPECT_TRUE(VerifyLogs(session().tester).load(read).isEmpty());
    ASSERT_TRUE(read.find(VerifyType::PostCal, target));
    EXPECT_EQ(read.find(VerifyType::PostCal, target)->points[2].MeasVal, 5);
}

TEST_F(CalibrationRunTest, RemembersWhatIsNotToBeStored)
{
    options().task = int(Task::Calibrate);
    m_user.willAnswer(platform::Button::Ok); // to the time that it took
    m_user.willAnswer(platform::Button::No);
    run();
    EXPECT_EQ(session().tester.ChParms[0].chg.Islope3, 1.f);
    EXPECT_TRUE(session().newConstants.at({}).isDeclined);
    run(); // measured anew, it is offered again
    EXPECT_FLOAT_EQ(session().tester.ChParms[0].chg.Islope3, 1.02f);
}

TEST_F(CalibrationRunTest, GivesABoardThatLostItsFirmwareANewOne)
{
    for (const char *name : {"v5_cntl8.bin", "v5_cntl8_nice32.bin"})
        putFile(sample::rootPath + u'\\' + name, simulator::firmwareImage(50000));
    m_bench.board->with([](simulator::Board &each) { each.reset(); });
    must(obeyed([&](auto done) { session().commands.stop(0, done); }));
    run();
    EXPECT_THAT(calls(), testing::ElementsAre("1 Charge 4 calibrate", "1 Charge 4 after"));
}

TEST_F(CalibrationRunTest, StopsAtOnceAndStoresNothing)
{
    bool wasOn = false;
    m_script.during = [&](calibration::Run &each) {
        each.steps.pause(1h);
        QTimer::singleShot(50ms, [&] {
            wasOn = isOn(0);
            each.stop();
        });
    };
    run();
    EXPECT_TRUE(wasOn);
    EXPECT_FALSE(isOn(0));
    EXPECT_TRUE(session().newConstants.empty());
    EXPECT_EQ(session().tester.ChParms[0].chg.Islope3, 1.f);
    EXPECT_THAT(calls(), testing::SizeIs(1));
}

// The calibration goes on where it can, and what it leaves out is named.
TEST_F(CalibrationRunTest, LeavesAChannelWithATestAlone)
{
    setState(m_bench, 1, records::ChannelState::Suspended);
    options().singleChannel = false;
    options().groupChannels = true;
    options().type = int(CalType::Voltage);
    m_user.willAnswer(platform::Button::Ok, "1-3");
    run();
    EXPECT_THAT(calls(), testing::ElementsAre("1 Charge 0 calibrate", "1 Charge 0 after",
                                              "3 Charge 0 calibrate", "3 Charge 0 after"));
    EXPECT_TRUE(isTold("Channel 2 holds a test"));
    EXPECT_EQ(m_bench.heard(quint8(int(boards::ChannelCommand::Stop) + 1)), 0);

    session().channel = 1;
    options().groupChannels = false;
    EXPECT_FALSE(m_run.start());
}

// Such a run would end at once and look like a success.
TEST_F(CalibrationRunTest, NeedsSomethingToMeasure)
{
    options().type = int(CalType::Current);
    options().ranges = {};
    EXPECT_TRUE(m_run.start().error().contains("at least one range"));
    options().chargeMode = options().dischargeMode = false;
    EXPECT_TRUE(m_run.start().error().contains("Choose Charge, Discharge or both."));
}

TEST_F(CalibrationRunTest, EndsWhenABoardFallsSilent)
{
    m_script.during = [&](calibration::Run &) {
        m_bench.board->with([](simulator::Board &each) { each.faults.silent = true; });
    };
    run();
    EXPECT_TRUE(isTold("The board with address 0 did not answer"));
    EXPECT_EQ(session().tester.ChParms[0].chg.Islope3, 1.f);
}

TEST_F(CalibrationRunTest, NamesTheDeviceThatItCannotReach)
{
    session().settings.meter.model = MeterModel::KS34465A;
    session().settings.meter.IP = "127.0.0.99";
    options().input = 1;
    run();
    EXPECT_THAT(m_user.seen(), testing::Contains("Unable to Connect to Meter.  Please Restart Cal Program."));

    options().input = 0;
    session().settings.equipment.equipment = Equipment::ModularAutoCalibrator;
    session().settings.equipment.TVK_IPAddr = "127.0.0.99";
    run();
    EXPECT_TRUE(isTold("Modular AutoCalibrator"));
    EXPECT_THAT(calls(), testing::IsEmpty());
}

TEST_F(CalibrationRunTest, RejectsConstantsBeyondTheLimits)
{
    const auto dateOf = [&] { return platform::trimmedText(session().tester.ExtParams[0].Idt); };
    const QString before = dateOf();
    m_script.measured = {1.5, 0};
    session().settings.prompts.retries = 0;
    run();
    EXPECT_EQ(session().tester.ChParms[0].chg.Islope3, 1.f);
    EXPECT_EQ(dateOf(), before);
    EXPECT_TRUE(isTold("Channel 1 Range 4 Charge slope, offset: 1.500, 0.0"));
    EXPECT_THAT(m_user.seen(), testing::Not(testing::Contains("New calibration values have been saved.")));
    // The next run keeps the list beside its own.
    m_script.measured = {1, 0};
    run();
    EXPECT_TRUE(
        contentOf(sample::sysPath + "\\Cal Activity\\Bad Cals Backup.log").contains("1.500\t0.0\r\n\r\n"));
}

TEST_F(CalibrationRunTest, KeepsTheOtherDirectionsOwnConstantsForEnterAlone)
{
    session().tester.settings.SystemType = 1;
    const auto before = platform::setMessageHook([](const platform::Message &message, const auto &answered) {
        answered({enterButton(message), {}});
    });
    const calibration::RunPlan plan{.channels = {0}, .ranges = {fullRange}, .modes = {true}};
    for (const float slope : {1.f, 0.98f}) { // of the discharge
        must(session().tester.ChParms.change(0, [=](records::ChParm &each) { each.dis.Islope3 = slope; }));
        std::optional<bool> copies;
        must(session().run.start(
            plan, [&] { AskCopyCalToOtherMode(session().run, [&](bool answer) { copies = answer; }); }));
        EXPECT_TRUE(eventually([&] { return copies && session().run.checkIdle(); }));
        EXPECT_EQ(copies, slope == 1);
    }
    platform::setMessageHook(before);
}

// It would take them for others.
TEST(CalibrationConstants, ThatABoardCantHoldAreRejected)
{
    CalibrationBench bench;
    Tester &tester = bench.session->tester;
    tester.settings.constantLimits.SlopeMax = 10;
    const Target current{0, true, fullRange}, voltage{0, true, voltageRange}, charger{0, true, externalRange};
    struct Case {
        int systemType;
        Target target;
        SlopeOffset constants;
        bool isStored;
    };
    for (const Case &each : {Case{0, voltage, {1.9, 0}, true},
                             {0, voltage, {2, 0}, false},
                             {0, charger, {1.9, -7}, true},
                             {0, charger, {19, -7}, false},
                             {0, charger, {1, 70000}, false},
                             {0, current, {1, 0, 3.9, 0}, true},
                             {0, current, {1, 0, 5, 0}, false},
                             {0, current, {2, 0, 1, 0}, false},
                             {4, current, {2, 0}, true}}) {
        tester.settings.SystemType = each.systemType;
        EXPECT_EQ(must(storeSlopeOffset(tester, each.target, each.constants)), each.isStored)
            << each.systemType << ' ' << each.target.range << ' ' << each.constants.slope;
    }
    EXPECT_EQ(tester.ExtParams[0].eccslope, 1.9f);
    EXPECT_TRUE(badCalsNotSaved(tester).contains("Channel 1 ECC Charge slope, offset: 19.000, -7.0"));
    EXPECT_TRUE(badCalsNotSaved(tester).contains("Channel 1 Range 4 Charge slope, offset: 5.000, 0.0"));

    // What was stored before may be there still, and doesn't keep the rest from its default.
    tester.settings.SystemType = 0;
    must(tester.ChParms.change(0, [](records::ChParm &channel) { channel.chg.IoutSlope4 = 5; }));
    EXPECT_TRUE(must(storeSlopeOffset(tester, current, {1, 0, 5, 0})));
}

TEST_F(CalibrationRunTest, NeedsAllUncertaintiesForISO)
{
    session().isISO = true;
    options().input = 1;
    session().settings.meter.model = MeterModel::HP34410A;
    EXPECT_TRUE(m_run.start().error().contains("34465A and 34470A only"));
    session().settings.meter.model = MeterModel::KS34465A;
    EXPECT_TRUE(m_run.start().error().contains("DC Voltage calibration uncertainties"));
    session().settings.meter.uncertainties.fill("3");
    EXPECT_TRUE(m_run.start().error().contains("Shunt 4 must have a valid uncertainty"));
    session().settings.equipment.shunts[3].Unc = "20";
    EXPECT_TRUE(m_run.start());
    session().run.stop();
    EXPECT_TRUE(eventually([&] { return !m_run.isBusy(); }));
}

// Without a service installation the meter integrates over one cycle, whatever is typed.
TEST_F(CalibrationRunTest, StatesTheUncertaintyOfTheMeterAsItIsSet)
{
    session().settings.meter.model = MeterModel::KS34465A;
    session().settings.meter.NPLC = "10";
    const double slow = *uncertaintyBudgetOf(session()).CalcMeterTypeBNormUnc(0);
    must(platform::removeFile(sample::sysPath + "\\CalibrateCS.ini"));
    EXPECT_GT(*uncertaintyBudgetOf(session()).CalcMeterTypeBNormUnc(0), slow);
}

struct SystemCase {
    int systemType;
    // For the voltages of channels 1 and 2 in both directions: "1d?" verifies channel 1, discharge, as found,
    // "1d*" calibrates it, "1d!" verifies it as left. The charge of channel 1 fails once as found.
    const char *calls;
};

void PrintTo(const SystemCase &each, std::ostream *out)
{
    *out << "system type " << each.systemType;
}

class VoltagesOf : public CalibrationRunTest, public testing::WithParamInterface<SystemCase>
{
protected:
    VoltagesOf()
        : CalibrationRunTest({.channels = 16, .systemType = GetParam().systemType, .temperatures = false})
    {}
};

TEST_P(VoltagesOf, AreVerifiedCalibratedAndVerified)
{
    options().singleChannel = false;
    options().groupChannels = options().dischargeMode = true;
    options().type = int(CalType::Voltage);
    options().task = int(Task::VerifyCalibrateVerify);
    session().settings.prompts.retries = 1;
    m_script.failures[{0, true, voltageRange}] = 1;
    m_user.willAnswer(platform::Button::Ok, "1,2");
    run();
    QStringList shortCalls;
    for (const auto &[target, call] : m_script.calls)
        shortCalls << QString::number(target.channel + 1) + (target.charges ? 'c' : 'd')
                          + (call == u"before"  ? '?'
                             : call == u"after" ? '!'
                                                : '*');
    EXPECT_EQ(shortCalls.join(u' '), GetParam().calls);
}

INSTANTIATE_TEST_SUITE_P(
    EverySystem, VoltagesOf,
    testing::Values(SystemCase{0, "1d? 1c? 1d? 1c? 1d* 1c* 1d! 1c! 2d? 2c? 2d* 2c* 2d! 2c!"},
                    SystemCase{1, "1d? 1c? 2d? 2c? 1d* 1c* 2d* 2c* 1d! 1c! 2d! 2c!"},
                    SystemCase{3, "1d? 1c? 2d? 2c? 1d* 1c* 2d* 2c* 1d! 1c! 2d! 2c!"},
                    SystemCase{7, "1c? 1c? 1c* 1c! 2c? 2c* 2c!"}));

TEST(VerifyLogs, SurviveDamagedLines)
{
    CalibrationBench bench;
    Session &session = *bench.session;
    session.settings.operatorName = "Ada\tL";
    session.settings.meter.serialNumber = "7";
    VerifyParam record = newVerification(session.settings, 10);
    record.points = {{{1, 1.1, 1.2, 0.001}, {5, 5.1, 5.2}, {9, 9.1, 9.2}}};
    record.shunts[0] = {.ShuntValue = 0.05, .EquipmentCalibrationDue = "1 May 2027"};
    const Target first{0, false, 2}, second{1, true, 4}, voltage{0, true, voltageRange};
    for (const Target &target : {first, second, voltage})
        session.verifyData.replace(VerifyType::PostCal, target, record);
    session.verifyLogs.write(session.verifyData, VerifyLog::Current);
    session.verifyLogs.write(session.verifyData, VerifyLog::Voltage);
    ASSERT_TRUE(eventually([&] { return session.verifyLogs.isIdle(); }));
    must(session.verifyLogs.takeOutcome());

    const QString path = sample::sysPath + "\\Current Verify Log.txt";
    QByteArrayList lines = contentOf(path).split('\n');
    ASSERT_EQ(lines.size(), 8);
    EXPECT_TRUE(lines[1].startsWith("Post Calibration\t1\t2\t1\tDischarge\t1.0000\t1.1000\t1.2000\t"));
    EXPECT_TRUE(lines[1].endsWith("\t0.05\t\t\t\t1 May 2027\t1.000E-03\r"));
    lines[2].truncate(40);
    putFile(path, lines.join('\n'));

    EXPECT_EQ(session.loadVerifications().size(), 1);
    const auto pointsOf = [&](const Target &target) {
        return session.verifyData.find(VerifyType::PostCal, target)->points;
    };
    EXPECT_EQ(pointsOf(second)[2].ChVal, 9.2);
    EXPECT_EQ(pointsOf(first)[0].UncComb, 0.001);
    EXPECT_FALSE(VerifyPointPasses({.percent = 5}, first, 10, pointsOf(first)[1]));
    EXPECT_EQ(session.verifyData.find(VerifyType::PostCal, voltage)->Operator, "Ada L");
    EXPECT_EQ(session.verifyData.find(VerifyType::PostCal, voltage)->MeterSerialNumber, "7");

    // Nobody can say what this one holds.
    const std::filesystem::path file = platform::nativePath(path).toStdString();
    std::filesystem::remove(file);
    std::filesystem::create_symlink(file, file);
    EXPECT_EQ(session.loadVerifications().size(), 1);
    session.verifyLogs.write(session.verifyData, VerifyLog::Current);
    ASSERT_TRUE(eventually([&] { return session.verifyLogs.isIdle(); }));
    EXPECT_FALSE(session.verifyLogs.takeOutcome());
    EXPECT_TRUE(std::filesystem::is_symlink(file));
}

} // namespace
