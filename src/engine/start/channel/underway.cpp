#include "engine/start/channel/underway.h"

#include <QTimer>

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

void outsideStartOrReset(QObject &window, const std::function<void()> &command)
{
    constexpr int retryMs = 10;
    if (!isStartOrResetUnderWay())
        return command();
    QTimer::singleShot(retryMs, &window, [&window, command] { outsideStartOrReset(window, command); });
}

} // namespace engine::start
