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
    enum Command : quint8 { SetModules = 7, SetGroup = 14 };
    const bool setsOutputs = frame.sliced(subAddressAt).startsWith("SETDO_");
    if (setsOutputs && frame[commandAt] == SetModules)
        moduleOutputs = valueAt<decltype(moduleOutputs)>(frame, parametersAt + 3);
    else if (setsOutputs && frame[commandAt] == SetGroup)
        groupOutputs[quint8(frame[parametersAt])] = valueAt<std::array<quint8, 4>>(frame, parametersAt + 1);
    return {reply(Acknowledged)};
}

std::unique_ptr<AuxBoard> thermocoupleBoard(int number)
{
    constexpr int coolest = 960, spread = 120;
    auto board = std::make_unique<AuxBoard>(number);
    for (int input = 0; quint16 & microvolts : board->inputs)
        microvolts = quint16(coolest + input++ * 37 % spread);
    return board;
}

} // namespace simulator
