/*
 * Plays an auxiliary input board for the PC. A poll sends the public input arrays as they stand,
 * behind a two-byte status word, so whoever holds the board sets its readings by writing to them
 * or through connectSource. Commands go the other way, and their values land in the output arrays.
 */
#include "simulator/auxboard/auxboard.h"

#include "platform/bytes.h"

namespace simulator {

using platform::bytesOf;
using platform::valueAt;

Device::Frames AuxBoard::poll()
{
    const std::array statusWord{quint8(number()), statusClass};
    return {reply(Status, bytesOf(statusWord)
                              .toByteArray()
                              .append(bytesOf(inputs))
                              .append(bytesOf(digitalBlock))
                              .append(bytesOf(moduleInputs)))};
}

Device::Frames AuxBoard::carryOut(QByteArrayView frame)
{
    enum Command : quint8 { SwitchOff = 1, SwitchOn = 2, SetModules = 7, SetGroup = 14 };
    const QByteArrayView unit = frame.sliced(subAddressAt);
    const auto command = quint8(frame[commandAt]);
    if (unit.startsWith("SETDO_") && command == SetModules)
        moduleOutputs = valueAt<decltype(moduleOutputs)>(frame, parametersAt + 3);
    else if (unit.startsWith("SETDO_") && command == SetGroup)
        groupOutputs[quint8(frame[parametersAt])] = valueAt<std::array<quint8, 4>>(frame, parametersAt + 1);
    else if (unit.startsWith("PANELO") && (command == SwitchOn || command == SwitchOff))
        panelsOn[frame[parametersAt] & 7] = command == SwitchOn;
    // A sub-address or command that matches none of these changes nothing and still gets its
    // acknowledgement.
    return {reply(Acknowledged)};
}

void AuxBoard::connectSource(double volts)
{
    constexpr int panelSize = 16, voltages = 2 * panelSize, thermistors = 3 * panelSize;
    constexpr double countsPerVolt = 3000, countsAtZero = 32768;
    constexpr double nominalOhms = 10'000, beta = 3435, zeroCelsius = 273.15;
    // The beta equation of a thermistor. At 2.5 volts the bath has 25 degrees, perKelvin is 0 and
    // the conductance is 1/10,000, so input 0 reads 1.3107 / 0.000105, cut to 12482.
    const double perKelvin = 1 / (10 * volts + zeroCelsius) - 1 / (25 + zeroCelsius);
    const double siemens = std::exp(-beta * perKelvin) / nominalOhms;
    constexpr double mostCounts = 0xFFFF, mostOfThermistor = 0x7FFF;
    for (int input = 0; input < panelSize; ++input) { // no two alike
        const double gain = 1 + 0.001 * input;
        // Zero volts lie at mid-scale, so 2.5 volts on input 0 give 32768 + 7500 = 40268. The
        // clamp keeps the cast in range.
        inputs[voltages + input] =
            quint16(std::clamp(countsAtZero + countsPerVolt * volts * gain, 0.0, mostCounts));
        inputs[thermistors + input] = quint16(std::min(1.3107 / (siemens + 5e-6) * gain, mostOfThermistor));
    }
}

std::unique_ptr<AuxBoard> thermocoupleBoard(int number)
{
    constexpr int coolest = 960, spread = 120;
    auto board = std::make_unique<AuxBoard>(number);
    // Input 4 gets 960 + 148 % 120 = 988.
    for (int input = 0; quint16 & microvolts : board->inputs)
        microvolts = quint16(coolest + input++ * 37 % spread);
    return board;
}

} // namespace simulator
