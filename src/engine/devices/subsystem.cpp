#include "engine/base/subsystem.h"

#include "engine/devices/fra/sequence.h"
#include "engine/devices/smb4/service.h"

namespace engine::devices {

Subsystem subsystem()
{
    Subsystem room = smb4::subsystem();
    room.units.push_back(&fra::paceUnit());
    return room;
}

} // namespace engine::devices
