#include "chamber/core/driver.h"
#include "chamber/core/modbus/tcp.h"
#include "formats/config/chambermaster.h"
#include "platform/datetime.h"
#include "platform/numbers.h"

// Any chamber that speaks Modbus TCP, with the register map that its settings give.
namespace chamber {
namespace {

using namespace modbus;
using namespace std::chrono_literals;

constexpr auto order = FloatOrder::LowRegisterFirst;
constexpr quint16 leastUsedRegister = 2; // below it a value is not written or read
constexpr auto betweenRequests = 1s;

struct Spot {
    quint16 address = 0, value = 0;
};

struct Unit {
    int number = 0;
    QString address;
    quint16 port = 502;
    bool isActive = true;
    int readFormat = 0, writeFormat = 0; // 0: floats, 1: tenths
    quint16 readTemperature = 0, readHumidity = 0, setTemperature = 0, setHumidity = 0;
    Spot start, run, stop;
    quint8 unitId = 0;
    TcpLink *link = nullptr;
};

class Type31 final : public Driver
{
public:
    explicit Type31(const Setup &setup);

    bool serves(int chamber) const override;
    QString lineOf(int chamber) const override;
    Result<void> accept(int chamber, SetPoint &wanted) override;
    Result<Reading> read(int chamber) override;
    Result<void> set(int chamber, const SetPoint &wanted) override;
    Result<void> stop(int chamber) override;
    bool givesUp(const Silence &silence) override;

private:
    void readUnit(TypeSettings &settings, int chamber);
    Result<QByteArray> ask(Unit &unit, const Request &request);
    Result<QByteArray> write(Unit &unit, quint16 address, const QByteArray &data);
    Result<std::optional<float>> readValue(Unit &unit, quint16 address);
    Result<void> startUnlessRunning(Unit &unit);
    void noteLost(const std::vector<int> &chambers);

    TcpLinks m_links;
    std::map<int, Unit> m_units;
    bool m_dropsLost = false;
};

Type31::Type31(const Setup &setup)
    : Driver(setup, {.betweenTurns = 21s, .endsWhenSilent = true}), m_links(sharedWire())
{
    m_dropsLost = setup.settings.number("General_Settings", "AutoDetectLost", 0) == 1;
    setup.settings.number("General_Settings", "ShutdownCount", 0);
    for (const int chamber : chambers())
        readUnit(setup.settings, chamber);
}

void Type31::readUnit(TypeSettings &settings, int chamber)
{
    const QString section = formats::chamberSection(chamber);
    const auto word = [&](const QString &key, quint16 fallback = 0) {
        return settings.number<quint16>(section, key, fallback);
    };
    const auto spot = [&](const QString &name) {
        return Spot{word(name + "ChamberAddr"), word(name + "ChamberValue")};
    };
    Unit &unit = m_units[chamber];
    unit.address = settings.address(section, "IP_Address", configuration().defaultAddressOf(chamber));
    unit.port = word("Port", 502);
    unit.number = chamber;
    unit.link = m_links.to(unit.address, unit.port);
    unit.isActive = settings.number(section, "Active", 1) == 1;
    const int offset = settings.number(section, "ReadAddrOffset", 1);
    const auto readAddress = [&](const QString &key, int fallback) {
        const int address = std::clamp(settings.number(section, key, fallback) + offset, 0, 0xFFFF);
        settings.file().writeInt(section, key, std::max(0, address - offset));
        return quint16(address);
    };
    unit.readFormat = settings.number(section, "ReadFormat", 0);
    unit.writeFormat = settings.number(section, "WriteFormat", 0, 0, 1);
    unit.readTemperature = readAddress("ReadTempAddr", 360);
    unit.readHumidity = readAddress("ReadHumAddr", -1);
    unit.setTemperature = word("SetTempAddr", 2160);
    unit.setHumidity = word("SetHumAddr");
    unit.start = spot("Start");
    unit.run = spot("Run");
    unit.stop = spot("Stop");
    unit.unitId = settings.number<quint8>(section, "UnitID", 0);
}

bool Type31::serves(int chamber) const
{
    const Unit &unit = m_units.at(chamber);
    return unit.isActive && !unit.address.isEmpty();
}

QString Type31::lineOf(int chamber) const
{
    return m_units.at(chamber).address;
}

Result<void> Type31::accept(int, SetPoint &wanted)
{
    constexpr float mostHumidity = 200;
    if (!wanted.humidity || *wanted.humidity <= mostHumidity)
        return {};
    wanted.humidity.reset();
    return failure("A humidity above 200 %RH can't be set.");
}

Result<QByteArray> Type31::ask(Unit &unit, const Request &request)
{
    pause(betweenRequests);
    const auto answer = unit.link->connect(unit.address, unit.port).and_then([&] {
        return modbus::ask(*unit.link, request);
    });
    if (unit.link->isConnected()) // a refusal is a sign of life too
        chamber(unit.number).noteReply();
    return answer;
}

Result<QByteArray> Type31::write(Unit &unit, quint16 address, const QByteArray &data)
{
    return ask(unit, {.unit = unit.unitId,
                      .function = WriteSeveral,
                      .first = address,
                      .count = quint16(data.size() / qsizetype(sizeof(quint16))),
                      .data = data});
}

Result<std::optional<float>> Type31::readValue(Unit &unit, quint16 address)
{
    constexpr float tenths = 10;
    return ask(unit, {.unit = unit.unitId, .first = address, .count = 2})
        .map([&](const QByteArray &registers) -> std::optional<float> {
            if (unit.readFormat == 0)
                return floatAt(registers, 0, order);
            const auto value = registerAt(registers, 1);
            return value && unit.readFormat == 1 ? std::optional(float(qint16(*value)) / tenths)
                                                 : std::nullopt;
        });
}

Result<Reading> Type31::read(int chamber)
{
    Unit &unit = m_units.at(chamber);
    unit.link->close(); // each turn has a connection of its own
    const auto celsius = readValue(unit, unit.readTemperature);
    if (!celsius)
        return failure(celsius.error());
    if (!*celsius)
        return failure("The temperature's registers hold no number.");
    Reading reading{.celsius = *celsius};
    if (unit.readHumidity >= leastUsedRegister) {
        const auto humidity = readValue(unit, unit.readHumidity);
        if (!humidity)
            return failure(humidity.error());
        reading.humidity = *humidity;
    }
    return reading;
}

Result<void> Type31::startUnlessRunning(Unit &unit)
{
    constexpr quint16 preambleAddress = 6840, preamble = 1713;
    constexpr auto beforeStart = 2s;
    if (unit.start.address == 0 || unit.run.address == 0)
        return {};
    const auto state = ask(unit, {.unit = unit.unitId, .first = unit.run.address, .count = 2});
    if (!state)
        return failure(state.error());
    if ((registerAt(*state, 0).value_or(0) & 0xFF) == unit.run.value)
        return {};
    std::ignore = write(unit, preambleAddress, registerBytes(preamble)); // not every model knows it
    pause(beforeStart);
    return write(unit, unit.start.address, registerBytes(unit.start.value)).map([](const QByteArray &) {});
}

Result<void> Type31::set(int chamber, const SetPoint &wanted)
{
    Unit &unit = m_units.at(chamber);
    const bool writesTemperature = wanted.celsius && unit.setTemperature >= leastUsedRegister;
    const bool writesHumidity = wanted.humidity && unit.setHumidity >= leastUsedRegister;
    if (!writesTemperature && !writesHumidity)
        return {};
    if (const auto started = startUnlessRunning(unit); !started)
        return started;
    if (writesTemperature) {
        constexpr double tenths = 10;
        const auto tenth = platform::roundTo<qint16>(*wanted.celsius * tenths);
        const QByteArray data = unit.writeFormat == 0 ? floatBytes(*wanted.celsius, order)
                                                      : registerBytes(quint16(tenth.value_or(0)));
        if (unit.writeFormat != 0 && !tenth)
            return failure("The chamber can't take so high a temperature.");
        if (const auto taken = write(unit, unit.setTemperature, data); !taken)
            return failure(taken.error());
    }
    if (writesHumidity) {
        if (const auto taken = write(unit, unit.setHumidity, floatBytes(*wanted.humidity, order)); !taken)
            return failure(taken.error());
    }
    return {};
}

Result<void> Type31::stop(int chamber)
{
    Unit &unit = m_units.at(chamber);
    if (unit.stop.address == 0)
        return {};
    return write(unit, unit.stop.address, registerBytes(unit.stop.value)).map([](const QByteArray &) {});
}

// With `AutoDetectLost` two lost chambers are enough: each restart notes them, until they are left alone.
bool Type31::givesUp(const Silence &silence)
{
    constexpr size_t lostOnes = 2;
    if (!m_dropsLost)
        return Driver::givesUp(silence);
    if (!silence.isWhole && silence.chambers.size() < lostOnes)
        return false;
    noteLost(silence.chambers);
    return true;
}

void Type31::noteLost(const std::vector<int> &chambers)
{
    constexpr int patience = 2;                 // so many restarts are no proof
    constexpr double lostFor = 5.0 / (24 * 60); // days
    const QString general = "General_Settings", count = "ShutdownCount", lostAt = "Resp";
    const auto noted = changeSettings([&](platform::IniFile &ini) {
        const int restarts = std::min(ini.readInt(general, count, 0) + 1, 255);
        ini.writeInt(general, count, restarts);
        const double now = platform::now();
        for (const int chamber : chambers) {
            const QString section = formats::chamberSection(chamber);
            const double since = ini.readFloat(section, lostAt, 0);
            const bool isLost = restarts >= patience && since > 0 && now - since > lostFor;
            if (isLost && chamber == chambers.back())
                ini.writeInt(section, u"Active", 0);
            ini.writeFloat(section, lostAt, since > 0 && !isLost ? since : now);
        }
    });
    if (!noted)
        AddCommStatus(noted.error());
}

} // namespace

std::unique_ptr<Driver> makeType31(const Setup &setup)
{
    return std::make_unique<Type31>(setup);
}

} // namespace chamber
