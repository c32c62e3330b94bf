/*
 * Runs chambers over Modbus TCP from a register map in the settings, with temperatures either as
 * floats in two registers or as tenths in one. A set point becomes a list of steps that begins
 * with starting the chamber; registers that the settings leave out are skipped without an error.
 * When AutoDetectLost is 1, silences are also recorded in the settings file, so that a chamber
 * that stays silent across restarts can be switched to inactive there. That record is the only
 * state that outlives the driver.
 */
#include "chamber/drivers/stationdriver.h"
#include "formats/config/chambermaster.h"
#include "platform/texts/numbers.h"
#include "platform/time/datetime.h"

// Any chamber that speaks Modbus TCP, with the register map that its settings give.
namespace chamber {
namespace {

using namespace modbus;
using namespace std::chrono_literals;

constexpr auto order = FloatOrder::LowRegisterFirst;
constexpr quint16 leastUsedRegister = 2; // below it a value is not written or read
constexpr double tenths = 10;

struct Spot {
    // Address 0 marks a spot that the chamber doesn't have, and the methods then do without it.
    quint16 address = 0, value = 0;
};

struct Unit {
    // The formats rule the temperature and, for reading, the humidity too; a humidity set point is
    // always written as a float.
    int readFormat = 0, writeFormat = 0; // 0: floats, 1: tenths
    quint16 readTemperature = 0, readHumidity = 0, setTemperature = 0, setHumidity = 0;
    Spot start, run, stop;
    quint8 unitId = 0;
};

class Type31 final : public StationDriver
{
public:
    explicit Type31(const Setup &setup);

    Result<void> accept(int chamber, SetPoint &wanted) override;
    Result<Reading> read(int chamber) override;
    Result<void> set(int chamber, const SetPoint &wanted) override;
    Result<void> stop(int chamber) override;
    bool decideToGiveUp(const Silence &silence) override;

private:
    static Unit readUnit(TypeSettings &settings, const QString &section);
    Result<void> write(int chamber, quint16 address, const QByteArray &data);
    Result<float> readValue(int chamber, quint16 address);
    Result<void> startUnlessRunning(int chamber);
    Result<void> writeTemperature(int chamber, float celsius);
    void noteLost(const std::vector<int> &silent);

    std::map<int, Unit> m_units;
    bool m_dropsLost = false;
};

Type31::Type31(const Setup &setup)
    : StationDriver(setup, {.betweenTurns = 21s, .endsWhenSilent = true}, {.tick = 1s, .pingsFirst = false})
{
    m_dropsLost = setup.settings.number("General_Settings", "AutoDetectLost", 0) == 1;
    setup.settings.number("General_Settings", "ShutdownCount", 0);
    for (const int chamber : chambers()) {
        readStation(setup.settings, chamber, 502);
        m_units[chamber] = readUnit(setup.settings, formats::chamberSection(chamber));
    }
}

Unit Type31::readUnit(TypeSettings &settings, const QString &section)
{
    const auto word = [&](const QString &key, quint16 fallback = 0) {
        return settings.number<quint16>(section, key, fallback);
    };
    const auto spot = [&](const QString &name) {
        return Spot{word(name + "ChamberAddr"), word(name + "ChamberValue")};
    };
    const int offset = settings.number(section, "ReadAddrOffset", 1);
    const auto readAddress = [&](const QString &key, int fallback) {
        // The file holds the address without the offset, the unit the one with it: 360 and an
        // offset of 1 give 361, and 360 is written back. The clamp works on the sum, so 70000 ends
        // as 65535 and the file then gets 65534.
        const int address = std::clamp(settings.number(section, key, fallback) + offset, 0, 0xFFFF);
        settings.file().writeInt(section, key, std::max(0, address - offset));
        return quint16(address);
    };
    Unit unit;
    unit.readFormat = settings.number(section, "ReadFormat", 0);
    unit.writeFormat = settings.number(section, "WriteFormat", 0, 0, 1);
    unit.readTemperature = readAddress("ReadTempAddr", 360);
    // With the usual offset, -1 gives register 0, which is below leastUsedRegister, so humidity
    // isn't read. The file then gets 0, and at the next start 0 + 1 = 1 is still below that limit.
    unit.readHumidity = readAddress("ReadHumAddr", -1);
    unit.setTemperature = word("SetTempAddr", 2160);
    unit.setHumidity = word("SetHumAddr");
    unit.start = spot("Start");
    unit.run = spot("Run");
    unit.stop = spot("Stop");
    unit.unitId = settings.number<quint8>(section, "UnitID", 0);
    return unit;
}

Result<void> Type31::accept(int, SetPoint &wanted)
{
    constexpr float mostHumidity = 200;
    // A humidity out of range is refused, not corrected. Temperature has no check here; in the
    // format of tenths writeTemperature() refuses what doesn't fit.
    return refuseBeyond(wanted.humidity, 0, mostHumidity, "A humidity above 200 %RH can't be set.");
}

Result<void> Type31::write(int chamber, quint16 address, const QByteArray &data)
{
    // The count is in registers, not bytes: the 4 bytes of a float make 2. A single register goes
    // out with the same function and a count of 1.
    return tell(chamber, {.unit = m_units.at(chamber).unitId,
                          .function = WriteSeveral,
                          .first = address,
                          .count = quint16(data.size() / qsizetype(sizeof(quint16))),
                          .data = data});
}

Result<float> Type31::readValue(int chamber, quint16 address)
{
    const Unit &unit = m_units.at(chamber);
    return ask(chamber, {.unit = unit.unitId, .first = address, .count = 2})
        .and_then([&](const QByteArray &registers) -> Result<float> {
            // At most one of the two gets a value, as chosen by the format. If neither does, the
            // reading fails instead of giving 0.
            const auto decimal = unit.readFormat == 0 ? floatAt(registers, 0, order) : std::nullopt;
            const auto steps = unit.readFormat == 1 ? registerAt(registers, 1) : std::nullopt;
            if (!decimal && !steps)
                return failure("The registers of a reading hold no number.");
            // The cast to qint16 keeps temperatures below zero: 65436 is -100 and gives -10.0.
            return decimal ? *decimal : float(qint16(*steps) / tenths);
        });
}

Result<Reading> Type31::read(int chamber)
{
    const Unit &unit = m_units.at(chamber);
    beginTurn(chamber);
    // It stays empty for a chamber without a humidity register, and readAir() gets it in that
    // state.
    ReadValue readHumidity;
    if (unit.readHumidity >= leastUsedRegister)
        readHumidity = [&] { return readValue(chamber, unit.readHumidity); };
    return readAir(
        chamber, [&] { return readValue(chamber, unit.readTemperature); }, readHumidity);
}

Result<void> Type31::startUnlessRunning(int chamber)
{
    constexpr quint16 preambleAddress = 6840, preamble = 1713;
    constexpr auto beforeStart = 2s;
    const Unit &unit = m_units.at(chamber);
    // Without both addresses the state can't be asked or the start can't be sent. That counts as
    // success, so the set point is still written to a chamber that is started by other means.
    if (unit.start.address == 0 || unit.run.address == 0)
        return {};
    const auto registers = ask(chamber, {.unit = unit.unitId, .first = unit.run.address, .count = 2});
    if (!registers)
        return failure(registers.error());
    const auto state = registerAt(*registers, 0);
    if (!state)
        return failure("The chamber doesn't say whether it runs.");
    // Only the low byte of the state is compared, so 0x0101 matches a run value of 1.
    if (quint8(*state) == unit.run.value)
        return {};
    std::ignore = write(chamber, preambleAddress, registerBytes(preamble)); // not every model knows it
    pause(beforeStart);
    return write(chamber, unit.start.address, registerBytes(unit.start.value));
}

Result<void> Type31::writeTemperature(int chamber, float celsius)
{
    const Unit &unit = m_units.at(chamber);
    if (unit.writeFormat == 0)
        return write(chamber, unit.setTemperature, floatBytes(celsius, order));
    // The steps must fit a signed register, so 3276.7 is the highest temperature. 25.5 is sent as
    // 255, and -10 as -100, which is 65436 on the wire.
    const auto steps = platform::roundTo<qint16>(celsius * tenths);
    return steps ? write(chamber, unit.setTemperature, registerBytes(quint16(*steps)))
                 : failure("The chamber can't take so high a temperature.");
}

Result<void> Type31::set(int chamber, const SetPoint &wanted)
{
    const Unit &unit = m_units.at(chamber);
    // Starting is always the first step, so that the values reach a chamber that runs. The steps
    // refer to this call's arguments and must be carried out before it returns.
    Steps steps{[&] { return startUnlessRunning(chamber); }};
    if (wanted.celsius && unit.setTemperature >= leastUsedRegister)
        steps.emplace_back([&] { return writeTemperature(chamber, *wanted.celsius); });
    if (wanted.humidity && unit.setHumidity >= leastUsedRegister) {
        steps.emplace_back(
            [&] { return write(chamber, unit.setHumidity, floatBytes(*wanted.humidity, order)); });
    }
    // A list with nothing but the start holds no value to write; then nothing is sent and the
    // chamber isn't started either.
    return steps.size() > 1 ? carryOut(chamber, steps) : Result<void>();
}

Result<void> Type31::stop(int chamber)
{
    beginTurn(chamber);
    const Spot &stop = m_units.at(chamber).stop;
    // A chamber without a stop address is left running, and the call still succeeds.
    return stop.address == 0 ? Result<void>() : write(chamber, stop.address, registerBytes(stop.value));
}

// With `AutoDetectLost` two lost chambers are enough: each restart notes them, until they are left alone.
bool Type31::decideToGiveUp(const Silence &silence)
{
    constexpr size_t lostOnes = 2;
    if (!m_dropsLost)
        return Driver::decideToGiveUp(silence);
    // One silent chamber among several isn't enough and isn't noted. Two of them, or a silence
    // that is whole, are noted before the driver gives up.
    if (!silence.isWhole && silence.chambers.size() < lostOnes)
        return false;
    noteLost(silence.chambers);
    return true;
}

// Compares the silence of now with the times that earlier restarts left in the file. Each
// chamber's entry tells since when it has been silent, and 0 means that it isn't known to be.
// `silent` must name at least one chamber, because its last element is looked at.
void Type31::noteLost(const std::vector<int> &silent)
{
    constexpr int patience = 2;                 // so many restarts are no proof
    // platform::now() counts in days, so five minutes are 5 / 1440, about 0.0035.
    constexpr double lostFor = 5.0 / (24 * 60); // days
    const QString general = "General_Settings", count = "ShutdownCount", lostAt = "Resp";
    const auto saved = changeSettings([&](platform::IniFile &ini) {
        const int restarts = std::min(ini.readInt(general, count, 0) + 1, 255);
        ini.writeInt(general, count, restarts);
        const double now = platform::now();
        for (const int number : chambers()) {
            const QString section = formats::chamberSection(number);
            const double noted = ini.readFloat(section, lostAt, 0);
            // One that was heard since the last restart is newly silent, or not at all.
            const double since = chamber(number).takeSignOfLife() ? 0 : noted;
            const bool isSilent = std::ranges::find(silent, number) != silent.end();
            // Only the last of the silent chambers can be found lost, so one restart switches off
            // one chamber at most, even if two have been silent for long enough.
            const bool isLost =
                restarts >= patience && since > 0 && now - since > lostFor && number == silent.back();
            if (isLost)
                ini.writeInt(section, u"Active", 0);
            // A new silence is stamped with the present time, and a known one keeps its first
            // stamp so that its length can grow. A chamber just switched off is stamped anew: if
            // someone activates it again, the five minutes count from here. The file is touched
            // only where the value changes.
            if (const double lost = isSilent && (since == 0 || isLost) ? now : since; lost != noted)
                ini.writeFloat(section, lostAt, lost);
        }
    });
    // A failed save gives just a status line; the driver gives up all the same.
    if (!saved)
        AddCommStatus(saved.error());
}

} // namespace

std::unique_ptr<Driver> makeType31(const Setup &setup)
{
    return std::make_unique<Type31>(setup);
}

} // namespace chamber
