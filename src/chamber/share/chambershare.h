#pragma once

#include "platform/processes/sharedmemory.h"
#include "records/devices/chambershare.h"

namespace chamber {

// What the running controller holds. With several types each has a lock of its own, by its number, and EVHub
// holds the one without a number for all of them.
QString controllerLock(std::optional<int> instance = {});

// The two blocks through which the tester and the chamber controller meet.
// Chambers count from 1; a number without a record throws.
class ChamberShare
{
public:
    // Changes no flag: an order that waits belongs to whoever carries it out.
    static Result<ChamberShare> open();
    static bool has(int chamber) { return chamber >= 1 && chamber <= records::sharedChambers; }

    records::TEVShareRec &record(int chamber) const;
    records::TEVShareExtRec &extension(int chamber) const;
    std::atomic_ref<quint32> flags(int chamber) const { return std::atomic_ref(record(chamber).Flags); }

private:
    platform::SharedMemory EVShareData;
    platform::SharedMemory EVShareDataEXT;
};

} // namespace chamber
