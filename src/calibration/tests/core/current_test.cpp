#include "calibration/core/current/fast.h"
#include "calibration/core/current/quality.h"
#include "calibration/tests/core/runbench.h"
#include "platform/bytes.h"
#include "platform/texts/numbers.h"
#include "records/channel.h"

using namespace calibration;
using namespace std::chrono_literals;
using namespace test;

namespace {

// Every channel is 2 % off in all ranges and both directions.
class CurrentRun : public RunBench
{
public:
    explicit CurrentRun(int systemType = 0)
        : RunBench(
            {.channels = 16, .systemType = systemType, .fourRanges = systemType != 1, .temperatures = false},
            0.05)
    {
        bench.board->with([](simulator::Board &board) {
            for (int position = 0; position < board.channelCount(); ++position)
                board.channel(position).errors = simulator::HiddenErrors::about(0.02);
        });
        // As the tester program has left it.
        bool isTold = false;
        session().commands.sendCalibrations({0, 1, 2, 3, 4, 5}, [&](const Result<void> &sent) {
            must(sent);
            isTold = true;
        });
        EXPECT_TRUE(eventually([&] { return isTold; }));
        Settings &settings = session().settings;
        for (std::size_t row = 0; const char *ohms : {"10000", "100", "1.0", "0.05"}) {
            Shunt &shunt = settings.equipment.shunts[row];
            shunt.Value = ohms;
            shunt.SerialNr = QString("S%1").arg(row + 1);
            shunt.location = QString::number(std::array{1, 3, 5, 7}[row++]);
        }
        settings.calibrate.ranges = {false, false, true, true};
        settings.equipment.equipment = Equipment::AutoCalibrator;
    }

    void expectCalibrated(int channel)
    {
        for (int range = session().tester.settings.SystemType == 1 ? 4 : 3; range <= fullRange; ++range) {
            for (const bool charges : {false, true}) {
                const Target target{channel, charges, range};
                EXPECT_NEAR(slopeOffsetOf(session().tester, target).slope, 1 / 1.02, 5e-3) << range;
                EXPECT_NE(passes(VerifyType::PreCal, target), true) << range << charges;
                EXPECT_EQ(passes(VerifyType::PostCal, target), true) << range << charges;
            }
        }
    }
};

TEST(CurrentCalibration, MendsAChannelThatIsOff)
{
    CurrentRun run;
    for (const Equipment equipment : {Equipment::AutoCalibrator, Equipment::ModularAutoCalibrator}) {
        run.session().settings.equipment.equipment = equipment;
        run.run();
        run.expectCalibrated(run.session().channel++);
        EXPECT_FALSE(run.isAnyOn());
    }
}

class OnSystemType : public testing::TestWithParam<int>
{
};

TEST_P(OnSystemType, CurrentsAreCalibrated)
{
    CurrentRun run(GetParam());
    run.session().settings.calibrate.task = int(Task::CalibrateVerify);
    run.session().channel = 5;
    run.run();
    run.expectCalibrated(5);
    EXPECT_FALSE(run.isAnyOn());
}

INSTANTIATE_TEST_SUITE_P(All, OnSystemType, testing::Values(1, 3, 7));

// The operator reads the voltage of a shunt that is connected by hand.
TEST(CurrentCalibration, TakesTypedReadings)
{
    CurrentRun run;
    Settings &settings = run.session().settings;
    settings.calibrate.input = 0;
    settings.equipment.equipment = Equipment::None;
    settings.equipment.usesExtShunt = true;
    settings.equipment.extShuntUsed = 2;
    settings.equipment.ExtShunts[1] = {.Value = "0.05", .SerialNr = "ES2"};
    const auto before = platform::setMessageHook({});
    platform::setMessageHook([&](const platform::Message &message, const auto &answered) {
        if (message.text != "Enter Meter Reading")
            return before(message, answered);
        answered({platform::Button::Ok, platform::formatGeneral(run.rig->wiring.input().volts)});
    });
    run.run();
    platform::setMessageHook(before);
    run.expectCalibrated(0);
    const VerifyParam *record = run.session().verifyData.find(VerifyType::PostCal, {});
    ASSERT_TRUE(record);
    EXPECT_EQ(record->shunts[0].EquipmentSerialNumber, "ES2");
}

TEST(CurrentCalibration, StatesUncertaintyAndShuntOfEachPoint)
{
    CurrentRun run;
    Settings &settings = run.session().settings;
    run.session().isISO = true;
    settings.calibrate.task = int(Task::Verify);
    settings.calibrate.ranges = {false, false, false, true};
    settings.meter.uncertainties.fill("10"); // uV
    for (Shunt &shunt : settings.equipment.shunts)
        shunt.Unc = "50";
    run.run();
    const VerifyParam *record = run.session().verifyData.find(VerifyType::PreCal, {});
    ASSERT_TRUE(record);
    const auto &[low, mid, high] = record->shunts;
    EXPECT_EQ(low.EquipmentSerialNumber, "S3");
    EXPECT_EQ(high.EquipmentSerialNumber, "S4");
    // 10 uV at 0.05 ohms, and the 50 ppm of 4.65 A.
    EXPECT_NEAR(record->points[2].UncComb, 0.0006, 0.0002);

    // Nobody knows how well the meter reads such a current itself.
    settings.equipment.shunts[3].readsShunt = 0;
    run.run();
    EXPECT_TRUE(run.isTold("currents of 3 A and more"));
}

// Neither now nor when its stored points are graded again.
TEST(CurrentCalibration, NeverPassesARangeWithoutReadings)
{
    CurrentRun run;
    run.session().settings.calibrate.task = int(Task::Verify);
    run.session().settings.calibrate.ranges = {false, false, false, true};
    run.session().failedCalibrations.insert({0, true, fullRange});
    run.run();
    EXPECT_EQ(run.passes(VerifyType::PreCal, {0, true, fullRange}), false);
}

TEST(CurrentCalibration, StopsInAnyPause)
{
    CurrentRun run;
    const records::ChParm before = run.session().tester.ChParms[0];
    for (std::chrono::milliseconds time = 100ms; time < 2500ms; time += 300ms) {
        run.start();
        processEventsFor(time);
        run.session().run.stop();
        EXPECT_TRUE(eventually([&] { return run.hasEnded; }));
        EXPECT_TRUE(eventually([&] { return !run.isAnyOn(); }, 300ms)) << time.count();
    }
    EXPECT_TRUE(run.session().newConstants.empty());
    for (const auto &[key, record] : run.session().verifyData.all())
        EXPECT_TRUE(std::ranges::all_of(record->points, &VerifyParam::Point::MeasVal));
    EXPECT_EQ(platform::bytesOf(run.session().tester.ChParms[0]), platform::bytesOf(before));
}

TEST(CurrentCalibration, EndsWhenADeviceFallsSilent)
{
    CurrentRun run;
    run.session().settings.calibrate.task = int(Task::CalibrateVerify);
    run.session().settings.equipment.equipment = Equipment::ModularAutoCalibrator;
    for (const bool isMeter : {true, false}) {
        run.start();
        EXPECT_TRUE(eventually([&] { return !run.session().run.activity.readings.empty(); }));
        const auto silence = [](auto &device) { device.faults.silent = true; };
        isMeter ? run.rig->meter->with(silence) : run.rig->modules->with(silence);
        EXPECT_TRUE(eventually([&] { return run.hasEnded; }, 60s));
        EXPECT_TRUE(run.isTold(isMeter ? "meter" : "Modular AutoCalibrator"));
        EXPECT_FALSE(run.isAnyOn());
        EXPECT_EQ(run.session().tester.ChParms[0].dis.Islope2, 1);
        run.rig->meter->with([](auto &device) { device.faults.silent = false; });
    }
}

// Nor are constants stored that an earlier run has left, for both directions here.
TEST(CurrentCalibration, FailsAChannelWithoutReadingsOrCurrent)
{
    using Errors = simulator::HiddenErrors::OfRange;
    for (const Errors &errors : {Errors{.measuring = {0, 0}}, {.measuring = {1, 90}, .output = {1e-3, 0}}}) {
        CurrentRun run(3);
        run.session().newConstants[{0, false, fullRange}] = {1.1, 5};
        run.bench.board->with([&](simulator::Board &board) { board.channel(0).errors.charge[3] = errors; });
        run.session().settings.calibrate.ranges = {false, false, false, true};
        run.session().settings.calibrate.dischargeMode = false;
        run.run();
        EXPECT_TRUE(run.isTold("Do you want to copy the Charge Current Slope and Offset"));
        EXPECT_EQ(run.session().tester.ChParms[0].chg.Islope3, 1);
        EXPECT_EQ(run.session().tester.ChParms[0].dis.Islope3, 1);
        EXPECT_EQ(run.passes(VerifyType::PostCal, {}), false);
        EXPECT_TRUE(run.isTold("Minutes\r\n\r\nFailed: channel 1."));
    }
}

// Between equal points only noise would make a slope.
TEST(CurrentCalibration, NeedsTwoDifferentPoints)
{
    CurrentRun run;
    Settings &settings = run.session().settings;
    settings.calibrate.task = int(Task::Calibrate);
    settings.calibrate.ranges = {false, false, false, true};
    for (const char *low : {"75", ""}) {
        settings.calibration.low[fullRange - 1] = low;
        run.run();
        EXPECT_TRUE(run.isTold(QString("at \"75\" and \"%1\" %").arg(low)));
    }
    EXPECT_TRUE(run.session().newConstants.empty());
}

TEST(ExternalControl, IsCalibratedFromAVoltageThatStandsForItsCurrent)
{
    CurrentRun run;
    must(run.session().tester.ExtParams.change(0, [](records::ExtParam &ext) {
        ext.ECCmax = ext.ELCmax = 5;
        ext.ECCmaxV = 10;
        ext.ELCslope = 1;
    }));
    CalibrateOptions &options = run.session().settings.calibrate;
    options = {.type = int(CalType::ECC), .task = int(Task::Calibrate), .singleChannel = true};
    run.user.willAnswer(platform::Button::Yes); // it is an External Voltage Controller
    run.user.willAnswer(platform::Button::Ok);
    run.user.willAnswer(platform::Button::Ok, "1.5");
    run.run();
    // The volts of 1.5 ohms drive it, of which it makes 0.75 of the current that the operator reads.
    EXPECT_NEAR(run.session().tester.ExtParams[0].eccslope, 1 / 0.75, 0.001);

    // A load that draws nothing.
    options.type = int(CalType::ELC);
    run.session().newConstants[{0, false, externalRange}] = {1.1, 5}; // of an earlier run
    run.run();
    EXPECT_TRUE(run.isTold("Set ELC Current to  2.5"));
    EXPECT_EQ(run.session().tester.ExtParams[0].ELCslope, 1);
}

TEST(ExternalControl, IsNotSavedForEnterAloneWhenAReadingWasMistyped)
{
    CurrentRun run;
    must(run.session().tester.ExtParams.change(0, [](records::ExtParam &ext) {
        ext.ECCmax = 5;
        ext.ECCmaxV = 10;
        ext.eccslope = 1;
    }));
    run.session().settings.calibrate = {
        .type = int(CalType::ECC), .task = int(Task::Calibrate), .singleChannel = true};
    run.user.willAnswer(platform::Button::Yes); // it is an External Voltage Controller
    run.user.willAnswer(platform::Button::Ok);
    run.user.willAnswer(platform::Button::Ok, "1.5");
    const auto before = platform::setMessageHook({});
    platform::setMessageHook([&](const platform::Message &message, const auto &answered) {
        if (const platform::Button enter = enterButton(message); enter != message.buttons.front())
            return answered({enter, {}});
        const bool isSecond = message.title.endsWith(", 2");
        before(message, [=](platform::Answer answer) {
            if (isSecond)
                answer.input = "0.125";
            answered(answer);
        });
    });
    run.run();
    platform::setMessageHook(before);
    EXPECT_EQ(run.session().newConstants.size(), 1);
    EXPECT_EQ(run.session().tester.ExtParams[0].eccslope, 1);
}

// One shunt lies across all channels, and their own voltage inputs read it.
TEST(FastCal, CalibratesWithoutAMeter)
{
    static constexpr double ohms = 0.5;
    CurrentRun run(1);
    run.session().settings.calibrate.ranges.fill(false);
    run.session().settings.calibrate.dischargeMode = false;
    const auto acrossShunt = [&](simulator::Board &board) {
        simulator::Channel &channel = board.channel(0);
        channel.appliedVolts = std::abs(channel.amperes()) * ohms;
    };
    FastCalibration fast(run.session(), [](const auto &take) {
        take(ohms);
        return nullptr;
    });
    bool hasEnded = false;
    must(fast.start([&] { hasEnded = true; }));
    EXPECT_TRUE(eventually(
        [&] {
            run.bench.board->with(acrossShunt);
            return hasEnded;
        },
        120s));
    EXPECT_TRUE(run.isTold("New calibration values have been saved."));
    EXPECT_EQ(run.passes(VerifyType::PreCal, {}), false);
    EXPECT_EQ(run.passes(VerifyType::PostCal, {}), true);
    EXPECT_EQ(run.session().tester.ChParms[0].chg.Islope, run.session().tester.ChParms[0].chg.Islope3);
    EXPECT_FALSE(run.isAnyOn());
}

TEST(FastCal, NeedsAMode)
{
    CurrentRun run(1);
    run.session().settings.calibrate.chargeMode = run.session().settings.calibrate.dischargeMode = false;
    FastCalibration fast(run.session(), [](const auto &) { return nullptr; });
    EXPECT_FALSE(fast.start({}));
}

TEST(QualityTests, AppendTheirResults)
{
    CurrentRun run;
    for (int time = 0; time < 2; ++time) {
        bool hasEnded = false;
        must(startQualityTest(run.session(), QualityTest::Leakage, 0, 1, [&] { hasEnded = true; }));
        EXPECT_TRUE(eventually([&] { return hasEnded; }, 120s));
        EXPECT_FALSE(run.isAnyOn());
    }
    const QByteArray results = contentOf(run.session().tester.paths().inSystem("Current Leakage Test.txt"));
    EXPECT_TRUE(results.startsWith("Channel\tMode\tRange\tLeakage (uA)\r\n1\tDischarge\t3\t"));
    EXPECT_EQ(results.count("\r\n"), 1 + 2 * 4);
    EXPECT_LT(results.indexOf("\tCharge\t3"), results.indexOf("\tDischarge\t4"));
}

} // namespace
