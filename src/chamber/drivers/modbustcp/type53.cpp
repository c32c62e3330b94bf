/*
 * Polls, sets, starts and stops circulators over Modbus TCP, with one signed register holding the
 * temperature. A set switches the unit on if it is stopped and then writes the set point; the
 * echoed value is kept in the Unit. The next read compares that value with what it gets, to find
 * units that return the set point in place of the temperature, and refuses their readings from
 * then on. The echo can also move the limits that accept applies to later set points.
 */
#include "chamber/drivers/stationdriver.h"
#include "formats/config/chambermaster.h"
#include "platform/texts/numbers.h"

// Circulators with values in hundredths. Each kind of request has a number of its own.
namespace chamber {
namespace {

using namespace modbus;
using namespace std::chrono_literals;

constexpr double hundredths = 100;
constexpr quint8 unitId = 255;
// These numbers go out as the transaction ids of the frames and pick the reply that belongs to
// each, so they must differ from one another.
enum RequestId : quint16 { ReadTemperature = 1, SetTemperature, ReadState, SwitchOn, SwitchOff };

// Known by its number alone, whatever length it says that it has.
std::optional<QByteArray> takeSetPointEcho(QByteArray &arrived)
{
    // A Modbus TCP reply to a single-register write is 12 bytes: 7 of header, 1 of function, 2 of
    // address, 2 of value. The first two bytes are the transaction id, which registerAt reads
    // here. Anything shorter or with another number goes to the usual matching.
    constexpr qsizetype echoSize = 12;
    return arrived.size() >= echoSize && registerAt(arrived, 0) == SetTemperature
               ? ofLength(echoSize)(arrived)
               : replyTo(SetTemperature)(arrived);
}

class Type53 final : public StationDriver
{
public:
    explicit Type53(const Setup &setup);

    std::chrono::milliseconds betweenTurnsOf(int chamber) const override
    {
        return m_units.at(chamber).ticks * 1s;
    }
    Result<void> accept(int chamber, SetPoint &wanted) override;
    Result<Reading> read(int chamber) override;
    Result<void> set(int chamber, const SetPoint &wanted) override;
    Result<void> stop(int chamber) override;

private:
    struct Unit {
        quint16 readAddress = 0, setAddress = 0, stateAddress = 0, startValue = 0, stopValue = 0;
        float highest = 0, lowest = 0;
        int ticks = 0;
        // What the registers held last: read, and taken as a set point since.
        std::optional<quint16> reading, setPoint;
        // Never cleared: once set, reads of this chamber fail for the life of the driver.
        bool tellsSetPoint = false;
    };

    Result<void> switchOnUnlessRunning(int chamber);
    Result<void> write(int chamber, float celsius);
    void learnLimit(int chamber, double wanted, double echoed);
    void noteReading(Unit &unit, quint16 reading);

    std::map<int, Unit> m_units;
};

Type53::Type53(const Setup &setup)
    : StationDriver(setup, {.betweenTurns = 4s, .endsWhenSilent = true, .stopsAtMinus999 = true},
                    {.tick = 1s})
{
    TypeSettings &settings = setup.settings;
    for (const int chamber : chambers()) {
        readStation(settings, chamber, 502);
        const QString section = formats::chamberSection(chamber);
        const auto word = [&](const QString &key, quint16 fallback) {
            return settings.number<quint16>(section, key, fallback);
        };
        settings.number<quint8>(section, "UnitID", unitId); // shown, but never sent
        Unit &unit = m_units[chamber];
        unit.readAddress = word("ReadTempAddr", 0);
        unit.setAddress = word("SetTempAddr", 0);
        unit.stateAddress = word("ChamberStateAddr", 20);
        unit.startValue = word("StartChamberValue", 1);
        unit.stopValue = word("StopChamberValue", 0);
        unit.ticks = readTicks(settings, chamber);
        unit.highest = float(settings.decimal(section, "MaxSetPoint", 125));
        unit.lowest = float(settings.decimal(section, "MinSetPoint", 3));
    }
}

Result<void> Type53::accept(int chamber, SetPoint &wanted)
{
    const Unit &unit = m_units.at(chamber);
    const auto limit = [](float value, const QString &name) {
        return Limit{value, QString("Out of range: Setpoint corrected to %1 Set-point of: %2")
                                .arg(name, platform::formatFixed(value, 2))};
    };
    wanted.humidity.reset();
    keepWithin(wanted.celsius, limit(unit.lowest, "minimum"), limit(unit.highest, "maximum"));
    logDetail("MainEVU initiated Check Chamber, Set Temp");
    return {};
}

// No bath gets to its set point at once.
void Type53::noteReading(Unit &unit, quint16 reading)
{
    constexpr int jump = 5 * int(hundredths);
    // The set point is taken out as it is looked at, so it is compared with just the first reading
    // after it.
    const auto setPoint = std::exchange(unit.setPoint, std::nullopt);
    const auto before = std::exchange(unit.reading, reading);
    // Traced with 20.00 degrees before: a set point of 60.00 read back as 6000 is a jump of 4000,
    // at least 500, and sets the flag; one of 23.00 jumps 300 and doesn't. The casts keep a step
    // across zero small, as 65535 stands for -0.01.
    unit.tellsSetPoint |= unit.readAddress == unit.setAddress && reading == setPoint && before
                          && std::abs(qint16(reading) - qint16(*before)) >= jump;
}

Result<Reading> Type53::read(int chamber)
{
    beginTurn(chamber);
    return readAir(chamber, [&]() -> Result<float> {
        Unit &unit = m_units.at(chamber);
        const auto data =
            ask(chamber, {.unit = unitId, .first = unit.readAddress, .count = 2}, ReadTemperature);
        if (!data) {
            unit.reading.reset(); // it may be warm when it answers again
            return failure(data.error());
        }
        const auto value = registerAt(*data, 0);
        if (!value)
            return failure("The chamber answers without a value.");
        noteReading(unit, *value);
        // Fails even though a value arrived, as passing it on would report a set point as a
        // temperature.
        if (unit.tellsSetPoint)
            return failure(QString("Chamber %1 tells its set point as its temperature. Enter the register of "
                                   "its temperature as ReadTempAddr in EVType53.ini.")
                               .arg(chamber));
        // Below zero the register wraps: 64536 becomes -1000, which is -10.00 degrees.
        return float(qint16(*value) / hundredths);
    });
}

Result<void> Type53::switchOnUnlessRunning(int chamber)
{
    const Unit &unit = m_units.at(chamber);
    // 0 means no register for the state; the set point is then sent without a start.
    if (unit.stateAddress == 0)
        return {};
    const auto data = ask(chamber, {.unit = unitId, .first = unit.stateAddress}, ReadState);
    if (!data)
        return failure(data.error());
    const auto state = registerAt(*data, 0);
    if (state == unit.startValue) {
        logOf(chamber, "is running.");
        return {};
    }
    // Also taken when the reply holds no register, since an absent value equals neither setting.
    if (state != unit.stopValue)
        return failure("The chamber doesn't say whether it runs.");
    // Only a start value of 1 is ever written; with another, a running chamber is still recognized
    // above but a stopped one isn't started.
    if (unit.startValue != 1) {
        return failure(
            "Cannot start chamber: StartChamberAddr and/or StartChamberValue missing from EVType53.ini");
    }
    logDetail(QString("     Starting Chamber %1").arg(chamber));
    return tell(chamber,
                {.unit = unitId, .function = WriteOne, .first = unit.stateAddress, .count = unit.startValue},
                SwitchOn);
}

// With "Debug.ini" a unit that corrects a set point teaches us its limit.
void Type53::learnLimit(int chamber, double wanted, double echoed)
{
    if (wanted == echoed || !host().isVerbose())
        return;
    Unit &unit = m_units.at(chamber);
    // An echo above the request means that the unit raised it: 300 asked and 500 echoed makes 5.00
    // the new minimum.
    const bool isMinimum = echoed > wanted;
    (isMinimum ? unit.lowest : unit.highest) = float(echoed / hundredths);
    logOf(chamber,
          QString("%1 Set-point temperature is: %2 degC")
              .arg(isMinimum ? "minimum" : "maximum", platform::formatFixed(echoed / hundredths, 2)));
    const auto saved = changeSettings([&](platform::IniFile &ini) {
        const QString section = formats::chamberSection(chamber);
        // Rounded to the hundredths that the register can hold.
        ini.writeFloat(section, u"MaxSetPoint", std::round(unit.highest * hundredths) / hundredths);
        ini.writeFloat(section, u"MinSetPoint", std::round(unit.lowest * hundredths) / hundredths);
    });
    // A failed save is only reported; the learned limit stays in use.
    if (!saved)
        AddCommStatus(saved.error());
}

Result<void> Type53::write(int chamber, float celsius)
{
    Unit &unit = m_units.at(chamber);
    // Hundredths in 16 signed bits reach 327.67 degrees; beyond that nothing is sent.
    const auto value = platform::roundTo<qint16>(celsius * hundredths);
    if (!value)
        return failure("The chamber can't take so high a temperature.");
    // Checked before the link is asked for, so nothing is written with a nonzero address.
    if (unit.setAddress != 0)
        return failure("The set point is not written: SetTempAddr in EVType53.ini must be 0.");
    const Request request{
        .unit = unitId, .function = WriteOne, .first = unit.setAddress, .count = quint16(*value)};
    return linkTo(chamber)
        .and_then([&](TcpLink *link) { return link->ask(encode(request, SetTemperature), takeSetPointEcho); })
        .and_then(contentOf)
        .map([&](const QByteArray &echo) {
            // The echo holds the address, then the value, so register 1 is what the unit took.
            // noteReading later compares with this, not with the value asked for.
            unit.setPoint = registerAt(echo, 1);
            if (unit.setPoint)
                learnLimit(chamber, *value, qint16(*unit.setPoint));
        });
}

Result<void> Type53::set(int chamber, const SetPoint &wanted)
{
    return carryOut(chamber, {[&] { return switchOnUnlessRunning(chamber); },
                              [&] {
                                  return sendSetPoint(chamber, "Temperature", *wanted.celsius,
                                                      m_units.at(chamber).setAddress,
                                                      [&] { return write(chamber, *wanted.celsius); });
                              }});
}

Result<void> Type53::stop(int chamber)
{
    const Unit &unit = m_units.at(chamber);
    // Refused before a turn begins: the state address must be set, and just 0 is taken as the
    // value that stops.
    if (unit.stateAddress == 0 || unit.stopValue != 0)
        return failure(
            "Cannot stop chamber: StopChamberAddr and/or StopChamberValue missing from EVType53.ini");
    logDetail(QString("     Stopping Chamber %1").arg(chamber));
    beginTurn(chamber);
    return tell(chamber,
                {.unit = unitId, .function = WriteOne, .first = unit.stateAddress, .count = unit.stopValue},
                SwitchOff);
}

} // namespace

std::unique_ptr<Driver> makeType53(const Setup &setup)
{
    return std::make_unique<Type53>(setup);
}

} // namespace chamber
