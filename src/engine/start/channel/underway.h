#pragma once

#include "engine/base/unit.h"

#include <QObject>

#include <functional>

namespace engine::start {

Unit &underWayUnit();

// Marks a start or a reset. Both let events run, and a remote client's must not begin in their middle.
class UnderWay
{
public:
    UnderWay();
    ~UnderWay();
    Q_DISABLE_COPY_MOVE(UnderWay)
};

bool isStartOrResetUnderWay();

// For a click that may have come in their middle. Its command would work on a channel that is half started,
// and its question would hold up the supervision until it is answered. It is dropped when its window goes.
void outsideStartOrReset(QObject &window, const std::function<void()> &command);

} // namespace engine::start
