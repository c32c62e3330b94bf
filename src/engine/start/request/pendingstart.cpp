#include "engine/start/request/pendingstart.h"

#include "engine/base/events/guard.h"
#include "engine/base/state/shared.h"
#include "engine/start/events.h"
#include "engine/start/files/jumpswap.h"

#include <map>

namespace engine::start {
namespace {

constinit UnitOf<std::map<int, PendingStart>> pending;

} // namespace

StoppedTest::StoppedTest(int channel)
    : position(base::shared().positions[channel]), extension(base::shared().positionExts[channel])
{}

Unit &pendingStartsUnit()
{
    return pending;
}

PendingStart &pendingStart(int channel)
{
    return (*pending)[channel];
}

void dropPendingStart(int channel)
{
    if (const QString path = pendingStart(channel).swappedPath; !path.isEmpty())
        base::guarded(Place::NewSentStartMsg, [&] { return restoreOwnProcedure(path); });
    pending->erase(channel);
}

} // namespace engine::start
