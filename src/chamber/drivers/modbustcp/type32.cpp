/*
 * Reads the temperature of chambers over Modbus TCP, writes their set point and loads them with a
 * list of parameters. read() makes the connection, configures a chamber that this driver object
 * hasn't configured yet, and then fetches the temperature and the set point that the chamber
 * holds. set() neither connects nor configures, so it depends on an earlier read(). What has been
 * configured is remembered only in memory, so a new driver object does it again.
 */
#include "chamber/drivers/stationdriver.h"
#include "formats/config/chambermaster.h"

#include <variant>

// Our own chambers of the second version. Each is configured once, and again after its settings have changed.
namespace chamber {
namespace {

using namespace modbus;
using namespace std::chrono_literals;

// heldTemperature comes to 2641, one above the register that set() writes, and is only read.
constexpr quint16 readTemperature = 361, setTemperature = 2640, heldTemperature = setTemperature + 1;

struct Parameter {
    quint16 address = 0;
    // The type held here decides how write() sends the value: a quint16 fills one register, a
    // float two. A whole number meant as a float must therefore be stored as one, as with 5000 for
    // register 1880.
    std::variant<quint16, float> value;
};

class Type32 final : public StationDriver
{
public:
    explicit Type32(const Setup &setup);

    Result<void> accept(int, SetPoint &wanted) override
    {
        // A wish for humidity is dropped without an error.
        wanted.humidity.reset();
        return {};
    }
    Result<Reading> read(int chamber) override;
    Result<void> set(int chamber, const SetPoint &wanted) override;

private:
    struct Unit {
        quint8 id = 0;
        bool isConfigured = false;
    };

    static std::vector<Parameter> readParameters(TypeSettings &settings);
    Result<float> readFloat(int chamber, quint16 address);
    Result<void> write(int chamber, const Parameter &parameter);
    void configure(int chamber);

    std::vector<Parameter> m_parameters;
    std::map<int, Unit> m_units;
};

Type32::Type32(const Setup &setup)
    : StationDriver(setup, {.betweenTurns = 3s}, {.tick = 0s, .replyLimit = 1s, .pingsFirst = false}),
      m_parameters(readParameters(setup.settings))
{
    for (const int chamber : chambers()) {
        readStation(setup.settings, chamber, 502);
        m_units[chamber].id = setup.settings.number<quint8>(formats::chamberSection(chamber), "UnitID", 0);
    }
}

// In the order in which the chamber must get them.
std::vector<Parameter> Type32::readParameters(TypeSettings &settings)
{
    const auto value = [&](const QString &key, double fallback) {
        return float(settings.decimal("General_Settings", key, fallback));
    };
    const auto word = [](quint16 address, quint16 number) { return Parameter{address, number}; };
    const auto decimal = [](quint16 address, float number) { return Parameter{address, number}; };
    // Don't sort this list or merge entries of the same address: register 368 gets 113 and then 2,
    // and 2974 gets 106 here and another value at the end of configure().
    return {word(2974, 106),
            word(2308, 15),
            word(2970, 15),
            word(368, 113),
            word(368, 2),
            word(398, 94),
            word(882, 103),
            word(1002, 34),
            word(2360, 10),
            word(2364, 71),
            word(2366, 71),
            word(2400, 59),
            decimal(2370, value("PHeat", 8)),
            decimal(2372, value("PCool", 8)),
            decimal(2374, value("Integral", 145)),
            decimal(2376, value("Derivative", 11)),
            decimal(2378, value("DeadBand", 0.8)),
            decimal(1018, value("MaxOutputHeat", 100)),
            decimal(1048, value("MaxOutputCool", 100)),
            word(1908, 76),
            word(1912, 142),
            word(1888, 66),
            decimal(1880, 5000),
            decimal(1882, -1000),
            word(1008, 36),
            word(1038, 20),
            word(1068, 62),
            word(1098, 62),
            decimal(2644, -21),
            decimal(2646, 101)};
}

Result<float> Type32::readFloat(int chamber, quint16 address)
{
    const auto data = ask(chamber, {.unit = m_units.at(chamber).id, .first = address, .count = 2});
    if (!data)
        return failure(data.error());
    const auto value = floatAt(*data, 0, FloatOrder::HighRegisterFirst);
    return value ? Result<float>(*value) : failure("The chamber's reading is no number.");
}

Result<void> Type32::write(int chamber, const Parameter &parameter)
{
    Request request{.unit = m_units.at(chamber).id, .first = parameter.address};
    if (const auto *word = std::get_if<quint16>(&parameter.value)) {
        request.function = WriteOne;
        // Modbus carries the value of a single register in the place where other requests have
        // their count, and no data follows.
        request.count = *word;
    } else {
        request.function = WriteSeveral;
        request.count = 2;
        request.data = floatBytes(std::get<float>(parameter.value), FloatOrder::LowRegisterFirst);
    }
    return tell(chamber, request);
}

void Type32::configure(int chamber)
{
    // Closes the configuration: the register that got 106 at the start gets 59, but only if the
    // chamber was reachable through the whole list.
    constexpr Parameter last{2974, quint16(59)};
    int refusals = 0;
    const auto isReached = [&](const Parameter &parameter) {
        const bool isTaken = write(chamber, parameter).has_value();
        refusals += !isTaken;
        // A refused parameter is counted and the next one is tried, as long as the chamber can be
        // reached. Once it can't, the result is false and all_of() sends nothing more.
        return isTaken || isReachable(chamber);
    };
    // Set before the first write, so that a chamber that falls silent midway isn't configured
    // again at every read.
    m_units.at(chamber).isConfigured = true;
    bool isWhole = std::ranges::all_of(m_parameters, isReached);
    pause(100ms);
    isWhole = isWhole && isReached(last);
    // Silence is reported ahead of refusals, since a write that failed through silence was counted
    // as a refusal as well.
    if (!isWhole) {
        AddCommStatus(
            QString("Chamber %1 fell silent while it was configured. Save EVType32.ini to try again.")
                .arg(chamber));
    } else if (refusals > 0) {
        AddCommStatus(QString("Chamber %1 refuses %2 of its settings.").arg(chamber).arg(refusals));
    }
}

Result<Reading> Type32::read(int chamber)
{
    beginTurn(chamber);
    // The connection must stand before configure(), which is tried just once: without it that try
    // would be used up on a chamber that can't be reached.
    if (const auto connected = linkTo(chamber); !connected)
        return failure(connected.error());
    if (!m_units.at(chamber).isConfigured)
        configure(chamber);
    const auto celsius = readFloat(chamber, readTemperature);
    if (!celsius)
        return failure(celsius.error());
    // The held set point is only for display. If it can't be read, the temperature is still
    // returned.
    if (const auto held = readFloat(chamber, heldTemperature))
        this->chamber(chamber).showHeld(*held);
    return Reading{.celsius = *celsius};
}

Result<void> Type32::set(int chamber, const SetPoint &wanted)
{
    if (!isReachable(chamber)) // it fell silent in this very turn
        return failure(QString("Chamber %1 gets its set point when it answers.").arg(chamber));
    pause(1s);
    // celsius is a float, so the set point takes the way of two registers in write(). It must hold
    // a value by now, as it isn't tested here.
    return write(chamber, {setTemperature, *wanted.celsius});
}

} // namespace

std::unique_ptr<Driver> makeType32(const Setup &setup)
{
    return std::make_unique<Type32>(setup);
}

} // namespace chamber
