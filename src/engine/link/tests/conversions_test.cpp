/*
 * Feeds raw counts, a channel's limits and the assignments of inputs into the conversions and
 * compares the results with values in amperes, volts, seconds and degrees. No board is added: the
 * tests write status, parameters and raw readings straight into the bench's memory and call the
 * functions directly. Full scale is 65535 counts, and the numbers are chosen so that an hour at
 * full scale gives as many ampere-hours as amperes. The last tests need no bench, as they look at
 * texts and tables of names.
 */
#include "engine/base/state/arrays.h"
#include "engine/link/readings/auxvalues.h"
#include "engine/link/readings/conversions.h"
#include "engine/link/readings/measurements.h"
#include "engine/link/tests/linkbench.h"
#include "engine/link/vocabulary.h"
#include "records/channel.h"
#include "records/devices/auxiliary.h"
#include "records/position.h"
#include "records/positionflags.h"
#include "records/procedures/endkinds.h"
#include "records/readings.h"
#include "records/vocabulary.h"

using namespace engine;
using namespace engine::link;
using namespace test;

namespace {

TEST(Conversions, ScaleCountsByModeAndRange)
{
    LinkBench bench;
    bench.boards[0].minorTic = 1250;
    bench.boards[0].brdType = 1;
    auto &parameters = bench.chParms[0];
    // Ratios are thousandths of Imax and serve both directions: with 100, a discharge of 8 A at
    // most has 0.8 A at full scale, and with 10, a charge of 4 A has 0.04 A. A ratio of 0 counts
    // as 1, hence 0.008 A in range 0x33.
    parameters.chg = {.Imax = 4, .Ratio1 = 1000, .Ratio2 = 100, .Ratio3 = 10, .Ratio4 = 0};
    parameters.dis.Imax = 8;
    parameters.minV = -1;
    bench.extParams[0].ECCmax = 50;
    bench.initialize();

    // An hour at full scale.
    struct Case {
        quint8 mode, rangeBits;
        qint64 gain;
        double amperes, ampereHours;
        quint8 lastFlow = 0;
    };
    // The ampere-hours go by LastFlow where it is set, whatever the mode: 1 and 19 take the 4 A of
    // the charge, 2 the 8 A of the discharge, 8 the 50 of ECCmax. So mode 30 can show 8 A and yet
    // 4 Ah.
    for (const Case &c : {Case{1, 0x00, 1000, 4, 4},
                          {2, 0x11, 100, 0.8, 0.8},
                          {19, 0x22, 10, 0.04, 0.04},
                          {30, 0x33, 1, 0.008, 0.008},
                          {8, 0, 1, 50, 50}, // it has one range
                          {4, 0, 1000, 0, 8},
                          {29, 0, 1000, 0, 0},
                          {4, 0, 1000, 0, 4, 1},
                          {29, 0, 1000, 0, 4, 19},
                          {5, 0, 1000, 0, 4, 1},
                          {21, 0, 1000, 0, 4, 1},
                          {22, 0, 1000, 0, 8, 2},
                          {26, 0, 1000, 0, 4, 1},
                          {27, 0, 1000, 0, 4, 1},
                          {28, 0, 1, 0, 50, 8},
                          {30, 0, 1000, 8, 4, 1},
                          {30, 0, 1000, 8, 8, 2},
                          {31, 0, 1, 8, 50, 8}}) {
        // With minorTic 1250 a tick is 10 ms, so 360000 are an hour. The sum of the current holds
        // the range's ratio as a factor already: 100 instead of 1000 makes 0.8 Ah out of 8.
        const VBchInfoType status{.RF1 = quint8(0x20 | c.mode),
                                  .LastFlow = c.lastFlow,
                                  .current = 65535,
                                  .voltage = 13107,
                                  .test_time = 360000,
                                  .amp_ticks = c.gain * 65535 * 360000,
                                  .MRBstate = c.rangeBits};
        EXPECT_NEAR(ChannelCurrent(0, status), c.amperes, 1e-6) << int(c.mode);
        EXPECT_NEAR(ChannelAmpHours(0, status), c.ampereHours, 1e-5) << int(c.mode);
        EXPECT_NEAR(measureChannel(0, status).Capacity, c.ampereHours, 1e-5) << int(c.mode);
        EXPECT_NEAR(ChannelVoltage(0, status), 0.2, 1e-9);
        EXPECT_NEAR(ChannelTestTime(0, status), 3600, 1e-3);
    }

    // Four times the minorTic alone would make 0.04 s out of 0.01 s; together with system type 3
    // it is 0.16 s.
    bench.settings.SystemType = 3;
    bench.boards[0].minorTic = 5000;
    EXPECT_FLOAT_EQ(ChannelTickSeconds(0), 0.16f);
}

TEST(Conversions, ScaleEachHalfCycleByItsOwnDirection)
{
    LinkBench bench;
    bench.boards[0] = {.activeChan = 7, .minorTic = 1250};
    bench.chParms[0].chg.Imax = 4;
    bench.chParms[0].dis.Imax = 8;
    bench.initialize();
    // Unlike above there is no ratio in the sum: 65535 counts over 360000 ticks are 4 Ah for a
    // charge and 8 Ah for a discharge.
    constexpr qint64 hour = 65535 * 360000LL;
    struct Case {
        Mode mode, lastFlow;
        quint8 positionFlags;
        double now, before;
    };
    // The running half cycle has the direction of LastFlow, also at rest or suspended, and the one
    // before it the opposite: after a charge 4 now and 8 before. In the last case waveformRunsFlag
    // turns this round, so that a discharge gives 4 and 8.
    for (const Case &c : {Case{Mode::Charge, Mode::Charge, 0, 4, 8},
                          {Mode::PulseDischarge, Mode::PulseDischarge, 0, 8, 4},
                          {Mode::Rest, Mode::Charge, 0, 4, 8},
                          {Mode::Suspended, Mode::Discharge, 0, 8, 4},
                          {Mode::Discharge, Mode::Discharge, records::waveformRunsFlag, 4, 8}}) {
        bench.positions[0].Flags = c.positionFlags;
        const auto values = measureChannel(0, {.RF1 = quint8(c.mode),
                                               .LastFlow = quint8(c.lastFlow),
                                               .hc_amp_ticks = hour,
                                               .Lhc_amp_ticks = hour});
        EXPECT_NEAR(values.HalfCycleCapacity, c.now, 1e-5) << int(c.mode);
        EXPECT_NEAR(values.LastHalfCycleCapacity, c.before, 1e-5) << int(c.mode);
    }
}

TEST(Conversions, GiveAuxiliaryInputsInTheirUnits)
{
    LinkBench bench({.auxBoards = 2});
    bench.initialize();
    // Position 1 is the first board's first input. 128 + 16 + 3 is on the second board, the third
    // input of its second panel, which is Input[2] there and 19 among the raw readings.
    base::arrays().auxAssignments[0] = {.NrInput = {1, 0, 1}, .AbsAuxPos = {1, 128 + 16 + 3}};
    bench.auxBoards[0].Panel[0].Input[0].Cal = {0.5, 1};
    bench.rawAuxReadings[0].Input[1] = 10;
    // 10 kilohms at 25 degrees, parallel to as many
    auto &panel = bench.auxBoards[1].Panel[1];
    panel = {.Kind = 3, .SubType = 1, .Constants = {0, 0, 10000, 3950, 298.15f, 10000}};
    // The factor comes first: 2500 becomes 5000 ohms. That is 10 kilohms parallel to 10 kilohms,
    // so the sensor itself has its 10 kilohms and is at 298.15 K, or 25 degrees.
    panel.Input[2].Cal = {2, 0};
    bench.rawAuxReadings[1].Input[19] = 2500;

    // Factor 0.5 and offset 1 make 6 out of 10.
    EXPECT_FLOAT_EQ(GetAuxValueRel(0, 0), 6);
    EXPECT_NEAR(GetAuxValueRel(0, 1), 25, 1e-3);
    // The channel has two inputs, 1 + 0 + 1, so there is none with index 2.
    EXPECT_EQ(GetAuxValueRel(0, 2), 0);
    // Kind 2 begins behind the one input of kind 0 and the none of kind 1: 10 + 1.
    EXPECT_EQ(AuxKindOffset(0, 2, 10), 11);
    EXPECT_EQ(AuxInputValue(256), 0);
    EXPECT_EQ(bench.countEvents(0, 102), 0);
}

TEST(Conversions, ReadTheNumberAtTheStartOfAText)
{
    // The dot is the decimal sign, so 1,5 ends at its comma as 1. An E without digits behind it
    // doesn't belong to the number, and a text that doesn't begin with a number gives 0.
    for (const auto &[text, value] : {std::pair(u"12.5V", 12.5),
                                      {u" 3.25 ", 3.25},
                                      {u"", 0},
                                      {u"-2e3 A", -2000},
                                      {u"7E", 7},
                                      {u"1,5", 1},
                                      {u"C/2", 0}})
        EXPECT_EQ(StrToFloatDot(text), value);
}

TEST(Vocabulary, HasNamesOfEightCharactersThatMatchOnlyExactly)
{
    for (const auto &names :
         {std::span<const QStringView>(records::endTypeNames), {stepTypeNames}, {limitModeNames}})
        EXPECT_TRUE(std::ranges::all_of(names, [](QStringView name) { return name.size() == 8; }));
    EXPECT_EQ(StepTypeCode(u"ZodeZaro"), 34);
    // Names in the table are filled up to eight characters, so the bare six of this word match
    // none.
    EXPECT_EQ(StepTypeCode(u"Charge"), -1);
    EXPECT_EQ(records::endTypeNames[47], u"Max Rate");
    EXPECT_EQ(ChannelEndTypeText(195), "P (timeout fault)");
    EXPECT_EQ(ChannelEndTypeText(2), "Unknown");
}

} // namespace
