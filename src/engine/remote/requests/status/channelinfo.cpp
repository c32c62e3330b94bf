/*
 * Answers two requests about a range of channels: their electrical limits and their calibration
 * dates. Both handlers give answerRange a function that makes the record of one channel, together
 * with the same limit on the number of entries. The limits come from the channel parameters in
 * shared state, while the dates are read from the log files anew for each request.
 */
#include "engine/base/state/shared.h"
#include "engine/link/polling/longwork.h"
#include "engine/link/readings/conversions.h"
#include "engine/remote/requests/handlers.h"
#include "engine/remote/requests/status/caldates.h"
#include "engine/start/compiler/target.h"
#include "records/remote/status.h"

namespace engine::remote {
namespace {

using namespace records::remote;

TChannelSpec GetChannelSpec(int channel)
{
    const records::TVBChParm &parameters = base::shared().chParms[channel];
    const records::CdParm chg = parameters.chg, dis = parameters.dis;
    const auto fullScale = [&](const records::CdParm &side, int range) {
        // A range's full scale is Imax divided by its ratio: an Imax of 5 and a ratio of 10 give
        // 0.5. A ratio of 0 counts as 1, which gives Imax itself instead of a division by zero.
        const double ratio = start::rangeRatioOf(chg, range);
        return float(side.Imax / (ratio == 0 ? 1 : ratio));
    };
    return {.TickSpeed = link::ChannelTickSeconds(channel),
            .Vmax = parameters.maxV,
            .Vmin = parameters.minV,
            .VSafeMax = chg.Vsafe,
            .VSafeMin = dis.Vsafe,
            .IR4Chg = fullScale(chg, 4),
            .IR3Chg = fullScale(chg, 3),
            .IR2Chg = fullScale(chg, 2),
            .IR1Chg = fullScale(chg, 1),
            .IR4Dis = fullScale(dis, 4),
            .IR3Dis = fullScale(dis, 3),
            .IR2Dis = fullScale(dis, 2),
            .IR1Dis = fullScale(dis, 1),
            .ISafeChg = chg.Ilim,
            .ISafeDis = dis.Ilim,
            .PBatSafeChg = chg.Plim,
            .PBatSafeDis = dis.Plim,
            .PChanSafeChg = chg.PmaxBr,
            .PChanSafeDis = dis.PmaxBr,
            .PSVChg = chg.Vps,
            .PSVDis = dis.Vps};
}

void channelSpecs(Exchange &exchange)
{
    answerRange(exchange, GetChannelSpec, maxSpecsInRange);
}

void calibrationDates(Exchange &exchange)
{
    // The lambda holds its own copy of the folder path, taken before whilePolling is called.
    auto dates = link::whilePolling([folder = base::shared().paths.SysPath] { return GetCalDates(folder); });
    // The lookup adds a zeroed record for a channel that is in neither log, so such a channel is
    // answered with zeros instead of failing.
    answerRange(
        exchange, [&](int channel) { return dates[channel]; }, maxSpecsInRange);
}

constexpr Handler handlers[] = {{Request::ChannelSpecs, channelSpecs},
                                {Request::CalibrationDates, calibrationDates}};

} // namespace

Handlers channelInfoHandlers()
{
    return handlers;
}

} // namespace engine::remote
