#include "calibration/core/auxiliary/auxrun.h"
#include "calibration/tests/core/bench.h"
#include "calibration/tests/core/states.h"
#include "metrology/auxiliary/inputs.h"
#include "records/channel.h"

using namespace calibration;
using namespace test;

namespace {

TEST(AuxiliaryValues, AreZeroWhereAThermistorHasNone)
{
    records::AiBoardParam board{};
    records::AiPanelParam &panel = board.Panel[1];
    panel.Kind = PanelKind::Thermistor;
    panel.Constants[metrology::ParallelR] = 20000;
    panel.Constants[metrology::Beta] = 3950;
    panel.Constants[metrology::T0] = 298.15f;
    panel.Constants[metrology::R0] = 10000;
    panel.Input[0].Cal = panel.Input[1].Cal = {.slope = 1};
    RawInputs raw{};
    EXPECT_EQ(auxValues(board, 1, raw).value()[0], 0);
    panel.SubType = 1;
    raw[16] = 20000;
    raw[17] = 6667; // 10 kiloohms beside 20
    EXPECT_EQ(auxValues(board, 1, raw).value()[0], 0);
    EXPECT_NEAR(auxValues(board, 1, raw).value()[1], 25, 0.01);
    EXPECT_FALSE(auxValues(board, 0, raw));
}

// Its records would go by the old calibration, and its ends by the new one.
TEST(AuxiliaryInputs, StayAsTheyAreWhileATestNeedsThem)
{
    CalibrationBench bench({.channels = 16});
    constexpr quint16 assignment[] = {2, 1}; // the first input to channel 3
    putFile(sample::sysPath + "\\AuxAssignment.dat", platform::bytesOf(assignment));
    Session &session = *bench.session;
    must(session.tester.ChParms.change(2, [](records::ChParm &channel) {
        channel.chg.TempMaxChanTemp = 2;
        channel.chg.GlobalAuxMonChan = 3;
    }));
    AuxInputs inputs(session.tester);
    AuxRun run(session, inputs, {.changed = [] {}, .asksToSave = {}, .ended = [] {}});
    const auto begins = [&](AuxRun::Task task) {
        const Result<void> started = run.start({.place = {0, 0}, .list = "1-4", .task = task});
        session.run.stop();
        EXPECT_TRUE(eventually([&] { return !run.isRunning(); }));
        return started;
    };
    const auto isRefused = [](const Result<void> &outcome) {
        return !outcome && outcome.error().startsWith("Channel 3 holds a test that needs position ");
    };
    for (int input = 0; input < 4; ++input)
        inputs.edit({0, 0}).Input[input].Cal.offset += 1;
    inputs.edit({0, 0}).Kind = inputs.edit({0, 1}).Kind = PanelKind::Pressure;

    setState(bench, 2, records::ChannelState::Suspended);
    for (const char *list : {"1", "2", "3", "1-4"})
        EXPECT_TRUE(isRefused(inputs.save({0, 0}, list))) << list;
    EXPECT_TRUE(isRefused(inputs.saveType({0, 0})));
    EXPECT_TRUE(isRefused(inputs.saveAll()));
    must(inputs.save({0, 0}, "4"));
    must(inputs.saveType({0, 1}));

    inputs.discard();
    EXPECT_TRUE(isRefused(begins(AuxRun::Task::Calibrate)));
    EXPECT_TRUE(begins(AuxRun::Task::Verify));
    setState(bench, 2, records::ChannelState::Available);
    EXPECT_TRUE(begins(AuxRun::Task::Calibrate));
}

} // namespace
