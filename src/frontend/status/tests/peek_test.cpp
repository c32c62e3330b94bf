#include "frontend/status/values/peek.h"

#include "frontend/status/tests/livechannels.h"

namespace frontend {
namespace {

using records::Mode;
using testing::FloatEq;
using testing::Optional;
using Peek = LiveChannels;

TEST_F(Peek, ScalesTheCurrentByModeAndRange)
{
    struct Case {
        Mode mode;
        quint8 range;
        std::optional<float> amperes;
    };
    state().chParms[3].chg.Ratio1 = 1000;
    state().extParams[3].ELCmax = 50;
    for (const Case &c :
         {Case{Mode::Charge, 0, 2}, Case{Mode::ScanDischarge, 0, 4}, Case{Mode::Charge, 0x33, 0.002f},
          Case{Mode::ExternalDischarge, 0x33, 50}, Case{Mode(3), 0, 0}, Case{Mode::PulseCharge, 0}}) {
        run(3, c.mode, 4, 1);
        state().status[3].MRBstate = c.range;
        EXPECT_EQ(peek_values(3).value().peekI, c.amperes) << int(c.mode);
    }
}

TEST_F(Peek, GivesCountersByMassAndWithoutTheBiasOfAWaveform)
{
    run(3, Mode::Charge, 4);
    records::VBchInfoType &status = state().status[3];
    status.amp_ticks = status.hc_amp_ticks = hourAtFullScale;
    status.watt_ticks = status.hc_watt_ticks = hourAtFullScale * 65535;
    status.test_time = 360'000;
    PeekValues values = peek_values(3).value();
    EXPECT_THAT(values.peekMAmpHr, Optional(FloatEq(2000)));
    EXPECT_THAT(values.PeekMwattHr, Optional(FloatEq(10)));
    EXPECT_EQ(values.peekT, 3600);
    EXPECT_EQ(state().positions[3].Mass, 0) << "formulas go by it";

    state().positions[3].Mass = 2;
    status.amp_ticks = (1LL << 62) - 1 - hourAtFullScale;
    status.watt_ticks = -status.watt_ticks;
    status.EXT_WATT_TICKS = 4095;
    values = peek_values(3).value();
    EXPECT_THAT(values.peekMAmpHr, Optional(FloatEq(-1000)));
    EXPECT_THAT(values.PeekMwattHr, Optional(FloatEq(-5)));
    EXPECT_THAT(values.peekHC, Optional(FloatEq(1000)));
    EXPECT_THAT(values.PeekHCwatt, Optional(FloatEq(5)));
}

TEST_F(Peek, GivesCountersInTheScaleOfTheLastChargeOrDischarge)
{
    for (const auto &[lastFlow, milliampHours, before] : {std::tuple(Mode::Idle, 4000, 4000),
                                                          {Mode::Charge, 2000, 4000},
                                                          {Mode::PulseDischarge, 4000, 2000}}) {
        for (const Mode mode : {Mode::Rest, Mode::Suspended, Mode::EndOfProcedure}) {
            run(3, mode, 4);
            state().status[3].LastFlow = quint8(lastFlow);
            state().status[3].amp_ticks = state().status[3].Lhc_amp_ticks = hourAtFullScale;
            const PeekValues values = peek_values(3).value();
            EXPECT_THAT(values.peekMAmpHr, Optional(FloatEq(milliampHours)))
                << int(lastFlow) << " " << int(mode);
            EXPECT_THAT(values.peekLHC, Optional(FloatEq(before))) << int(lastFlow) << " " << int(mode);
        }
    }
}

TEST_F(Peek, LeavesOutWhatCannotBeComputed)
{
    makeChannels(512);
    EXPECT_TRUE(peek_values(511));
    EXPECT_FALSE(peek_values(512));
    state().status[511].Chan = 0;
    EXPECT_FALSE(peek_values(511));

    run(3, Mode::Charge, 4, 1);
    state().boards[0].brdType = 3; // with ranges, whose ratios are all 0 here
    EXPECT_FALSE(peek_values(3).value().peekMAmpHr);
    state().extParams[3].BrdNr = -1;
    EXPECT_FALSE(peek_values(3).value().tFactor);
    EXPECT_EQ(peek_values(3).value().peekV, 4);
}

} // namespace
} // namespace frontend
