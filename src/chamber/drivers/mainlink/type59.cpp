/*
 * Reads and controls chambers through Modbus registers and coils whose addresses the constructor
 * collects from each chamber's settings. Temperatures travel as tenths of a degree in one
 * register. For a set point the value is converted first, then the chamber is started if need be,
 * and only then is the register written; a failure at one step keeps the later ones from
 * happening.
 */
#include "chamber/drivers/mainlink/mainlinkdriver.h"
#include "formats/config/chambermaster.h"

// Temperature chambers behind an operator panel, whose registers and coils the settings name.
namespace chamber {
namespace {

using namespace modbus;
using namespace std::chrono_literals;

constexpr double tenths = 10;

class Type59 final : public WithoutHumidity<RtuDriver>
{
public:
    explicit Type59(const Setup &setup);

    Result<Reading> read(int chamber) override;
    Result<void> set(int chamber, const SetPoint &wanted) override;
    Result<void> stop(int chamber) override;

private:
    struct Unit {
        // The unit id written here is replaced for each chamber: without a setting, the chamber's
        // own number is used.
        quint8 UID = 1;
        quint16 ReadTempAddr = 0, SetTempAddr = 0, StatusAddr = 0, StartAddr = 0, StopAddr = 0;
    };

    Result<bool> IsChamberRunning(int chamber) override;
    Result<void> StartChamber(int chamber) override;

    std::map<int, Unit> m_units;
};

Type59::Type59(const Setup &setup) : WithoutHumidity(setup, {.mainLink = {.beforeDatagram = 1s}})
{
    for (const int chamber : chambers()) {
        const QString section = formats::chamberSection(chamber);
        const auto address = [&](const QString &key, quint16 usual) {
            return setup.settings.number<quint16>(section, key, usual);
        };
        // Each chamber of this driver gets its entry here, which the at() calls in the other
        // methods depend on.
        m_units[chamber] = {.UID = setup.settings.number<quint8>(section, "UID", quint8(chamber)),
                            .ReadTempAddr = address("Read_Temp_Addr", 7991),
                            .SetTempAddr = address("Set_Temp_Addr", 8100),
                            .StatusAddr = address("Status_Addr", 7990),
                            .StartAddr = address("Start_Addr", 8000),
                            .StopAddr = address("Stop_Addr", 8001)};
    }
}

Result<bool> Type59::IsChamberRunning(int chamber)
{
    const Unit &unit = m_units.at(chamber);
    return readRegister(chamber, unit.UID, unit.StatusAddr).map([](quint16 state) {
        // Only the low byte of the status counts: 0x0101 means running, 0x0100 doesn't.
        return quint8(state) == 1;
    });
}

Result<void> Type59::StartChamber(int chamber)
{
    const Unit &unit = m_units.at(chamber);
    return write(chamber, unit.UID, coilFunction, unit.StartAddr, coilOn);
}

Result<void> Type59::stop(int chamber)
{
    const Unit &unit = m_units.at(chamber);
    // Stopping switches a second coil on instead of switching the start coil off. This class never
    // sets either coil back.
    return write(chamber, unit.UID, coilFunction, unit.StopAddr, coilOn).map([&] {
        AddCommStatus(QString("Chamber %1 is stopped.").arg(chamber));
    });
}

Result<void> Type59::set(int chamber, const SetPoint &wanted)
{
    const Unit &unit = m_units.at(chamber);
    // 25.5 is written as 255. A value that can't be scaled ends the call before the chamber is
    // started.
    return scaled(*wanted.celsius, tenths).and_then([&](quint16 value) {
        return startBeforeSetPoint(chamber).and_then(
            [&] { return write(chamber, unit.UID, writeFunction, unit.SetTempAddr, value); });
    });
}

Result<Reading> Type59::read(int chamber)
{
    const Unit &unit = m_units.at(chamber);
    return readRegister(chamber, unit.UID, unit.ReadTempAddr).map([](quint16 value) {
        // The register is taken as signed, which temperatures below zero need: 65526 is -10 and
        // gives -1.0, not 6552.6.
        return Reading{.celsius = float(qint16(value) / tenths)};
    });
}

} // namespace

std::unique_ptr<Driver> makeType59(const Setup &setup)
{
    return std::make_unique<Type59>(setup);
}

} // namespace chamber
