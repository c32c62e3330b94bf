#pragma once

#include "engine/start/pulses/emlpprofile.h"
#include "platform/result.h"
#include "records/numbers.h"
#include "records/status.h"

// During a multi-level pulse a board only samples the voltage. The data records are made afterwards, from the
// samples and the pulse's profile.
namespace engine::start {

// What the pulse added to the counters, as the board takes it.
#pragma pack(push, 1)
struct TDeltaValues {
    records::u32 Rec_Number;
    records::i64 Test_Time, Step_Time, Amp_Ticks, Watt_Ticks, hc_amp_ticks, hc_watt_ticks;
};
#pragma pack(pop)
static_assert(sizeof(TDeltaValues) == 52);

// The step before the pulse.
struct FrontPorch {
    int FrontPorchStepNum = 0; // from 0
    records::VBchInfoType LastFrontPorchDP{};
    bool Surpressed = true; // it was not recorded, and neither is the pulse
};

struct PulseTotals {
    TDeltaValues DeltaValues{};
    qint32 LastEMLPRecNumber = 0;
};

// Appends the pulse's records to the data file, and tells the board the totals.
Result<PulseTotals> DumpChannelMemory(int channel, const FrontPorch &porch);

} // namespace engine::start
