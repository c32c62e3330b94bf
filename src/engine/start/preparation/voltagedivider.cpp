/*
 * Scales a channel's voltages and powers for a divider and puts them back afterwards. The unscaled
 * values double as the mark that a channel is scaled, so they are stored before the channel
 * changes and cleared only after it is restored.
 */
#include "engine/start/preparation/voltagedivider.h"

#include "engine/base/state/shared.h"
#include "engine/base/stores/configstores.h"
#include "records/channel.h"
#include "records/positionext.h"

namespace engine::start {
namespace {

using namespace records;
using base::shared;

// The order is a contract with setScaledValues, which reads the values back by position.
TVoltDivSpec scaledValuesOf(const TVBChParm &channel)
{
    const CdParm &chg = channel.chg, &dis = channel.dis;
    return {{channel.minV, channel.maxV, chg.Vsafe, chg.Plim, chg.Vps, chg.PmaxBr, dis.Vsafe, dis.Plim,
             dis.Vps, dis.PmaxBr}};
}

void setScaledValues(TVBChParm &channel, const TVoltDivSpec &spec, double factor)
{
    auto next = [&, index = 0]() mutable { return float(spec.Values[index++] * factor); };
    channel.minV = next();
    channel.maxV = next();
    for (CdParm *side : {&channel.chg, &channel.dis}) {
        side->Vsafe = next();
        side->Plim = next();
        side->Vps = next();
        side->PmaxBr = next();
    }
}

} // namespace

bool isScaledByDivider(int channel)
{
    const TVoltDivSpec &backup = shared().voltageDividers[channel];
    return backup.Values[0] != 0 || backup.Values[1] != 0;
}

TVBChParm unscaledParameters(int channel)
{
    TVBChParm parameters = shared().chParms[channel];
    if (isScaledByDivider(channel))
        setScaledValues(parameters, shared().voltageDividers[channel], 1);
    return parameters;
}

// Both write their files in the order in which a crash between the two loses nothing.

Result<void> ApplyVoltageDivider(int channel)
{
    const VBPositionDataExt &extension = shared().positionExts[channel];
    const double high = extension.VDivHiR, low = extension.VDivLoR;
    // Put as a negation so that NaN also counts as no divider; low > 0 keeps the division below
    // from a zero.
    if (!(high >= 0 && low > 0))
        return {};
    TVoltDivSpec &backup = shared().voltageDividers[channel];
    backup = scaledValuesOf(shared().chParms[channel]);
    return base::StoreVoltDivSpec().and_then([&] {
        // With 90 above and 10 below, the factor is (90 + 10) / 10 = 10, and a maxV of 5 becomes
        // 50.
        setScaledValues(shared().chParms[channel], backup, (high + low) / low);
        return base::StoreChDataCfg(channel);
    });
}

Result<void> RestoreVoltageDivider(int channel)
{
    if (!isScaledByDivider(channel))
        return {};
    shared().chParms[channel] = unscaledParameters(channel);
    // If this fails, the waiting values remain, so restoring can be tried again.
    return base::StoreChDataCfg(channel).and_then([&] {
        shared().voltageDividers[channel] = {};
        return base::StoreVoltDivSpec();
    });
}

} // namespace engine::start
