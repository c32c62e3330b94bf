/*
 * Reads and sets one temperature per chamber as a float that spans two registers. The constructor
 * settles which registers those are, from fixed numbers or from the settings file, and keeps them
 * by chamber. read and set build their frames from them and pass these to askFor, which finds the
 * end of the reply and checks it. accept has to come before set, as it drops the humidity and
 * holds the temperature to its range.
 */
#include "chamber/core/modbus/rtu.h"
#include "chamber/drivers/stationdriver.h"
#include "formats/config/chambermaster.h"

// Types 26, 42 and 43: Modbus RTU frames over a TCP connection, for the temperature alone.
namespace chamber {
namespace {

using namespace modbus;
using namespace std::chrono_literals;

constexpr quint8 unit = 1;
// Address, function, error code and two bytes of checksum.
constexpr qsizetype exceptionSize = 5;
// The low half of the float comes first: 25 is 0x41C80000 and travels as the registers 0x0000 and
// 0x41C8.
constexpr auto order = FloatOrder::LowRegisterFirst;

// Each is the address of the first of two registers.
struct Registers {
    quint16 reading, setPoint;
};

class Binder final : public StationDriver
{
public:
    Binder(const Setup &setup, const Registers &usual, bool areSettings);

    Result<void> accept(int chamber, SetPoint &wanted) override;
    Result<Reading> read(int chamber) override;
    Result<void> set(int chamber, const SetPoint &wanted) override;

private:
    Result<QByteArray> askFor(int chamber, const QByteArray &request, qsizetype length);

    std::map<int, Registers> m_registers;
};

// A hexadecimal text, which may begin with "0x" or "$".
quint16 readRegister(TypeSettings &settings, const QString &section, const QString &key, quint16 fallback)
{
    const QString usual = QString("$%1").arg(fallback, 4, 16, QLatin1Char('0')).toUpper();
    QString digits = settings.file().readString(section, key, usual).trimmed().toUpper();
    // The text is in capitals by now, so "0x" is found as "0X".
    digits.remove(0, digits.startsWith("0X") ? 2 : digits.startsWith('$') ? 1 : 0);
    bool isNumber = false;
    // Nothing left after the prefix means register 0, while text that is no hexadecimal number or
    // exceeds 16 bits, such as "12345", gives the fallback.
    const quint16 value = digits.isEmpty() ? 0 : digits.toUShort(&isNumber, 16);
    const quint16 used = isNumber || digits.isEmpty() ? value : fallback;
    // Writes back the value in use, in one form: "0x40" becomes "$0040". An unreadable entry is
    // thus replaced by the fallback.
    settings.file().writeString(section, key, QString("$%1").arg(used, 4, 16, QLatin1Char('0')).toUpper());
    return used;
}

Binder::Binder(const Setup &setup, const Registers &usual, bool areSettings)
    : StationDriver(setup, {.betweenTurns = 3s, .endsWhenSilent = true}, {.pingsFirst = false, .port = 10001})
{
    for (const int chamber : chambers()) {
        readStation(setup.settings, chamber);
        // A reference into the map, so the values read below land there directly.
        Registers &registers = m_registers[chamber] = usual;
        if (!areSettings)
            continue;
        const QString section = formats::chamberSection(chamber);
        registers.reading = readRegister(setup.settings, section, "Read_Addr", usual.reading);
        registers.setPoint = readRegister(setup.settings, section, "Set_Addr", usual.setPoint);
    }
}

Result<void> Binder::accept(int, SetPoint &wanted)
{
    wanted.humidity.reset();
    return refuseBeyond(wanted.celsius, -100, 200, "A temperature outside -100 to 200 °C can't be set.");
}

Result<QByteArray> Binder::askFor(int chamber, const QByteArray &request, qsizetype length)
{
    const auto take = [length](QByteArray &arrived) {
        // A refusal is shorter than the reply hoped for; without this test the wait for the
        // missing bytes would go on until it failed. first must not be asked for more than has
        // arrived, hence the min.
        const bool isRefusal = isException(arrived.first(std::min(arrived.size(), exceptionSize)), unit);
        return ofLength(isRefusal ? exceptionSize : length)(arrived);
    };
    return exchange(chamber, request, take).and_then([&](const QByteArray &reply) {
        return rtuReply(reply, unit, length);
    });
}

Result<Reading> Binder::read(int chamber)
{
    // Address, function, byte count, four bytes of data and two of checksum make 9, with the data
    // from the fourth byte on.
    constexpr qsizetype replySize = 9, dataAt = 3;
    beginTurn(chamber);
    const auto reply =
        askFor(chamber, rtuRequest(unit, ReadHolding, m_registers.at(chamber).reading, 2), replySize);
    if (!reply)
        return failure(reply.error());
    const auto celsius = floatAt(QByteArrayView(*reply).sliced(dataAt), 0, order);
    if (!celsius)
        return failure("The chamber's reading is no number.");
    return Reading{.celsius = *celsius};
}

Result<void> Binder::set(int chamber, const SetPoint &wanted)
{
    constexpr qsizetype replySize = 8;
    // There must be a temperature in wanted, as it is taken without a test.
    const QByteArray data = floatBytes(*wanted.celsius, order);
    return askFor(chamber, rtuWrite(unit, m_registers.at(chamber).setPoint, data), replySize)
        .map([](const QByteArray &) {});
}

} // namespace

std::unique_ptr<Driver> makeType26(const Setup &setup)
{
    return std::make_unique<Binder>(setup, Registers{0x11A9, 0x1581}, false);
}

std::unique_ptr<Driver> makeType42(const Setup &setup)
{
    return std::make_unique<Binder>(setup, Registers{0x0040, 0x0343}, false);
}

// Starts from the same registers as type 42, but each chamber's section in the settings may name
// others.
std::unique_ptr<Driver> makeType43(const Setup &setup)
{
    return std::make_unique<Binder>(setup, Registers{0x0040, 0x0343}, true);
}

} // namespace chamber
