#include "engine/base/state/shared.h"

#include "engine/api/base.h"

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

extern "C" double TvkTest32ExeDT_DLL()
{
    return 46015.4354398;
}

extern "C" double TvkTest32DLLDT_DLL()
{
    return 46049.63952;
}

} // namespace engine::base
