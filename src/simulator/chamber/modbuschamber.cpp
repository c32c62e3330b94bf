/*
 * Simulates chambers with a Modbus controller of their own, and a rack of many small ones. For a
 * `ModbusChamber`, the row of its type in `maps` says where and how values are coded: before a
 * read `show` puts the climate into the registers, and after a write `obey` takes the written
 * register over into the climate. `ModbusRack` has no table and works out the device from the
 * register's address.
 */
#include "simulator/chamber/modbuschamber.h"

#include <cmath>

namespace simulator {
namespace {

// The first two are floats in two registers, named by the word at the lower address; the others
// are scaled integers in one.
enum class Coding { LowFirst, HighFirst, Tenths, Hundredths };

// Register 0 is none, except for temperatures.
struct Map {
    int type;
    Coding reading, setting;
    quint16 readTemperature, setTemperature, readHumidity, setHumidity;
    quint16 command; // starts and stops
    // The values that a master writes to `command`. They can differ from what it reads there: type
    // 40 is started with 1 but reads 3 while it runs.
    quint16 start, stop;
    quint16 running; // what `command` reads while the chamber runs
};

constexpr Map maps[] = {
    {26, Coding::LowFirst, Coding::LowFirst, 0x11A9, 0x1581, 0, 0, 0, 0, 0, 0},
    {31, Coding::LowFirst, Coding::LowFirst, 361, 2160, 0, 0, 0, 0, 0, 0},
    {32, Coding::HighFirst, Coding::LowFirst, 361, 2640, 0, 0, 0, 0, 0, 0},
    {40, Coding::Tenths, Coding::Tenths, 0, 43, 0, 0, 47, 1, 0, 3},
    {42, Coding::LowFirst, Coding::LowFirst, 0x0040, 0x0343, 0, 0, 0, 0, 0, 0},
    {43, Coding::LowFirst, Coding::LowFirst, 0x0040, 0x0343, 0, 0, 0, 0, 0, 0},
    {51, Coding::LowFirst, Coding::LowFirst, 2820, 2782, 2824, 2790, 16594, '?', '>', '?'},
    {53, Coding::Hundredths, Coding::Hundredths, 1, 0, 0, 0, 20, 1, 0, 1},
    {55, Coding::Tenths, Coding::Tenths, 100, 300, 104, 319, 0, 0, 0, 0},
    {65, Coding::HighFirst, Coding::HighFirst, 528, 738, 0, 0, 576, 6, 8, 6},
};

const Map &mapOf(int type)
{
    // The type must have a row in `maps`.
    return *std::ranges::find(maps, type, &Map::type);
}

double scaleOf(Coding coding)
{
    // Meant for the two scaled codings; `put` and `take` handle floats without it.
    return coding == Coding::Tenths ? 10 : 100;
}

void put(ModbusUnit &unit, quint16 address, Coding coding, double value)
{
    if (coding == Coding::Tenths || coding == Coding::Hundredths) {
        unit.registers[address] = quint16(std::lround(value * scaleOf(coding)));
        return;
    }
    unit.setFloat(address, float(value));
    // `setFloat` stores the low word first, so the words are swapped: 1.0 is 0x3F800000 and ends
    // as 0x3F80, then 0.
    if (coding == Coding::HighFirst)
        std::swap(unit.registers[address], unit.registers[quint16(address + 1)]);
}

double take(ModbusUnit &unit, quint16 address, Coding coding)
{
    // Through qint16, so that 65436 in tenths is -10 and not 6543.6.
    if (coding == Coding::Tenths || coding == Coding::Hundredths)
        return qint16(unit.registers[address]) / scaleOf(coding);
    if (coding == Coding::LowFirst)
        return unit.floatAt(address);
    const quint32 bits = quint32(unit.registers[address]) << 16 | unit.registers[quint16(address + 1)];
    return std::bit_cast<float>(bits);
}

} // namespace

ModbusChamber::ModbusChamber(int type)
    : ModbusUnit(type == 26 || type == 42 || type == 43 ? Framing::Rtu : Framing::Tcp), m_type(type)
{
    // Without a command register nothing could start the chamber, so it runs at once.
    climate.setRunning(mapOf(type).command == 0);
    onRead = [this](quint16) { show(); };
    onWrite = [this](quint16 address) { obey(address); };
}

void ModbusChamber::show()
{
    const Map &map = mapOf(m_type);
    const Climate::Air air = climate.now();
    // Register 0 is a real one here, as for type 40, and so goes without the test that humidity
    // has.
    put(*this, map.readTemperature, map.reading, air.celsius);
    if (map.readHumidity != 0)
        put(*this, map.readHumidity, map.reading, air.humidity);
    if (map.command != 0)
        registers[map.command] = climate.isRunning() ? map.running : map.stop;
}

void ModbusChamber::obey(quint16 address)
{
    const Map &map = mapOf(m_type);
    Climate::Air wanted = climate.wanted();
    // Any value but the start value stops the chamber.
    if (map.command != 0 && address == map.command)
        climate.setRunning(registers[address] == map.start);
    else if (address == map.setTemperature)
        wanted.celsius = take(*this, address, map.setting);
    else if (map.setHumidity != 0 && address == map.setHumidity)
        wanted.humidity = take(*this, address, map.setting);
    climate.set(wanted);
}

Result<std::unique_ptr<LaboratoryChamber>> startLaboratoryChamber(int number, double degreesPerSecond)
{
    constexpr quint32 addressBeforeFirst = 0xC0A87F64;
    constexpr quint16 port = 5020;
    constexpr int type = 51;
    auto chamber =
        LaboratoryChamber::start(addressBeforeFirst + quint32(number), Peer::Ports{.tcp = {port}}, type);
    // A failed start is passed on to the caller as it is.
    if (chamber)
        (*chamber)->with([&](auto &peer) { peer.unit.climate.degreesPerSecond = degreesPerSecond; });
    return chamber;
}

ModbusRack::ModbusRack()
{
    constexpr int tenths = 10, registersEach = 1000, firstCommand = 62;
    onRead = [this](quint16 address) {
        registers[address] = quint16(std::lround(devices[address].now().celsius * tenths));
    };
    onWrite = [this](quint16 address) {
        const quint16 value = registers[address];
        // Within each thousand, registers below 62 hold temperatures and the rest are commands. A
        // command lies 63 above its device: a write to 1067 switches device 1004, where 0 starts
        // it and anything else stops it. A device comes into being when it is first used.
        if (address % registersEach < firstCommand)
            devices[address].set({.celsius = double(value) / tenths});
        else
            devices[quint16(address - firstCommand - 1)].setRunning(value == 0);
    };
}

} // namespace simulator
