#include "engine/start/channel/underway.h"

namespace engine::start {
namespace {

constinit UnitOf<int> depth;

} // namespace

Unit &underWayUnit()
{
    return depth;
}

UnderWay::UnderWay()
{
    ++*depth;
}

UnderWay::~UnderWay()
{
    if (depth.isLoaded())
        --*depth;
}

bool isStartOrResetUnderWay()
{
    return *depth > 0;
}

} // namespace engine::start
