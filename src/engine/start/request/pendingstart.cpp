#include "engine/start/request/pendingstart.h"

#include <map>

namespace engine::start {
namespace {

constinit UnitOf<std::map<int, PendingStart>> pending;

} // namespace

Unit &pendingStartsUnit()
{
    return pending;
}

PendingStart &pendingStart(int channel)
{
    return (*pending)[channel];
}

} // namespace engine::start
