#pragma once

#include "simulator/chamber/modbusunit.h"

namespace simulator {

// A chamber of type 64, which has a serial port to itself.
class PortChamber : public ModbusUnit
{
public:
    PortChamber();

    bool endsWithCr = false; // requests and replies

    QByteArray answer(QByteArrayView bytes) override;
    void restart() override; // it is off then, and has no set point
};

} // namespace simulator
