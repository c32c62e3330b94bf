/*
 * Polls, sets, starts and stops chambers over Modbus TCP, with one class for two kinds of chamber
 * whose differences sit in a Dialect. The dialect gives defaults, the settings file overrides them
 * for each chamber, and the resulting Registers steer the requests that follow. A set point passes
 * through accept, which bounds it and refuses quantities without a register, and then through set,
 * which builds a list of steps: start if needed, temperature, humidity. The runs flag links the
 * methods: readState and command update it, and read can report it as the inputs of a reading.
 */
#include "chamber/drivers/stationdriver.h"
#include "formats/config/chambermaster.h"

// Types 51 and 65: temperature and humidity as floats, and registers that start and stop the chamber.
namespace chamber {
namespace {

using namespace modbus;
using namespace std::chrono_literals;

constexpr quint16 leastUsedRegister = 2; // below it a set point is not written

struct Dialect {
    Driver::Manners manners;
    std::chrono::milliseconds tick;
    bool keepsConnection;
    // Humidity has no such choice: it is read and written with the low register first in both
    // dialects.
    FloatOrder temperatureOrder;
    Function command;        // that starts and stops the chamber
    bool startsFromAnyState; // but running
    // Defaults for entries missing from the settings file. Start and stop share an address by
    // default and differ in the value written there.
    quint16 readTemperature, readHumidity, setTemperature, startAndStop, startValue, stopValue;
    bool raisesAddresses; // in the file, to the defaults
    bool tellsState;      // as its inputs: whether it runs
};

// The start and stop values are character codes, 63 and 62, the same signs that readState looks
// for in a separate state register.
const Dialect f4t{.manners = {.betweenTurns = 2s, .endsWhenSilent = true, .stopsAtMinus99 = true},
                  .tick = 500ms,
                  .keepsConnection = false,
                  .temperatureOrder = FloatOrder::LowRegisterFirst,
                  .command = WriteSeveral,
                  .startsFromAnyState = false,
                  .readTemperature = 2820,
                  .readHumidity = 0xFFFF,
                  .setTemperature = 2782,
                  .startAndStop = 16594,
                  .startValue = '?',
                  .stopValue = '>',
                  .raisesAddresses = false,
                  .tellsState = true};

// Without a state register of its own, a chamber of this kind is also started from a value that is
// neither 6 nor 8. Its readings carry no running state, because tellsState is false.
const Dialect type65{.manners = {.betweenTurns = 4s, .stopsAtMinus99 = true, .rereadsSettings = false},
                     .tick = 1s,
                     .keepsConnection = true,
                     .temperatureOrder = FloatOrder::HighRegisterFirst,
                     .command = WriteOne,
                     .startsFromAnyState = true,
                     .readTemperature = 528,
                     .readHumidity = 0,
                     .setTemperature = 738,
                     .startAndStop = 576,
                     .startValue = 6,
                     .stopValue = 8,
                     .raisesAddresses = true,
                     .tellsState = false};

enum class State { Running, Stopped, Other };

class StartableStation final : public StationDriver
{
public:
    StartableStation(const Setup &setup, const Dialect &dialect);

    std::chrono::milliseconds betweenTurnsOf(int chamber) const override
    {
        return m_registers.at(chamber).ticks * m_dialect.tick;
    }
    Result<void> accept(int chamber, SetPoint &wanted) override;
    Result<Reading> read(int chamber) override;
    Result<void> set(int chamber, const SetPoint &wanted) override;
    Result<void> stop(int chamber) override;

private:
    struct Command {
        quint16 address = 0, value = 0;
    };
    struct Registers {
        // A state address of 0 means that there is none; readState then asks the start address
        // instead.
        quint16 readTemperature = 0, readHumidity = 0, setTemperature = 0, setHumidity = 0, state = 0;
        Command start, stop;
        int ticks = 0;
        bool runs = false; // as last heard
    };

    Registers readRegisters(TypeSettings &settings, int chamber) const;
    Result<float> readFloat(int chamber, quint16 address, FloatOrder order);
    Result<State> readState(int chamber);
    Result<void> command(int chamber, const Command &command, const QString &what);
    Result<void> write(int chamber, const QString &quantity, quint16 address, float value, FloatOrder order);

    // A reference, so the dialect must outlive the driver; f4t and type65 do, as constants of the
    // namespace.
    const Dialect &m_dialect;
    std::map<int, Registers> m_registers;
};

StartableStation::StartableStation(const Setup &setup, const Dialect &dialect)
    : StationDriver(setup, dialect.manners,
                    {.tick = dialect.tick, .keepsConnection = dialect.keepsConnection}),
      m_dialect(dialect)
{
    for (const int number : chambers()) {
        readStation(setup.settings, number, 502);
        Registers &registers = m_registers[number] = readRegisters(setup.settings, number);
        // The flag starts from the inputs of the last reading held for the chamber, which is where
        // read puts it. Without such a reading it is false until readState or command learns more.
        const auto last = chamber(number).status(Clock::now(), Clock::duration::max()).reading;
        registers.runs = last && last->inputs != 0;
    }
}

StartableStation::Registers StartableStation::readRegisters(TypeSettings &settings, int chamber) const
{
    const QString section = formats::chamberSection(chamber);
    const auto word = [&](const QString &key, quint16 fallback) {
        return settings.number<quint16>(section, key, fallback);
    };
    const auto address = [&](const QString &key, quint16 fallback) {
        const quint16 value = word(key, fallback);
        // The larger of entry and default goes to the file, while the driver goes on with the
        // entry as read: 100 against a default of 528 is saved as 528 and used as 100.
        if (m_dialect.raisesAddresses)
            settings.file().writeInt(section, key, std::max(value, fallback));
        return value;
    };
    Registers registers;
    registers.readTemperature = address("ReadTempAddr", m_dialect.readTemperature);
    registers.readHumidity = word("ReadHumAddr", m_dialect.readHumidity);
    registers.setTemperature = address("SetTempAddr", m_dialect.setTemperature);
    registers.setHumidity = word("SetHumAddr", 0);
    registers.start.address = word("StartChamberAddr", m_dialect.startAndStop);
    registers.start.value = word("StartChamberValue", m_dialect.startValue);
    registers.stop.address = word("StopChamberAddr", m_dialect.startAndStop);
    registers.stop.value = word("StopChamberValue", m_dialect.stopValue);
    registers.ticks = readTicks(settings, chamber);
    registers.state = quint16(settings.file().readInt(section, u"ChamberStateAddr", 0));
    return registers;
}

Result<void> StartableStation::accept(int chamber, SetPoint &wanted)
{
    logDetail("MainEVU initiated Check Chamber, Set Temp");
    keepWithin(wanted.celsius, {-68, "Out of range: Setpoint corrected to minimum temperature of -68C"},
               {175, "Out of range: Setpoint corrected to maximum temperature of 175C"});
    keepWithin(wanted.humidity, {10, "Out of range: Setpoint corrected to minimum of 10%RH"},
               {95, "Out of range: Setpoint corrected to maximum of 95%RH"});

    const Registers &registers = m_registers.at(chamber);
    // Copied after the limits are applied, so that a corrected value alone is no failure; only a
    // quantity dropped below makes the comparison fail.
    const SetPoint asked = wanted;
    if (registers.setTemperature < leastUsedRegister)
        wanted.celsius.reset();
    // SetHumAddr defaults to 0, so a wanted humidity is refused until the file names a register
    // from 2 up.
    if (registers.setHumidity < leastUsedRegister)
        wanted.humidity.reset();
    if (wanted.celsius == asked.celsius && wanted.humidity == asked.humidity)
        return {};
    return failure(QString("EVType%1.ini names no register of chamber %2 for this set point.")
                       .arg(configuration().type)
                       .arg(chamber));
}

Result<float> StartableStation::readFloat(int chamber, quint16 address, FloatOrder order)
{
    const auto data = ask(chamber, {.unit = quint8(chamber), .first = address, .count = 2});
    if (!data)
        return failure(data.error());
    const auto value = floatAt(*data, 0, order);
    return value ? Result<float>(*value) : failure("The chamber's reading is no number.");
}

Result<Reading> StartableStation::read(int chamber)
{
    beginTurn(chamber);
    const Registers &registers = m_registers.at(chamber);
    ReadValue readHumidity;
    // With no register for humidity the function stays empty, and readAir gets no way to ask for
    // one.
    if (registers.readHumidity == 0) {
        logOf(chamber, "Humidity reads: N/A");
    } else {
        readHumidity = [&] {
            return readFloat(chamber, registers.readHumidity, FloatOrder::LowRegisterFirst);
        };
    }
    const auto readCelsius = [&] {
        return readFloat(chamber, registers.readTemperature, m_dialect.temperatureOrder);
    };
    return readAir(chamber, readCelsius, readHumidity).map([&](Reading reading) {
        // Taken from the flag without asking the chamber, so it is no newer than the last
        // readState or command.
        reading.inputs = m_dialect.tellsState && registers.runs;
        return reading;
    });
}

Result<State> StartableStation::readState(int chamber)
{
    constexpr quint16 runningSign = '?', stoppedSign = '>';
    Registers &registers = m_registers.at(chamber);
    const bool hasOwnState = registers.state != 0;
    const quint16 address = hasOwnState ? registers.state : registers.start.address;
    const auto data = ask(chamber, {.unit = quint8(chamber), .first = address, .count = 2});
    if (!data)
        return failure(data.error());
    // An answer without a register counts as 0, and the high byte is ignored: 0x013F gives 63, the
    // running sign.
    const int state = registerAt(*data, 0).value_or(0) & 0xFF;
    if (state == (hasOwnState ? runningSign : registers.start.value)) {
        registers.runs = true;
        return State::Running;
    }
    // An unclear state leaves the runs flag as it was.
    if (state != (hasOwnState ? stoppedSign : registers.stop.value))
        return State::Other;
    registers.runs = false;
    return State::Stopped;
}

Result<void> StartableStation::command(int chamber, const Command &command, const QString &what)
{
    // 0 in either field means that it isn't configured, so nothing is sent.
    if (command.address == 0 || command.value == 0) {
        return failure(
            QString("Cannot %1 chamber: %2ChamberAddr and/or %2ChamberValue missing from EVType%3.ini")
                .arg(what.toLower(), what)
                .arg(configuration().type));
    }
    logDetail(QString("     %1 Chamber %2").arg(what == u"Start" ? "Starting" : "Stopping").arg(chamber));
    Request request{.unit = quint8(chamber), .function = m_dialect.command, .first = command.address};
    // Writing a single register has no quantity in its frame; the value stands in its place, hence
    // in count.
    if (m_dialect.command == WriteOne)
        request.count = command.value;
    else
        request.data = registerBytes(command.value);
    // The text decides the flag, so callers must pass exactly "Start" for a start. A failed
    // command leaves the flag alone.
    return tell(chamber, request).map([&] { m_registers.at(chamber).runs = what == u"Start"; });
}

Result<void> StartableStation::write(int chamber, const QString &quantity, quint16 address, float value,
                                     FloatOrder order)
{
    return sendSetPoint(chamber, quantity, value, address, [&] {
        return tell(chamber, {.unit = quint8(chamber),
                              .function = WriteSeveral,
                              .first = address,
                              .count = 2,
                              .data = floatBytes(value, order)});
    });
}

Result<void> StartableStation::set(int chamber, const SetPoint &wanted)
{
    const Registers &registers = m_registers.at(chamber);
    Steps steps;
    if (registers.start.address != 0) {
        const auto state = readState(chamber);
        // An unreachable chamber ends the set here. If it is reachable but its state can't be
        // read, the error becomes the first step and is left to carryOut.
        if (!state && !isReachable(chamber))
            return failure(state.error());
        // With a state register of its own, an unclear answer is refused in both dialects. Without
        // one, type65 goes on: a 7, neither 6 nor 8, leads to a start.
        if (state == State::Other && (registers.state != 0 || !m_dialect.startsFromAnyState))
            return failure("The chamber doesn't say whether it runs.");
        logOf(chamber, state == State::Running ? "is running." : "needs to start.");
        // The state ends with this block but the steps run later, so the error is copied into its
        // step.
        if (!state)
            steps.emplace_back([error = state.error()]() -> Result<void> { return failure(error); });
        else if (*state != State::Running)
            steps.emplace_back([&] { return command(chamber, registers.start, "Start"); });
    }
    if (wanted.celsius) {
        steps.emplace_back([&] {
            return write(chamber, "Temperature", registers.setTemperature, *wanted.celsius,
                         m_dialect.temperatureOrder);
        });
    }
    if (wanted.humidity) {
        steps.emplace_back([&] {
            return write(chamber, "Humidity", registers.setHumidity, *wanted.humidity,
                         FloatOrder::LowRegisterFirst);
        });
    }
    return carryOut(chamber, steps);
}

Result<void> StartableStation::stop(int chamber)
{
    logDetail("MainEVU initiated check to Stop Chamber");
    beginTurn(chamber);
    const Registers &registers = m_registers.at(chamber);
    // Only a clear Stopped spares the command: an unclear state or a failed query still leads to a
    // stop.
    if (registers.start.address != 0 && readState(chamber) == State::Stopped) {
        logOf(chamber, "is stopped.");
        return {};
    }
    return command(chamber, registers.stop, "Stop");
}

} // namespace

std::unique_ptr<Driver> makeType51(const Setup &setup)
{
    return std::make_unique<StartableStation>(setup, f4t);
}

std::unique_ptr<Driver> makeType65(const Setup &setup)
{
    return std::make_unique<StartableStation>(setup, type65);
}

} // namespace chamber
