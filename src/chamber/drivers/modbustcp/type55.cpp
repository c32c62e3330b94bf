/*
 * Drives a chamber over Modbus TCP, where each quantity has registers of its own and the first of
 * them holds the value in tenths. The constructor fills m_quantities with the addresses and
 * request numbers, and accept, read and set look them up there by chamber. accept fits a wanted
 * set point to the limits, and set turns it into one write for each quantity wanted. A humidity
 * address of 0 stands for a chamber without that humidity function.
 */
#include "chamber/drivers/stationdriver.h"
#include "formats/config/chambermaster.h"
#include "platform/texts/numbers.h"

// Temperature and humidity in tenths; the chamber is started and stopped by hand.
namespace chamber {
namespace {

using namespace modbus;
using namespace std::chrono_literals;

constexpr double tenths = 10;

struct Quantity {
    QString name;
    quint16 readAddress = 0, setAddress = 0;
    quint16 readId = 0, setId = 0; // the numbers of its requests
};

class Type55 final : public StationDriver
{
public:
    explicit Type55(const Setup &setup);

    Result<void> accept(int chamber, SetPoint &wanted) override;
    Result<Reading> read(int chamber) override;
    Result<void> set(int chamber, const SetPoint &wanted) override;

private:
    struct Quantities {
        Quantity temperature, humidity;
    };

    Result<float> readValue(int chamber, const Quantity &quantity);
    Result<void> write(int chamber, const Quantity &quantity, float value);

    std::map<int, Quantities> m_quantities;
};

Type55::Type55(const Setup &setup)
    : StationDriver(setup, {.betweenTurns = 2s, .endsWhenSilent = true}, {.tick = 1s})
{
    for (const int chamber : chambers()) {
        readStation(setup.settings, chamber, {});
        // The settings of a chamber can name other registers. Reading and setting humidity are
        // turned off separately, by a 0 in ReadHumAddr or in SetHumAddr.
        const auto address = [&](const QString &key, quint16 fallback) {
            return setup.settings.number<quint16>(formats::chamberSection(chamber), key, fallback);
        };
        m_quantities[chamber] = {
            {"Temperature", address("ReadTempAddr", 100), address("SetTempAddr", 300), 1, 3},
            {"Humidity", address("ReadHumAddr", 104), address("SetHumAddr", 319), 2, 4}};
    }
}

Result<void> Type55::accept(int chamber, SetPoint &wanted)
{
    logDetail("MainEVU initiated Check Chamber, Set Temp");
    keepWithin(wanted.celsius, {-68, "Out of range: Setpoint corrected to minimum Set-point of: -68 degC"},
               {175, "Out of range: Setpoint corrected to maximum Set-point of: 175 degC"});
    keepWithin(wanted.humidity, {10, "Out of range: Setpoint corrected to minimum of 10%RH"},
               {95, "Out of range: Setpoint corrected to maximum of 95%RH"});
    // A wanted humidity that the chamber can't take is cleared before the failure is returned, so
    // wanted then holds no more than its temperature.
    if (!wanted.humidity || m_quantities.at(chamber).humidity.setAddress != 0)
        return {};
    wanted.humidity.reset();
    return failure(QString("Chamber %1 takes no humidity.").arg(chamber));
}

Result<float> Type55::readValue(int chamber, const Quantity &quantity)
{
    // Two registers are asked for, but only the first carries the value.
    const auto data =
        ask(chamber, {.unit = quint8(chamber), .first = quantity.readAddress, .count = 2}, quantity.readId);
    if (!data)
        return failure(data.error());
    const auto value = registerAt(*data, 0);
    if (!value)
        return failure("The chamber answers without a value.");
    // The register is a signed 16-bit number, so the cast must come before the division: 65136 is
    // -400 and gives -40.0 degrees.
    return float(qint16(*value) / tenths);
}

Result<Reading> Type55::read(int chamber)
{
    beginTurn(chamber);
    const auto &[temperature, humidity] = m_quantities.at(chamber);
    // Stays empty for a chamber without a humidity to read. Both functions refer to locals of this
    // call and mustn't be kept beyond it.
    ReadValue readHumidity;
    if (humidity.readAddress != 0)
        readHumidity = [&] { return readValue(chamber, humidity); };
    return readAir(
        chamber, [&] { return readValue(chamber, temperature); }, readHumidity);
}

Result<void> Type55::write(int chamber, const Quantity &quantity, float value)
{
    // Turns 23.5 into 235, and -40 into -400, which goes out as 65136.
    const auto tenth = platform::roundTo<qint16>(value * tenths).value_or(0); // the limits leave it in range
    return sendSetPoint(chamber, quantity.name, value, quantity.setAddress, [&] {
        // The value is followed by a zero for the second register, to match the count of 2.
        return tell(chamber,
                    {.unit = quint8(chamber),
                     .function = WriteSeveral,
                     .first = quantity.setAddress,
                     .count = 2,
                     .data = registerBytes(quint16(tenth)) + registerBytes(0)},
                    quantity.setId);
    });
}

Result<void> Type55::set(int chamber, const SetPoint &wanted)
{
    const auto &[temperature, humidity] = m_quantities.at(chamber);
    // Temperature comes before humidity. A set point with neither gives an empty list of steps.
    Steps steps;
    if (wanted.celsius)
        steps.emplace_back([&] { return write(chamber, temperature, *wanted.celsius); });
    if (wanted.humidity)
        steps.emplace_back([&] { return write(chamber, humidity, *wanted.humidity); });
    return carryOut(chamber, steps);
}

} // namespace

std::unique_ptr<Driver> makeType55(const Setup &setup)
{
    return std::make_unique<Type55>(setup);
}

} // namespace chamber
