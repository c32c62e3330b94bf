#pragma once

#include "platform/processes/instancelock.h"
#include "platform/processes/sharedmemory.h"
#include "records/devices/chambershare.h"

namespace simulator {

// The chamber controller with its chambers, as the tester sees them through the shared blocks.
class ChamberController
{
public:
    // Fails while another controller runs.
    static Result<ChamberController> start(double degreesPerSecond);

    // The controller's cycle, `seconds` after the one before.
    void cycle(double seconds);

private:
    static constexpr float roomKelvin = 295.15f, roomHumidity = 40;

    struct Chamber {
        float kelvin = roomKelvin, setKelvin = roomKelvin;
        float humidity = roomHumidity, setHumidity = roomHumidity;
        quint16 outputs = 0; // wired to its inputs
    };

    static void serve(Chamber &chamber, records::TEVShareRec &record, records::TEVShareExtRec &extension);

    platform::InstanceLock m_lock;
    platform::SharedMemory m_data, m_extensions;
    double m_degreesPerSecond = 0;
    std::vector<Chamber> m_chambers{records::sharedChambers};
};

} // namespace simulator
