#include "engine/start/request/pendingstart.h"

#include "engine/base/state/shared.h"
#include "engine/start/files/channelfiles.h"

#include <map>

namespace engine::start {
namespace {

constinit UnitOf<std::map<int, PendingStart>> pending;

} // namespace

StoppedTest::StoppedTest(int channel)
    : position(base::shared().positions[channel]),
      extension(base::shared().positionExts[channel]),
      procedureCopy(procedureCopyOf(channel))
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
    pending->erase(channel);
}

} // namespace engine::start
