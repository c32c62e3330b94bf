#include "formation/core/cellreading.h"
#include "formats/waveform/zeropoint.h"
#include "records/status.h"

#include <gtest/gtest.h>

namespace formation {
namespace {

ChannelConfig channelOfFiveVolts()
{
    ChannelConfig config{.timeFactor = 50};
    config.parm.maxV = 5;
    config.parm.chg = {.Imax = 2, .Ratio1 = 8, .Ratio2 = 4, .Ratio3 = 2, .Ratio4 = 1};
    config.parm.dis.Imax = 3;
    return config;
}

TEST(CellReadings, HaveNoChargeUntilOneWasSeen)
{
    CellReading reading;
    update(reading, channelOfFiveVolts(), {.RF1 = 4}, {.state = ChannelState::Active});
    EXPECT_EQ(formatReading(reading.Capacity), "-");
    EXPECT_EQ(formatReading(reading.Energy), "-");
}

TEST(CellReadings, KeepTheLastChargeWhileTheCellRests)
{
    const ChannelConfig config = channelOfFiveVolts();
    records::chInfoType info{.RF1 = 1, .cycle = (1 << 24) + 5, .Step = 1, .current = 65535, .voltage = 13107};
    info.step_time = 12000;
    info.amp_ticks = 65535 * 7200;
    info.MRBstate = 0x11;
    CellReading reading;
    update(reading, config, info, {.state = ChannelState::Active});
    EXPECT_NEAR(reading.Voltage, 1, 1e-9);
    EXPECT_NEAR(reading.Current, 1, 1e-9);
    EXPECT_NEAR(*reading.Capacity, 0.25, 1e-9);
    EXPECT_EQ(reading.Cycle, 5);
    EXPECT_EQ(reading.Step, 2);
    EXPECT_EQ(FormatDuration(reading.StepTime), "01:40:00");

    info.RF1 = 4;
    info.amp_ticks = 0;
    update(reading, config, info, {.state = ChannelState::Active, .MarkBad = true});
    EXPECT_EQ(reading.Current, 0);
    EXPECT_NEAR(*reading.Capacity, 0.25, 1e-9);
    EXPECT_EQ(reading.Mode, "Rest");
    EXPECT_EQ(reading.FaultState, "Bad");

    info.RF1 = 31;
    info.RF2 = 17;
    update(reading, config, info, {.state = ChannelState::Problem, .CellState = ChannelProblem});
    EXPECT_EQ(reading.FaultState, "Prbl 17");
}

TEST(CellReadings, LeaveOutAWaveformsZeroPoint)
{
    records::chInfoType info{.RF1 = 1};
    formats::setCounters(info,
                         formats::withZeroPoint({.amp_ticks = 3 << 20, .watt_ticks = {quint64(3) << 36, 0}}));
    CellReading reading;
    update(reading, channelOfFiveVolts(), info, {.state = ChannelState::Active});
    EXPECT_GT(reading.Capacity, 0);
    EXPECT_LT(reading.Capacity, 1);
    EXPECT_NEAR(*reading.Energy / *reading.Capacity, 5, 0.001);
}

TEST(CellReadings, TellALongChargesEnergy)
{
    ChannelConfig config = channelOfFiveVolts();
    config.systemType = 1;
    const records::chInfoType info{.RF1 = 1, .amp_ticks = 3LL << 46, .watt_ticks = 3ULL << 62};
    CellReading reading;
    update(reading, config, info, {.state = ChannelState::Active});
    EXPECT_NEAR(*reading.Energy / *reading.Capacity, 5, 0.001);
}

TEST(CellReadings, AreWrittenForPeople)
{
    EXPECT_EQ(FormatDuration(9.7), "00:00:10");
    EXPECT_EQ(FormatDuration(1.5 * 86400), "1d 12:00:00");
    EXPECT_EQ(FormatDuration(59.9), "00:01:00");
    EXPECT_EQ(formatReading(3.71236), "3.7120");
}

} // namespace
} // namespace formation
