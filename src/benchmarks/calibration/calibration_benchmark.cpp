/*
 * Measures how late the last board of a full tester is polled while the operator does maintenance
 * on other channels. The steps build on each other: channels 8 to 511 start their tests first,
 * then channels are combined and separated, then channels 1 to 7 start too, and last a calibration
 * meets a meter that falls silent. The first measurement, with the tests alone, is the figure to
 * hold the others against.
 */
#include "benchmarks/figures.h"
#include "benchmarks/pollgap.h"
#include "engine/calibration/tests/workshop.h"
#include "records/position.h"

namespace {

using namespace test;

constexpr int channels = 512;

// Starts the procedure on the channels from `first` up to but without `end`, with one dialog for
// all that are selected. It returns when each of them is active, so that a measurement after it
// doesn't include the starting.
void startTests(Workshop &shop, const char *name, int first, int end)
{
    for (int channel = first; channel < end; ++channel)
        shop.positions[channel].Stat = ChannelState::Selected;
    records::TStartTestParams params = shop.dialog();
    platform::setField(params.TName, QString(name));
    shop.submit(params);
    for (int channel = first; channel < end; ++channel)
        ASSERT_TRUE(shop.reaches(channel, ChannelState::Active));
}

void chooseGroup(Workshop &shop, const char *item)
{
    // Counted before the choice, so that an earlier message can't be taken for the answer to this
    // one.
    const qsizetype told = shop.user.seen().size();
    pick(shop.check(), "CombinedComboBox", item);
    ASSERT_TRUE(eventually([&] { return shop.user.seen().size() > told; }, std::chrono::seconds(60)));
    EXPECT_TRUE(shop.user.seen().last().startsWith("Remember"));
}

void calibrateWithSilentMeter(Workshop &shop, QWidget &form)
{
    // Waits until current flows, so that the meter fails in the middle of a calibration and not
    // before it.
    const auto fallSilent = [&] {
        ASSERT_TRUE(eventually([&] { return shop.trueAmperes() > 0; }));
        shop.meter->setFaults({.silent = true});
    };
    click(form, "KeysightRB");
    EXPECT_TRUE(shop.run(form, fallSilent).contains("five times"));
}

// One test, since starting all the channels takes longer than the rest.
TEST(Maintenance, LeavesAFullTesterPolled)
{
    Workshop shop({.channels = channels});
    shop.settings.MaxPingRate = 50;
    shop.open();
    engine::base::setPace(1);
    simulator::SimulatedBoard &lastBoard = *shop.simulatedBoards.back();
    putProcedure(shop.procedureFile("Road.000"), "",
                 {charge("0.1").end("StepTime", " = ", "1:0:0").report("StepTime", "0:0:10"), endStep()});
    startTests(shop, "Most", 8, channels);
    const auto measure = [&](const char *when, const std::function<void()> &work) {
        bench::report(when, bench::pollDelayMs(lastBoard, work), bench::tickMs, "ms");
    };
    measure("Latest poll of 504 tests alone, for comparison",
            [] { processEventsFor(std::chrono::seconds(12)); });

    // Combined outside the measurement, which is of the separation. The eight channels are free
    // because the tests began at channel 8.
    chooseGroup(shop, "This channel + 7");
    measure("Latest poll, uncombining 8 channels beside 504 tests",
            [&] { chooseGroup(shop, "This channel only"); });

    // Possible now that the channels are separate. With these 7 beside the 504, all but channel 0
    // are running.
    startTests(shop, "Rest", 1, 8);
    QWidget &form = shop.openCalibration();
    measure("Latest poll, calibration with a silent meter beside 511 tests",
            [&] { calibrateWithSilentMeter(shop, form); });
}

} // namespace
