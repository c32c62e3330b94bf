/*
 * Each read is one turn of a chamber's state machine: a probe decides whether it answers, an
 * unready one gets its settings, and a ready one has its temperature read before it runs, defrosts
 * or waits for the fan. What a turn needs from earlier ones lies in one Unit per chamber, kept in
 * the host's memory so that a new driver object goes on where the last one stopped. Register
 * addresses depend on the data map found by configure(), so set() refuses until that has run.
 */
#include "chamber/drivers/mainlink/ezzone.h"
#include "chamber/drivers/mainlink/type22/fanwatch.h"
#include "chamber/drivers/mainlink/type22/setup.h"
#include "chamber/drivers/mainlink/type22/smoothing.h"
#include "formats/config/chambermaster.h"
#include "platform/files/files.h"
#include "platform/time/datetime.h"

// Temperature chambers of which the driver takes charge: it sets up their controllers, defrosts them, and
// switches off one whose fan is stuck.
namespace chamber {
namespace {

using namespace type22;
using namespace std::chrono_literals;

constexpr auto leastInterval = 5000ms;
constexpr quint16 outputOn = 6, outputOff = 62;

// Configure leads to Running, and a defrost goes from Running through Defrosting and
// FanRestartDelay back to it. A failed probe leads from any state to NoCommunication, and the next
// answer to Configure, so a defrost broken off by silence isn't resumed.
enum class State { Configure, Running, Defrosting, FanRestartDelay, NoCommunication };

class Type22 final : public WithoutHumidity<EzZoneDriver>
{
public:
    explicit Type22(const Setup &setup);

    std::chrono::milliseconds betweenTurnsOf(int) const override { return m_interval; }
    Result<Reading> read(int chamber) override;
    Result<void> set(int chamber, const SetPoint &wanted) override;
    void operate(int chamber, const QString &command) override;

private:
    struct Unit {
        State state = State::Configure;
        DataMap map = DataMap::First; // once it is set up
        bool hasNewSettings = false;  // that it must still be given
        int failCount = 0;            // turns without an answer
        Smoothing smoothing;
        float setPoint = 25; // that the chamber had in the turn before
        std::optional<float> reported;

        Clock::time_point warmAt = Clock::now(); // the last time, or the end of a defrost
        Clock::time_point stepBegan;
        int defrostStep = 0;
        bool isDefrostForced = false;

        FanWatch fan;
    };
    using Units = std::map<int, Unit>;

    bool hasPassed(Clock::time_point since, std::chrono::milliseconds time) const
    {
        return Clock::now() - since > host().hurried(time);
    }
    template<typename Ask>
    auto persist(int attempts, const Ask &ask) const;

    bool probe(int chamber, Unit &unit);
    Result<Reading> serve(int chamber, Unit &unit);
    Result<void> writeSetting(int chamber, quint16 address, double value, bool isFloat);
    bool configure(int chamber, Unit &unit);
    void switchOutput(int chamber, const Unit &unit, int output, bool on);
    void pulseGas(int chamber, const Unit &unit);

    Result<Reading> readAir(int chamber, Unit &unit);
    void ResetStuckFan(int chamber, Unit &unit);

    void run(int chamber, Unit &unit);
    void startDefrost(int chamber, Unit &unit);
    void defrost(int chamber, Unit &unit);
    void endFanDelay(int chamber, Unit &unit);

    Settings m_settings;
    std::chrono::milliseconds m_interval{};
    std::map<int, bool> m_typeOfChamber;
    std::shared_ptr<Units> m_units; // a defrost or a stuck fan outlives a change of the settings
};

Type22::Type22(const Setup &setup)
    : WithoutHumidity(setup, {.betweenTurns = leastInterval, .mostChambers = mostChambers}),
      m_settings(readSettings(setup.settings)),
      m_units(host().memory<Units>())
{
    for (const int chamber : chambers()) {
        m_typeOfChamber[chamber] =
            setup.settings.number(formats::chamberSection(chamber), "TypeOfChamber", 1) != 0;
        const auto [known, isNew] = m_units->try_emplace(chamber);
        known->second.hasNewSettings = !isNew;
    }
    // The whole range counts, with its gaps: chambers 1 to 30 give 30 * 190 ms = 5700 ms, while 1
    // to 20 give 3800 ms and so the least interval of 5000 ms.
    constexpr auto each = 190ms;
    m_interval = std::max(leastInterval, each * (range().last - range().first + 1));
}

// Only so long that a chamber which falls silent doesn't hold up the others for minutes.
template<typename Ask>
auto Type22::persist(int attempts, const Ask &ask) const
{
    const auto end = Clock::now() + 10s;
    auto outcome = ask();
    // The time is looked at only between attempts, so one under way isn't cut short.
    while (!outcome && --attempts > 0 && !ends() && Clock::now() < end)
        outcome = ask();
    return outcome;
}

// A silent chamber is left alone most of the time.
bool Type22::probe(int chamber, Unit &unit)
{
    // In a long silence the count runs from 0 to 60 and starts again. The chamber is asked at 0 to
    // 3 and at 60, and left alone at 4 to 59, so only 5 of 61 turns cost a wait.
    constexpr int firstRest = 4, lastRest = 59;
    constexpr quint16 anyRegister = 4;
    const bool rests =
        unit.state == State::NoCommunication && unit.failCount >= firstRest && unit.failCount <= lastRest;
    if (!rests && askWord(chamber, anyRegister)) {
        unit.failCount = 0;
        return true;
    }
    unit.failCount = unit.failCount > lastRest ? 0 : unit.failCount + 1;
    unit.state = State::NoCommunication;
    if (unit.failCount > m_settings.MaxComFail)
        unit.reported.reset();
    return false;
}

Result<Reading> Type22::read(int chamber)
{
    Unit &unit = m_units->at(chamber);
    if (probe(chamber, unit))
        return serve(chamber, unit);
    if (unit.failCount > m_settings.MaxComFail)
        return Reading(); // what was read before holds no longer
    return failure(QString("Chamber %1 doesn't answer.").arg(chamber));
}

Result<Reading> Type22::serve(int chamber, Unit &unit)
{
    // New settings are written in whatever state the chamber is; isSetUp keeps one that is in
    // Configure from being written twice in the same turn.
    const bool isSetUp = unit.hasNewSettings && configure(chamber, unit);
    // A chamber that comes back needs two turns before it is read: the first only moves it to
    // Configure, the second sets it up and moves it to Running.
    if (unit.state == State::NoCommunication || unit.state == State::Configure) {
        if (unit.state == State::NoCommunication)
            unit.state = State::Configure;
        else if (isSetUp || configure(chamber, unit))
            unit.state = State::Running;
        if (!unit.reported)
            return Reading();
        return failure(QString("Chamber %1 is set up anew before it is read.").arg(chamber));
    }
    // The reading comes first, since run() judges fan and frost by unit.reported. If it fails, the
    // state still has its turn with the last value, so a defrost doesn't stand still.
    const Result<Reading> reading = readAir(chamber, unit);
    if (unit.state == State::Running)
        run(chamber, unit);
    else if (unit.state == State::Defrosting)
        defrost(chamber, unit);
    else
        endFanDelay(chamber, unit);
    host().reportFault(chamber, unit.fan.isStuck());
    return reading;
}

Result<void> Type22::writeSetting(int chamber, quint16 address, double value, bool isFloat)
{
    constexpr int attempts = 5;
    return persist(attempts, [&] {
        return isFloat ? writeFloat(chamber, address, float(value), modbus::Crc::Checked)
                       : writeWord(chamber, address, quint16(value));
    });
}

// False when the chamber didn't say where its registers are.
bool Type22::configure(int chamber, Unit &unit)
{
    const auto map = findDataMap(chamber);
    unit.hasNewSettings = !map;
    if (!map)
        return false;
    unit.map = *map;
    const auto items = itemsOf(m_settings, m_typeOfChamber.at(chamber));
    const auto write = [&](const Item &item) {
        const quint16 address = unit.map == DataMap::Second ? item.second : item.first;
        return address == 0 || writeSetting(chamber, address, item.value, item.isFloat);
    };
    // The first item that fails ends the writing, and the closing item is then left out. The
    // result is still true, because the map is known, so the chamber goes on to Running.
    const bool isWhole = std::ranges::all_of(items, write);
    pause(100ms);
    if (isWhole)
        write(setupEnds);
    else
        AddCommStatus(QString("Chamber %1 could not be set up.").arg(chamber));
    return true;
}

// The third output, of the fan, works the other way round.
void Type22::switchOutput(int chamber, const Unit &unit, int output, bool on)
{
    // Output 3 in the second map lies at 1008 + 30 * 2 = 1068. To switch it on, `on` is true but
    // `output != fan` is false, so the register gets outputOff; outputs 1, 2 and 4 get outputOn.
    constexpr quint16 first[] = {888, 1008};
    constexpr int apart = 30, fan = 3;
    const quint16 address = quint16(first[unit.map == DataMap::Second] + apart * (output - 1));
    const quint16 value = on == (output != fan) ? outputOn : outputOff;
    writeSetting(chamber, address, value, false);
    AddCommStatus(
        QString("Defrosting Chamber: %1, Heaters %2").arg(chamber).arg(value == outputOn ? "ON" : "OFF"));
}

void Type22::pulseGas(int chamber, const Unit &unit)
{
    constexpr int gas = 2;
    switchOutput(chamber, unit, gas, true);
    pause(100ms);
    switchOutput(chamber, unit, gas, false);
}

Result<Reading> Type22::readAir(int chamber, Unit &unit)
{
    constexpr int attempts = 20;
    constexpr float coldestAir = -200;
    const auto celsius = persist(attempts, [&] { return readFloat(chamber, temperatureRegister); });
    if (!celsius || *celsius <= coldestAir)
        return failure("Failed reading temperature");
    const auto setPoint = persist(attempts, [&] { return readFloat(chamber, setPointRegister(unit.map)); });
    if (!setPoint)
        return failure("Failed reading current set point.");

    // Must come before unit.setPoint takes the new value below, or no change would ever show.
    const bool isNewSetPoint = *setPoint != unit.setPoint;
    unit.reported = unit.smoothing.take(*celsius, *setPoint, isNewSetPoint, m_settings.Filter,
                                        host().hurried(m_settings.TempSettleTime));
    const auto tell = [&](const QString &what, float value) {
        AddCommStatus(QString("%1. Chamber: %2; Temperature: %3 degC")
                          .arg(what)
                          .arg(chamber)
                          .arg(platform::formatFixed(value, 2)));
    };
    tell("GetTemp", *celsius);
    tell("Adj Temp", *unit.reported);
    // The fan watch measures the raw temperature, while run() lets it judge the adjusted one.
    unit.fan.measure(host(), *celsius, isNewSetPoint);
    unit.setPoint = *setPoint;
    this->chamber(chamber).showHeld(*setPoint);
    return Reading{.celsius = unit.reported};
}

void Type22::run(int chamber, Unit &unit)
{
    if (unit.reported)
        unit.fan.judge(host(), m_settings, unit.setPoint - *unit.reported);
    // The outputs are written anew in each turn while the fan is stuck, which makes up for a lost
    // write. Output 3 is inverted, so its register gets outputOn. The return keeps a defrost, even
    // a forced one, from starting.
    if (unit.fan.isStuck()) {
        for (const int output : {1, 3, 2, 4})
            switchOutput(chamber, unit, output, false);
        return;
    }
    const bool isCold = unit.reported && *unit.reported < m_settings.DefrostBelowTemp;
    // A single reading that isn't below DefrostBelowTemp starts the time anew: with a DefrostTime
    // of 6 hours, a defrost needs 6 hours of cold without a break. A forced one waits for neither.
    if (unit.isDefrostForced || (isCold && hasPassed(unit.warmAt, m_settings.DefrostTime)))
        startDefrost(chamber, unit);
    else if (!isCold)
        unit.warmAt = Clock::now();
}

void Type22::startDefrost(int chamber, Unit &unit)
{
    unit.isDefrostForced = false;
    unit.defrostStep = 1;
    unit.stepBegan = unit.warmAt = Clock::now();
    unit.state = State::Defrosting;
    switchOutput(chamber, unit, 1, m_settings.HeaterON);
    switchOutput(chamber, unit, 3, !m_settings.FanOFF);
    pulseGas(chamber, unit);
    pause(100ms);
    switchOutput(chamber, unit, 4, true);
}

void Type22::defrost(int chamber, Unit &unit)
{
    const auto steps = int(m_settings.defrostSteps.size());
    // Also ends a defrost whose settings were changed to fewer steps on the way, and keeps the
    // index below in range. An empty list ends it in the turn after it began.
    if (unit.defrostStep > steps) {
        constexpr quint16 heats = 36, cools = 20;
        const bool isSecond = unit.map == DataMap::Second;
        switchOutput(chamber, unit, 4, false);
        // These are the registers of outputs 1 and 2, which now hold neither outputOn nor
        // outputOff. The fan's output waits for endFanDelay().
        writeSetting(chamber, isSecond ? 1008 : 888, heats, false);
        writeSetting(chamber, isSecond ? 1038 : 918, cools, false);
        unit.warmAt = unit.stepBegan = Clock::now();
        unit.state = State::FanRestartDelay;
        return;
    }
    if (!hasPassed(unit.stepBegan, m_settings.defrostSteps.at(size_t(unit.defrostStep - 1))))
        return;
    ++unit.defrostStep;
    // Output 4 is on in odd steps and off in even ones. With three steps it goes on, off, on, and
    // entering step 4 switches it off; with two, step 3 does nothing here and the next turn closes
    // the defrost.
    if (unit.defrostStep % 2 == 0) {
        switchOutput(chamber, unit, 4, false);
        pause(100ms);
        pulseGas(chamber, unit);
    } else if (unit.defrostStep <= steps) {
        pulseGas(chamber, unit);
        pause(100ms);
        switchOutput(chamber, unit, 4, true);
    }
    unit.stepBegan = Clock::now();
}

void Type22::endFanDelay(int chamber, Unit &unit)
{
    if (!hasPassed(unit.stepBegan, m_settings.FanRestartDelay))
        return;
    switchOutput(chamber, unit, 3, true);
    unit.warmAt = Clock::now();
    unit.state = State::Running;
}

Result<void> Type22::set(int chamber, const SetPoint &wanted)
{
    constexpr int attempts = 20;
    constexpr float closeEnough = 0.001f;
    const Unit &unit = m_units->at(chamber);
    if (unit.state == State::NoCommunication || unit.state == State::Configure)
        return failure(QString("Chamber %1 gets its set point when it answers and is set up.").arg(chamber));
    const quint16 address = setPointRegister(unit.map);
    const auto present = persist(attempts, [&] { return readFloat(chamber, address); });
    if (!present)
        return failure("Failed reading current set point.");
    if (std::abs(*present - *wanted.celsius) <= closeEnough)
        return {};
    const auto taken = persist(
        attempts, [&] { return writeFloat(chamber, address, *wanted.celsius, modbus::Crc::Checked); });
    return taken ? taken : failure("Failed setting the temperature.");
}

void Type22::ResetStuckFan(int chamber, Unit &unit)
{
    if (!unit.fan.isStuck())
        return;
    unit.fan.reset();
    host().reportFault(chamber, false);
    // Writes the settings again after run() has switched the outputs off. If no map is found,
    // hasNewSettings stays set and serve() repeats it.
    configure(chamber, unit);
    const QString line = QString("Chamber %1 reset stuck fan at %2\r\n")
                             .arg(chamber)
                             .arg(platform::dateTimeText(platform::now()));
    if (const auto logged =
            platform::appendToFile(configuration().dataFolder + "\\EVLog.txt", line.toLatin1());
        !logged)
        AddCommStatus(logged.error());
}

void Type22::operate(int chamber, const QString &command)
{
    // An unknown command does nothing. A forced defrost is only noted, and starts when run() next
    // finds the fan not stuck.
    Unit &unit = m_units->at(chamber);
    if (command == "ResetStuckFan")
        ResetStuckFan(chamber, unit);
    else if (command == "DefeatSafeties")
        unit.fan.suspend(Clock::now() + host().hurried(5min));
    else if (command == "Defrost")
        unit.isDefrostForced = true;
}

} // namespace

std::unique_ptr<Driver> makeType22(const Setup &setup)
{
    // Must precede the constructor, which reads the settings.
    type22::convertOldLayout(setup.settings.file());
    return std::make_unique<Type22>(setup);
}

} // namespace chamber
