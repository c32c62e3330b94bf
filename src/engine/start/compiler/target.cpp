/*
 * Works out how long a board's tick is and how many ticks a time takes.
 */
#include "engine/start/compiler/target.h"

#include "platform/texts/text.h"

#include <cmath>

namespace engine::start {

float CompileTarget::TickLength() const
{
    if (isSystem(1, 2, 3))
        return float(std::nearbyint(board.minorTic / 10000.0 * (isSystem(3) ? 32 : 256)));
    return float(TickGroup() / 8.0 * board.minorTic / 1250);
}

double CompileTarget::ticksIn(double time) const
{
    constexpr QChar highSpeedSwitchingBrick = u'4';
    const float length = TickLength();
    const bool isCorrected =
        !isSystem(1, 2, 3)
        && platform::fieldText(board.SpecialDevice).mid(ext.BrdPos, 1) == highSpeedSwitchingBrick;
    const float correction = isCorrected ? float(length * 0.0001) : 0;
    // With a length of 1, a time of 10000 gives 100 ticks, or 99 with the correction, which takes
    // off length ticks.
    return time / length / 100 - correction * 10000.0;
}

} // namespace engine::start
