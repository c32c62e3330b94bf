#include "engine/base/recording/datapaths.h"
#include "engine/base/state/arrays.h"
#include "engine/base/state/shared.h"
#include "engine/exec/supervision/statuswork.h"
#include "engine/link/readings/conversions.h"
#include "engine/start/files/datafile.h"
#include "engine/start/files/readback.h"
#include "records/channel.h"
#include "records/system.h"

// A channel's AC resistance: the jump of its voltage at the start of a current pulse, over that current.
namespace engine::exec {
namespace {

constexpr int sampleCount = 20;
constexpr float sampleSeconds = 0.00005f;
constexpr float fullScaleWord = 65535;

// The samples before it still show the current rising.
int firstSettledSample()
{
    const int type = base::settings().SystemType;
    return type == 1 ? 8 : link::isOneOf(type, 2, 3) ? 14 : 3;
}

// The board stores the samples from the back.
float voltageSample(const Pass &pass, int index)
{
    const records::TVBChParm &channel = pass.parameters;
    return pass.status.aux_data.AsWords[sampleCount - index] / fullScaleWord * (channel.maxV - channel.minV)
           + channel.minV;
}

// The voltage where the least-squares line through the settled samples meets the time of the first.
float voltageAfterJump(const Pass &pass)
{
    float n = 0, sumT = 0, sumV = 0, sumTV = 0, sumTT = 0;
    for (int index = firstSettledSample(); index < sampleCount; ++index) {
        const float time = float(index) * sampleSeconds, voltage = voltageSample(pass, index);
        n += 1;
        sumT += time;
        sumV += voltage;
        sumTV += time * voltage;
        sumTT += time * time;
    }
    return float((double(sumV) * sumTT - double(sumT) * sumTV) / (double(n) * sumTT - double(sumT) * sumT));
}

float ComputePulseImpedance(const Pass &pass)
{
    const float current = pass.status.current / fullScaleWord * pass.parameters.dis.Imax
                          / link::StatusRangeScale(pass.channel, pass.status);
    return current == 0 ? 0 : std::abs((voltageAfterJump(pass) - voltageSample(pass, 0)) / current);
}

Result<void> StoreACimpInHeader(int channel, float value)
{
    if (base::findActiveDataFile(channel).isEmpty())
        return {};
    return start::DataFile::ofChannel(channel, start::DataFile::Mode::Update)
        .and_then([&](start::DataFile &&data) {
            const Result<float> stored = data.file().recordAt<float>(start::impedanceOffset);
            return stored == value ? Result<void>()
                                   : data.file().writeAt(start::impedanceOffset, platform::bytesOf(value));
        });
}

} // namespace

void updateImpedance(Pass &pass)
{
    float &ACimp = base::arrays().channelInfo[pass.channel].ACimp;
    if (pass.mode != link::Mode::Analyzer) {
        // Nothing is told here of a file out of reach: its writer tells.
        if (const float stored = start::ReadDataFileHeaderValue(pass.channel).value_or(0); stored > 0)
            ACimp = stored;
        return;
    }
    ACimp = ComputePulseImpedance(pass);
    if (const Result<void> stored = StoreACimpInHeader(pass.channel, ACimp); !stored)
        reportStepFault(pass, StepEvent::PassFailed, stored.error());
}

} // namespace engine::exec
