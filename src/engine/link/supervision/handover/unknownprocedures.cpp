/*
 * Holds the one set of channels that supervision keeps back until their procedures are known.
 */
#include "engine/link/supervision/handover/unknownprocedures.h"

namespace engine::link {
namespace {

constinit UnitOf<std::set<int>> channels;

} // namespace

Unit &unknownProceduresUnit()
{
    return channels;
}

std::set<int> &channelsWithoutProcedure()
{
    return *channels;
}

} // namespace engine::link
