#include "engine/start/compiler/target.h"

#include <cmath>

namespace engine::start {

float CompileTarget::TickLength() const
{
    if (isSystem(1, 2, 3))
        return float(std::nearbyint(board.minorTic / 10000.0 * (isSystem(3) ? 32 : 256)));
    return float(TickGroup() / 8.0 * board.minorTic / 1250);
}

} // namespace engine::start
