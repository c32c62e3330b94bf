#include "engine/base/subsystem.h"

#include "engine/devices/smb4/service.h"

namespace engine::devices {

Subsystem subsystem()
{
    return smb4::subsystem();
}

} // namespace engine::devices
