#pragma once

#include "platform/processes/sharedmemory.h"
#include "records/devices/chambershare.h"

namespace engine::devices {

// The engine's view of the two blocks that it shares with the chamber controller.
// Chambers count from 1; a number without a record throws.
class ChamberShare
{
public:
    // Clears the flags of all chambers.
    static Result<ChamberShare> open();
    static bool has(int chamber) { return chamber >= 1 && chamber <= records::sharedChambers; }

    records::TEVShareRec &record(int chamber) const;
    records::TEVShareExtRec &extension(int chamber) const;
    std::atomic_ref<quint32> flags(int chamber) const { return std::atomic_ref(record(chamber).Flags); }

private:
    platform::SharedMemory EVShareData;
    platform::SharedMemory EVShareDataEXT;
};

} // namespace engine::devices
