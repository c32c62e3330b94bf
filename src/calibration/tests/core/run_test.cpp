#include "calibration/core/constants/constants.h"
#include "calibration/core/run/driver.h"
#include "calibration/core/run/readings.h"
#include "calibration/tests/core/bench.h"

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
        run.steps.then([&run, target] {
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
    CalibrationRunTest()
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

} // namespace
