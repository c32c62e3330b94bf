/*
 * Runs the steps of a sequence through guarded, with true as the result for a step that throws,
 * and sets the pace to 1 on loading.
 */
#include "engine/base/timing/sequence.h"

#include "engine/base/events/guard.h"

namespace engine::base {
namespace {

constexpr int sequencePlace = 1500;

struct UsualPace {
    UsualPace() { setPace(1); }
};

constinit UnitOf<UsualPace> pace;

} // namespace

Unit &paceUnit()
{
    return pace;
}

Sequence::Sequence() : platform::Sequence([](const Step &step) { return guarded(sequencePlace, true, step); })
{}

} // namespace engine::base
