#include "engine/base/subsystem.h"

#include "engine/prompts/editpermission.h"
#include "engine/prompts/rights.h"

namespace engine::prompts {

Subsystem subsystem()
{
    return {.units = {&rightsUnit(), &editPermissionUnit()}};
}

} // namespace engine::prompts
