/*
 * Drives temperature-only chambers over the main link by reading and writing floats in controller
 * registers. Reading uses one fixed register, while the register of the set point follows from a
 * data map, which is looked up at a chamber's first set and kept for later ones. Both ways pause
 * for 100 ms after the datagram, whether it succeeded or not, before the outcome is judged.
 */
#include "chamber/drivers/mainlink/ezzone.h"

// Temperature chambers with EZ-Zone controllers, which are set up at the controllers themselves.
namespace chamber {
namespace {

using namespace std::chrono_literals;

class Type56 final : public WithoutHumidity<EzZoneDriver>
{
public:
    explicit Type56(const Setup &setup)
        : WithoutHumidity(
            setup, {.mainLink = {.beforeDatagram = 500ms, .beforeWriting = 300ms, .afterWriting = 300ms}})
    {
        // Each chamber gets an empty entry here, because set() looks it up with at(), which throws
        // for a missing key.
        for (const int chamber : chambers())
            m_dataMaps[chamber].reset();
    }

    Result<Reading> read(int chamber) override;
    Result<void> set(int chamber, const SetPoint &wanted) override;

private:
    std::map<int, std::optional<DataMap>> m_dataMaps; // none until the chamber has answered
};

Result<void> Type56::set(int chamber, const SetPoint &wanted)
{
    std::optional<DataMap> &map = m_dataMaps.at(chamber);
    if (!map) {
        const auto found = findDataMap(chamber);
        if (!found)
            return failure(found.error());
        // Only a search that succeeded is kept, so after a failure the next set() searches again.
        map = *found;
    }
    const quint16 address = setPointRegister(*map);
    const auto taken = writeFloat(chamber, address, *wanted.celsius, modbus::Crc::Ignored);
    pause(100ms);
    if (taken)
        return {};
    return detailedFailure(QString("     Failed to send Temperature SP %1 to Chamber %2 at address %3")
                               .arg(platform::formatFixed(*wanted.celsius, 1))
                               .arg(chamber)
                               .arg(address));
}

Result<Reading> Type56::read(int chamber)
{
    const auto celsius = readFloat(chamber, temperatureRegister);
    pause(100ms);
    if (celsius)
        return Reading{.celsius = *celsius};
    return detailedFailure(
        QString("     %1  on Chamber %2 at address %3")
            .arg(celsius.error() == modbus::wrongCheckSum ? "CRC check failed" : "Failed to get Temperature")
            .arg(chamber)
            .arg(temperatureRegister));
}

} // namespace

std::unique_ptr<Driver> makeType56(const Setup &setup)
{
    return std::make_unique<Type56>(setup);
}

} // namespace chamber
