#pragma once

#include "engine/base/unit.h"

#include <QtGlobal>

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

} // namespace engine::start
