/*
 * Reads and drives chambers over Modbus TCP, one register at a time, with a signed 16-bit value
 * for the temperature. A read decides by its outcome how long the chamber is then left alone; a
 * set starts the chamber if needed and then sends the set point without waiting for an answer. The
 * unit ids and rest flags in m_units tie these together: the constructor creates the entries, and
 * the later lookups with at() rely on them.
 */
#include "chamber/drivers/stationdriver.h"
#include "formats/config/chambermaster.h"
#include "platform/texts/numbers.h"

// Temperature in tenths at fixed registers. The chamber answers within 100 ms or not at all, and needs a rest
// after a set point or a lost reply.
namespace chamber {
namespace {

using namespace modbus;
using namespace std::chrono_literals;

constexpr double tenths = 10;
enum Register : quint16 { ActualTemperature = 0, SetTemperature = 43, RunState = 47 };

class Type40 final : public StationDriver
{
public:
    explicit Type40(const Setup &setup);

    // The 30 s hold after a set and after a failed read; the next good read clears the flag and
    // brings back the 5 s given in the constructor.
    std::chrono::milliseconds betweenTurnsOf(int chamber) const override
    {
        return m_units.at(chamber).needsRest ? 30s : manners().betweenTurns;
    }
    Result<void> accept(int, SetPoint &wanted) override
    {
        wanted.humidity.reset();
        return {};
    }
    Result<Reading> read(int chamber) override;
    Result<void> set(int chamber, const SetPoint &wanted) override;
    Result<void> stop(int chamber) override
    {
        beginTurn(chamber);
        return write(chamber, RunState, 0);
    }

private:
    struct Unit {
        quint8 id = 0;
        bool needsRest = false;
    };

    Result<void> startUnlessRunning(int chamber);
    Result<quint16> readRegister(int chamber, Register address);
    Result<void> write(int chamber, Register address, quint16 value);
    Request writing(int chamber, Register address, quint16 value) const;

    std::map<int, Unit> m_units;
};

Type40::Type40(const Setup &setup)
    : StationDriver(setup, {.betweenTurns = 5s}, {.tick = 1s, .replyLimit = 100ms, .pingsFirst = false})
{
    for (const int chamber : chambers()) {
        readStation(setup.settings, chamber, 3000);
        m_units[chamber].id = setup.settings.number<quint8>(formats::chamberSection(chamber), "UnitID", 0);
    }
}

Result<quint16> Type40::readRegister(int chamber, Register address)
{
    const auto data = ask(chamber, {.unit = m_units.at(chamber).id, .first = address});
    if (!data)
        return failure(data.error());
    const auto value = registerAt(*data, 0);
    return value ? Result<quint16>(*value) : failure("The chamber answers without a value.");
}

Request Type40::writing(int chamber, Register address, quint16 value) const
{
    return {.unit = m_units.at(chamber).id,
            .function = WriteSeveral,
            .first = address,
            .data = registerBytes(value)};
}

Result<void> Type40::write(int chamber, Register address, quint16 value)
{
    return tell(chamber, writing(chamber, address, value));
}

Result<Reading> Type40::read(int chamber)
{
    beginTurn(chamber);
    const auto value = readRegister(chamber, ActualTemperature);
    // Assigned on success too, since this is what ends the rest that set asked for.
    m_units.at(chamber).needsRest = !value;
    if (!value)
        return failure(value.error());
    // The cast restores the sign: 65486 becomes -50, which is -5.0 degrees.
    return Reading{.celsius = float(qint16(*value) / tenths)};
}

Result<void> Type40::startUnlessRunning(int chamber)
{
    constexpr quint16 running = 3;
    const auto state = readRegister(chamber, RunState);
    if (!state)
        return failure(state.error());
    // Just the low byte tells the state, so 0x0103 counts as running as well as 3.
    return (*state & 0xFF) == running ? Result<void>() : write(chamber, RunState, 1);
}

Result<void> Type40::set(int chamber, const SetPoint &wanted)
{
    // Needs a temperature in wanted. With 23.5 this gives 235; -40 gives -400, which goes out as
    // 65136.
    const auto value = platform::roundTo<qint16>(*wanted.celsius * tenths);
    if (!value)
        return failure("The chamber can't take so high a temperature.");
    // Set before the steps run, so the chamber gets its rest even if one of them fails.
    m_units.at(chamber).needsRest = true;
    // The steps capture locals by reference and so must run before set returns.
    return carryOut(chamber, {[&] { return startUnlessRunning(chamber); },
                              [&] {
                                  // It counts as taken once it is sent.
                                  return linkTo(chamber).and_then([&](TcpLink *link) {
                                      return link->send(
                                          encode(writing(chamber, SetTemperature, quint16(*value)), newId()));
                                  });
                              }});
}

} // namespace

std::unique_ptr<Driver> makeType40(const Setup &setup)
{
    return std::make_unique<Type40>(setup);
}

} // namespace chamber
