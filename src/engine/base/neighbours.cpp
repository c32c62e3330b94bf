/*
 * Owns the one Neighbours table and hands it out by reference.
 */
#include "engine/base/neighbours.h"

namespace engine::base {
namespace {

constinit UnitOf<Neighbours> state;

} // namespace

Unit &neighboursUnit()
{
    return state;
}

Neighbours &neighbours()
{
    return *state;
}

} // namespace engine::base
