#include "engine/base/state/shared.h"

namespace engine::base {
namespace {

constinit UnitOf<Shared> state;

} // namespace

Unit &sharedUnit()
{
    return state;
}

Shared &shared()
{
    return *state;
}

bool isBound()
{
    return state.isLoaded() && state->settings;
}

QString systemFile(QStringView name)
{
    return state->paths.SysPath + u'\\' + name.toString();
}

} // namespace engine::base
