/*
 * Ties a climate to the registers of a Modbus RTU unit. A read first copies the present air, the
 * set point and the running state into registers. A write of a set point, a mode or the run
 * register is then carried over to the climate or the mode register.
 */
#include "simulator/chamber/portchamber.h"

namespace simulator {
namespace {

enum Register : quint16 {
    Mode = 10,
    Running = 11,
    Temperature = 12,
    KeptTemperature = 13,
    Humidity = 17,
    SetTemperature = 100,
    SetHumidity = 101,
    Run = 105,
    TemperatureOn = 113,
    HumidityOn = 114,
    SetMode = 300,
};

constexpr double hundredths = 100;

} // namespace

PortChamber::PortChamber() : ModbusUnit(Framing::Rtu)
{
    climate.setRunning(false);
    climate.set({});
    onRead = [this](quint16) {
        const Climate::Air air = climate.now();
        registers[Running] = climate.isRunning();
        // The cast wraps values below zero: -5 °C becomes -500 and is kept as 65036.
        registers[Temperature] = quint16(std::lround(air.celsius * hundredths));
        registers[Humidity] = quint16(std::lround(air.humidity * hundredths));
        registers[KeptTemperature] = quint16(std::lround(climate.wanted().celsius * hundredths));
    };
    onWrite = [this](quint16 address) {
        // It starts from the present set point, so that writing one quantity keeps the other.
        Climate::Air wanted = climate.wanted();
        // Read as signed, 65036 is -500 again and thus -5 °C.
        const double value = qint16(registers[address]) / hundredths;
        if (address == Run)
            climate.setRunning(registers[Run] == 1);
        else if (address == SetMode)
            registers[Mode] = registers[SetMode];
        else if (address == SetTemperature)
            wanted.celsius = value;
        else if (address == SetHumidity)
            wanted.humidity = value;
        climate.set(wanted);
    };
}

QByteArray PortChamber::answer(QByteArrayView bytes)
{
    if (!endsWithCr)
        return ModbusUnit::answer(bytes);
    // A frame without the closing sign is dropped whole and never reaches the registers.
    if (!bytes.endsWith('\r'))
        return {};
    return ModbusUnit::answer(bytes.chopped(1)) + '\r';
}

void PortChamber::restart()
{
    registers.clear();
    climate.setRunning(false);
    climate.set({});
}

} // namespace simulator
