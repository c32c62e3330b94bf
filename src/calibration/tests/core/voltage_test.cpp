#include "calibration/tests/core/runbench.h"
#include "platform/bytes.h"
#include "platform/question.h"
#include "records/channel.h"

#include <QRegularExpression>

using namespace calibration;
using namespace std::chrono_literals;
using namespace test;
using testing::Contains;

namespace {

MATCHER_P(Says, part, "")
{
    return arg.contains(QString(part));
}

class VoltageRun : public RunBench
{
public:
    explicit VoltageRun(int systemType = 0)
        : RunBench({.channels = 16, .systemType = systemType, .temperatures = false})
    {
        bench.board->with([](simulator::Board &board) {
            for (int position = 0; position < board.channelCount(); ++position)
                board.channel(position).errors.voltage = {1.02, 60.0 + position};
        });
        session().settings.equipment.equipment = Equipment::AutoVSource;
        session().settings.calibrate.type = int(CalType::Voltage);
    }

    void expectCalibrated(int channel)
    {
        for (const bool charges : session().run.plan.modes) {
            const Target target{channel, charges, voltageRange};
            EXPECT_NEAR(slopeOffsetOf(session().tester, target).slope, 1 / 1.02, 2e-4) << channel;
            EXPECT_EQ(passes(VerifyType::PreCal, target), false) << channel;
            EXPECT_EQ(passes(VerifyType::PostCal, target), true) << channel;
        }
    }
};

// "Set Meter to Local" is a question that nobody can answer while the window closes.
TEST(VoltageCalibration, RestsBeforeItAsksForTheMeterAndAsksNobodyWhenTheProgramCloses)
{
    VoltageRun run;
    run.session().settings.meter.model = MeterModel::HP34410A;
    run.session().settings.prompts.meterToLocal = true;
    const auto volts = [&] { return run.rig->source->with([](const auto &source) { return source.volts; }); };
    run.start();
    ASSERT_TRUE(eventually([&] { return volts() != 0; }, 60s));

    std::optional<double> whenAsked;
    bool isTakenAway = false;
    platform::setQuestionHook(
        [&](const platform::Message &, const auto &, platform::Focus) -> std::function<void()> {
            whenAsked = volts();
            return [&] { isTakenAway = true; };
        });
    run.session().run.stop();
    EXPECT_TRUE(eventually([&] { return whenAsked.has_value(); }));
    EXPECT_EQ(whenAsked, 0);
    run.session().run.quit();
    EXPECT_TRUE(eventually([&] { return run.session().run.state() == Run::State::Idle; }));
    EXPECT_TRUE(isTakenAway);
    platform::setQuestionHook({});
}

// Reads each message, and sets and reads a source as it says.
class Engineer
{
public:
    explicit Engineer(simulator::SimulatedBoard &board)
    {
        m_previous =
            platform::setMessageHook([&board, this](const platform::Message &message, const auto &answered) {
                seen << message.title + message.text;
                static const QRegularExpression source("(?:Source to |approx\\. |Apply )([0-9.]+)");
                if (const auto match = source.match(message.text); match.hasMatch()) {
                    m_volts = match.captured(1).toDouble();
                    board.with([this](simulator::Board &each) {
                        for (int position = 0; position < each.channelCount(); ++position)
                            each.channel(position).appliedVolts = m_volts;
                    });
                }
                const bool asksForChannels = message.text == u"Enter Channel Range";
                answered({message.buttons.front(), asksForChannels ? "1-2" : QString::number(m_volts)});
            });
    }
    ~Engineer() { platform::setMessageHook(m_previous); }

    QStringList seen;

private:
    platform::MessageHook m_previous;
    double m_volts = 0;
};

TEST(VoltageCalibration, MendsAChannelThatIsOff)
{
    VoltageRun run;
    run.session().settings.equipment.equipment = Equipment::ModularAutoCalibrator;
    run.run();
    run.expectCalibrated(0);
    EXPECT_FALSE(run.isAnyOn());
    EXPECT_FALSE(run.passes(VerifyType::PostCal, {1, true, voltageRange}));
}

TEST(VoltageCalibration, TreatsAGroupAtOnce)
{
    VoltageRun run(3);
    run.session().settings.equipment.equipment = Equipment::AutoCalibrator;
    run.user.willAnswer(platform::Button::Ok, "2"); // channels at each position
    run.selectGroup("1-2");
    run.run();
    for (const int channel : {0, 1})
        run.expectCalibrated(channel);
    EXPECT_FALSE(run.isAnyOn());
}

// Channels of different spans get points that all of them can read.
TEST(VoltageCalibration, TakesOneSourceAndTypedReadingsForSeveralChannels)
{
    VoltageRun run;
    Settings &settings = run.session().settings;
    settings.equipment.equipment = Equipment::None;
    settings.equipment.optimizedForVSource = true;
    settings.calibrate.input = 0;
    settings.calibrate.dischargeMode = false;
    run.selectGroup({});
    must(run.session().tester.ChParms.change(1, [](records::ChParm &channel) { channel.maxV = 4; }));
    run.bench.board->with([](simulator::Board &board) {
        board.channel(1).errors.voltage = {1.02 * 5 / 4, 0};
    });
    Engineer engineer(*run.bench.board);
    QStringList told;
    run.session().run.listener.status = [&](int, const QString &text) { told << text; };
    run.run();
    EXPECT_THAT(told, Contains("Status: Reading, leave the reference as it is"));
    for (const int channel : {0, 1})
        run.expectCalibrated(channel);
    EXPECT_EQ(engineer.seen.filter("Set Voltage Source to").size(), 3 + 2 + 3);
    EXPECT_THAT(engineer.seen, Contains("Set Voltage Source to 3.6"));
    EXPECT_THAT(engineer.seen, Contains("Channel: 2, Charge, 1Enter Meter Reading"));
    EXPECT_THAT(engineer.seen, Contains("Channel: 2, Charge, Range: 4, 3Enter Meter Reading"));
}

TEST(VoltageCalibration, LeavesTheChannelOffOnSystemType7AndHoldsInBothDirections)
{
    VoltageRun run(7);
    Settings &settings = run.session().settings;
    settings.equipment.equipment = Equipment::None;
    settings.calibrate.input = 0;
    settings.calibrate.dischargeMode = false;
    Engineer engineer(*run.bench.board);
    run.run();
    run.expectCalibrated(0);
    EXPECT_EQ(slopeOffsetOf(run.session().tester, {0, false, voltageRange}),
              slopeOffsetOf(run.session().tester, {0, true, voltageRange}));
    EXPECT_THAT(engineer.seen, Contains("Apply 4.5V to Sense wires."));
    EXPECT_THAT(engineer.seen,
                Contains("Connect a high voltage (approx. 3.75 V suggested) across battery sense "
                         "wires. Click OK when ready."));
}

// Its raw word never comes, or never changes.
TEST(VoltageCalibration, StoresNothingWithoutTwoPoints)
{
    for (const double gain : {0.0, 1e-9}) {
        VoltageRun run;
        run.session().settings.calibrate.task = int(Task::Calibrate);
        run.bench.board->with([&](simulator::Board &board) {
            board.channel(0).errors.voltage = {gain, gain * 3e13};
        });
        run.run();
        EXPECT_TRUE(run.session().newConstants.empty());
        EXPECT_EQ(run.session().run.activity.summary.front().passed, false);
    }
}

// Whatever it waits for.
TEST(VoltageCalibration, EndsAtOnceAndKeepsWhatWasThere)
{
    const auto silenceMeter = [](VoltageRun &run) { run.rig->meter->setFaults({.silent = true}); };
    const auto silenceBoard = [](VoltageRun &run) {
        run.bench.board->with([](simulator::Board &board) { board.faults.silent = true; });
    };
    const auto stop = [](VoltageRun &run) { run.session().run.stop(); };
    struct Case {
        std::function<void(VoltageRun &)> disturb;
        const char *reason;
    };
    for (const Case &each :
         {Case{silenceMeter, "eter"}, {silenceBoard, "The board with address 0"}, {stop, ""}}) {
        VoltageRun run;
        run.start();
        ASSERT_TRUE(eventually([&] { return run.session().run.activity.readings.size() == 3; }, 60s));
        each.disturb(run);
        ASSERT_TRUE(eventually([&] { return run.hasEnded; }, 60s));
        EXPECT_THAT(run.user.seen().join(u' '), Says(each.reason));
        EXPECT_TRUE(run.session().verifyData.all().empty()) << each.reason;
        EXPECT_EQ(slopeOffsetOf(run.session().tester, {0, true, voltageRange}).slope, 1) << each.reason;
    }
}

TEST(VoltageVerification, SkipsTheCalibrationOfWhatIsGoodEnough)
{
    VoltageRun run;
    Session &session = run.session();
    session.settings.calibrate.dischargeMode = false;
    session.advancedVerify = {.isUsed = true, .AllowSkipCal = true, .VerSets = {{.VPre = 5, .VSkip = 5}}};
    session.isISO = true;
    for (auto &uncertainty : session.settings.meter.uncertainties)
        uncertainty = "10";
    run.run();
    const Target target{0, true, voltageRange};
    EXPECT_EQ(slopeOffsetOf(session.tester, target).slope, 1);
    // The single readings of the charge, with what a count is worth first.
    constexpr qsizetype chargeInFile = 5 * 1260;
    EXPECT_FLOAT_EQ(platform::valueAt<double>(contentOf(sample::sysPath + "\\TA.cfg"), chargeInFile),
                    5 / 65535.0);
    const VerifyParam *left = session.verifyData.find(VerifyType::PostCal, target);
    ASSERT_TRUE(left);
    EXPECT_NE(left->points[0].ChVal, left->points[0].MeasVal);
    for (const VerifyParam::Point &point : left->points) {
        EXPECT_GT(point.UncComb, 1e-4);
        EXPECT_LT(point.UncComb, 5e-3);
    }
}

} // namespace
