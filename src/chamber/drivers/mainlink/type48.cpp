/*
 * Speaks Modbus RTU with each chamber under its own unit address. Reads go through query(), which
 * cuts the register data out of a reply, and writes through write(), which compares the whole
 * confirmation. set() first sees that the chamber runs, starts it if need be, and then writes
 * temperature and humidity with a pause between. Failures carry sentences for the user, so silence
 * and a foreign reply are told apart.
 */
#include "chamber/drivers/mainlink/mainlinkdriver.h"
#include "formats/config/chambermaster.h"

// Temperature and humidity chambers that confirm what is written with "OK" in place of the value.
namespace chamber {
namespace {

using namespace modbus;
using namespace std::chrono_literals;

constexpr double hundredths = 100;
constexpr quint16 runRegister = 30;

class Type48 final : public RtuDriver
{
public:
    explicit Type48(const Setup &setup);

    bool serves(int chamber) const override { return m_units.at(chamber).isServed; }
    Result<Reading> read(int chamber) override;
    Result<void> set(int chamber, const SetPoint &wanted) override;
    Result<void> stop(int chamber) override { return ToggleChamberRunning(chamber, false); }

private:
    struct Unit {
        quint8 address = 1;
        bool isServed = false;
    };

    Result<QByteArray> query(int chamber, quint16 registers, quint16 first, const QString &silence,
                             const QString &foreign);
    Result<bool> IsChamberRunning(int chamber) override;
    Result<void> ToggleChamberRunning(int chamber, bool runs);
    Result<void> write(int chamber, quint16 address, quint16 value, const QString &confirmation);
    Result<void> SetTemp(int chamber, float celsius);
    Result<void> SetHum(int chamber, float humidity);

    std::map<int, Unit> m_units;
};

Type48::Type48(const Setup &setup) : RtuDriver(setup, {})
{
    for (const int chamber : chambers()) {
        const QString section = formats::chamberSection(chamber);
        const QString address =
            setup.settings.address(section, "IP_Address", configuration().defaultAddressOf(chamber));
        const bool isActive = setup.settings.flag(section, "Active", true);
        // A chamber without an address is left out even when it is active; serves() reports this.
        m_units[chamber] = {.address = setup.settings.number<quint8>(section, "UnitID", 1),
                            .isServed = isActive && !address.isEmpty()};
    }
}

// The sentences for no reply and for one that is not ours; %1 is the chamber.
Result<QByteArray> Type48::query(int chamber, quint16 registers, quint16 first, const QString &silence,
                                 const QString &foreign)
{
    // A reply holds unit, function and byte count, then two bytes a register, then the CRC: 13
    // registers give 3 + 26 + 2 = 31 bytes. sliced() needs the size tested first.
    constexpr qsizetype headerSize = 3, crcSize = 2;
    const quint8 unit = m_units.at(chamber).address;
    const auto reply = PingController(chamber, rtuRequest(unit, readFunction, first, registers));
    if (!reply)
        return failure(silence.arg(chamber));
    const qsizetype size = registers * qsizetype(sizeof(quint16));
    if (!rtuReply(*reply, unit, headerSize + size + crcSize))
        return failure(foreign.arg(chamber));
    return reply->sliced(headerSize, size);
}

Result<bool> Type48::IsChamberRunning(int chamber)
{
    return query(chamber, 1, runRegister, "Status query sent; no response from Chamber %1",
                 "Query sent; status of Chamber %1 not received")
        .map([&](const QByteArray &data) {
            // Everything but 0 counts as running.
            const bool runs = registerAt(data, 0) != 0;
            logDetail(QString("Got Chamber %1 Status: %2").arg(chamber).arg(runs ? "Running" : "Stopped"));
            return runs;
        });
}

Result<void> Type48::write(int chamber, quint16 address, quint16 value, const QString &confirmation)
{
    const QByteArray request = rtuRequest(m_units.at(chamber).address, writeFunction, address, value);
    const auto reply = PingController(chamber, request);
    if (!reply)
        return failure(QString("Send failed to Chamber %1").arg(chamber));
    // Unit, function and register address come back as they were sent, 4 bytes, and "OK" fills the
    // two bytes of the value before the reply is sealed again. Another length or another text
    // fails the comparison.
    if (*reply != sealed(request.first(4) + "OK")) {
        return failure(QString("Command sent; %1 confirmation from Chamber %2 not received")
                           .arg(confirmation)
                           .arg(chamber));
    }
    return {};
}

Result<void> Type48::ToggleChamberRunning(int chamber, bool runs)
{
    // True is written as 1 and false as 0.
    return write(chamber, runRegister, runs, "start/stop").map([&] {
        logDetail("Start/Stop: " + QString::number(runs));
    });
}

Result<void> Type48::SetTemp(int chamber, float celsius)
{
    constexpr quint16 temperatureRegister = 2;
    // 25.5 degC is written as 2550. If scaled() refuses the value, nothing is sent.
    return scaled(celsius, hundredths)
        .and_then([&](quint16 value) { return write(chamber, temperatureRegister, value, "temp."); })
        .map([&] { logDetail("Set temperature: " + platform::formatFixed(celsius, 2)); });
}

Result<void> Type48::SetHum(int chamber, float humidity)
{
    constexpr quint16 humidityRegister = 12;
    return scaled(humidity, hundredths)
        .and_then([&](quint16 value) { return write(chamber, humidityRegister, value, "hum."); })
        .map([&] { logDetail("Set humidity: " + platform::formatFixed(humidity, 2)); });
}

Result<void> Type48::set(int chamber, const SetPoint &wanted)
{
    // Tested before the chamber is asked anything, so a refused temperature neither starts it nor
    // changes it.
    if (wanted.celsius && (*wanted.celsius <= -100 || *wanted.celsius >= 201))
        return failure("Temperature must remain within -99 to +200 deg C. Be aware of any limits set.");
    const auto runs = IsChamberRunning(chamber);
    if (!runs)
        return failure(runs.error());
    // The set points are written to a running chamber only, and a fresh start gets 5 s before the
    // first of them.
    if (*runs) {
        pause(200ms);
    } else {
        if (const auto started = ToggleChamberRunning(chamber, true); !started)
            return started;
        AddCommStatus(QString("Chamber %1 is starting. Please wait a moment.").arg(chamber));
        pause(5s);
    }
    // Holds the outcome of the temperature, so that the humidity is still tried after a failure.
    // If both writes fail, the temperature's error is returned.
    Result<void> taken;
    if (wanted.celsius) {
        taken = SetTemp(chamber, *wanted.celsius);
        pause(200ms);
    }
    if (!wanted.humidity)
        return taken;
    // The temperature has been sent by now, and a refused humidity doesn't take it back.
    if (*wanted.humidity <= 0 || *wanted.humidity >= 100)
        return failure("Humidity must remain within 1 to 99%. Be aware of any limits set.");
    const auto humidityTaken = SetHum(chamber, *wanted.humidity);
    return taken ? humidityTaken : taken;
}

Result<Reading> Type48::read(int chamber)
{
    constexpr quint16 count = 13;
    // These are the present values; the set points that SetTemp() and SetHum() write lie two
    // registers further on, at 2 and 12.
    constexpr int temperature = 0, humidity = 10;
    return query(chamber, count, 0, "Query sent; no response from Chamber %1",
                 "Query sent; temp/hum. from Chamber %1 not received")
        .map([&](const QByteArray &data) {
            const auto at = [&](int index) { return registerAt(data, index).value_or(0); };
            // The temperature is signed: 0xFC18 is -1000 and so -10 degC. The humidity isn't, and
            // is rounded to tenths: 5567 gives 556.7, then 557, then 55.7 %RH.
            const Reading reading{.celsius = float(qint16(at(temperature)) / hundredths),
                                  .humidity = float(std::round(at(humidity) / 10.0) / 10)};
            const auto tell = [&](const QString &what, float value) {
                logDetail(
                    QString("Got Chamber %1 %2: %3").arg(chamber).arg(what, platform::formatFixed(value, 2)));
            };
            tell("Temp", *reading.celsius);
            tell("Hum", *reading.humidity);
            return reading;
        });
}

} // namespace

std::unique_ptr<Driver> makeType48(const Setup &setup)
{
    return std::make_unique<Type48>(setup);
}

} // namespace chamber
