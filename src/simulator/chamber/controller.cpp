/*
 * Serves chambers through two blocks of shared memory, where flags in each record carry the
 * requests and the replies. start() opens the blocks and takes the lock that admits one
 * controller; after that each cycle() moves the simulated air towards its set points and then
 * serves every chamber's flags.
 */
#include "simulator/chamber/controller.h"

namespace simulator {
namespace {

using namespace records;

template<typename Record>
Record *recordsIn(const platform::SharedMemory &block)
{
    return reinterpret_cast<Record *>(block.bytes().data());
}

} // namespace

Result<ChamberController> ChamberController::start(double degreesPerSecond)
{
    const auto data = platform::SharedMemory::open(evShareName, sharedChambers * sizeof(TEVShareRec));
    const auto ext = platform::SharedMemory::open(evShareExtName, sharedChambers * sizeof(TEVShareExtRec));
    if (!data || !ext)
        return failure(data ? ext.error() : data.error());
    // Checked before the flags are touched, so that a running controller keeps its own.
    if (platform::InstanceLock::isHeld(evControllerLock))
        return failure("A chamber controller runs already.");
    // Readings and faults left from an earlier run must not pass for new ones once the lock is
    // held.
    for (TEVShareRec &record : std::span(recordsIn<TEVShareRec>(*data), sharedChambers))
        std::atomic_ref(record.Flags) &= ~(EVFlag::ReadingValid | EVFlag::Fault);

    // Another controller may have taken the lock since the check above. An empty result means it
    // is held, an error that the attempt itself failed.
    const auto lock = platform::InstanceLock::tryAcquire(evControllerLock);
    if (!lock || !*lock)
        return failure(lock ? "A chamber controller runs already." : lock.error());
    ChamberController controller;
    controller.m_lock = **lock;
    controller.m_data = *data;
    controller.m_extensions = *ext;
    controller.m_degreesPerSecond = degreesPerSecond;
    return controller;
}

void ChamberController::cycle(double seconds)
{
    const auto step = float(m_degreesPerSecond * seconds);
    for (std::size_t index = 0; index < m_chambers.size(); ++index) {
        Chamber &chamber = m_chambers[index];
        // Moves by one step at most and doesn't overshoot: from 300 towards 310 with a step of 6
        // it reaches 306, then 310.
        chamber.kelvin = std::clamp(chamber.setKelvin, chamber.kelvin - step, chamber.kelvin + step);
        chamber.humidity = std::clamp(chamber.setHumidity, chamber.humidity - step, chamber.humidity + step);
        serve(chamber, recordsIn<TEVShareRec>(m_data)[index], recordsIn<TEVShareExtRec>(m_extensions)[index]);
    }
}

void ChamberController::serve(Chamber &chamber, TEVShareRec &record, TEVShareExtRec &extension)
{
    // Other processes change these flags too, so each change has to be atomic and leave the other
    // bits alone.
    const std::atomic_ref flags(record.Flags);
    if (flags & EVFlag::NewSetPoint) {
        // A temperature of 0 or less, or a negative humidity, keeps the former set point.
        chamber.setKelvin = record.SetTempK > 0 ? record.SetTempK : chamber.setKelvin;
        chamber.setHumidity = record.SetHum >= 0 ? record.SetHum : chamber.setHumidity;
        // Bits set in the mask keep their state: outputs 0x0F, mask 0x03 and DigOut 0xF0 give
        // 0xF3.
        chamber.outputs =
            quint16((chamber.outputs & extension.DigOutMask) | (extension.DigOut & ~extension.DigOutMask));
        // Cleared only after the values have been read, as this tells the other side that they
        // were taken.
        flags &= ~EVFlag::NewSetPoint;
    }
    // A valid reading isn't overwritten; a new one needs ReadingValid cleared first. The flag is
    // set last, so whoever sees it finds the values complete.
    if ((flags & (EVFlag::ReadRequest | EVFlag::ReadingValid)) == EVFlag::ReadRequest) {
        record.ActTempK = chamber.kelvin;
        record.ActHum = chamber.humidity;
        extension.DigIn = chamber.outputs;
        flags |= EVFlag::ReadingValid;
    }
    // Comes after the set point, so a stop wins if both are requested. The outputs stay as they
    // are.
    if (flags & EVFlag::StopRequest) {
        chamber.setKelvin = roomKelvin;
        chamber.setHumidity = roomHumidity;
        flags &= ~EVFlag::StopRequest;
    }
}

} // namespace simulator
