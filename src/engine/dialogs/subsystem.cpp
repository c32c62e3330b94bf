#include "engine/base/subsystem.h"

namespace engine::dialogs {

Subsystem subsystem()
{
    return {};
}

} // namespace engine::dialogs
