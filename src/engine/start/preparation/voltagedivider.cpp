#include "engine/start/preparation/voltagedivider.h"

#include "engine/base/state/shared.h"
#include "engine/base/stores/configstores.h"

namespace engine::start {
namespace {

using namespace records;
using base::shared;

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

// Both write their files in the order in which a crash between the two loses nothing.

Result<void> ApplyVoltageDivider(int channel)
{
    const VBPositionDataExt &extension = shared().positionExts[channel];
    const double high = extension.VDivHiR, low = extension.VDivLoR;
    if (!(high >= 0 && low > 0))
        return {};
    TVoltDivSpec &backup = shared().voltageDividers[channel];
    backup = scaledValuesOf(shared().chParms[channel]);
    return base::StoreVoltDivSpec().and_then([&] {
        setScaledValues(shared().chParms[channel], backup, (high + low) / low);
        return base::StoreChDataCfg(channel);
    });
}

Result<void> RestoreVoltageDivider(int channel)
{
    TVoltDivSpec &backup = shared().voltageDividers[channel];
    if (backup.Values[0] == 0 && backup.Values[1] == 0)
        return {};
    setScaledValues(shared().chParms[channel], backup, 1);
    return base::StoreChDataCfg(channel).and_then([&] {
        backup = {};
        return base::StoreVoltDivSpec();
    });
}

} // namespace engine::start
