#include "engine/remote/requests/commands/stops.h"

#include "engine/api/link.h"
#include "engine/base/state/shared.h"
#include "engine/remote/events.h"

#include <QTimer>

#include <set>

namespace engine::remote {
namespace {

using enum records::ChannelState;

void repeatStops();

struct Stops {
    Stops()
    {
        timer.setInterval(std::chrono::milliseconds(10));
        timer.callOnTimeout(repeatStops);
    }

    std::set<int> awaited;
    QTimer timer;
};

constinit UnitOf<Stops> stops;

bool isOnItsWay(int channel)
{
    const records::ChannelState state = base::shared().positions[channel].Stat;
    return state == Start || state == Starting;
}

void repeatStops()
{
    for (const int channel : std::exchange(stops->awaited, {})) {
        if (isOnItsWay(channel))
            stops->awaited.insert(channel);
        else if (base::shared().positions[channel].Stat == Active)
            stopForClient(channel);
    }
    if (stops->awaited.empty())
        stops->timer.stop();
}

} // namespace

Unit &stopsUnit()
{
    return stops;
}

void stopForClient(int channel)
{
    if (isOnItsWay(channel)) {
        stops->awaited.insert(channel);
        stops->timer.start();
    }
    ChStopDLL(channel, records::wordTrue, 0);
    reportStop(channel);
}

void forgetStop(int channel)
{
    stops->awaited.erase(channel);
}

} // namespace engine::remote
