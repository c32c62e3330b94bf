#pragma once

#include "simulator/chamber/modbusunit.h"

namespace simulator {

// A chamber of one of the types that have a Modbus controller of their own on the network, with its usual
// register map.
class ModbusChamber : public ModbusUnit
{
public:
    explicit ModbusChamber(int type);

private:
    void show();
    void obey(quint16 address);

    int m_type = 0;
};

// One of the sample laboratory's chambers: type 51, from 192.168.127.101 on, on port 5020, which an ordinary
// user may open.
using LaboratoryChamber = SimulatedChamber<ModbusChamber>;
Result<std::unique_ptr<LaboratoryChamber>> startLaboratoryChamber(int number, double degreesPerSecond);

// The controller of type 52: many small chambers, each known by its register.
class ModbusRack : public ModbusUnit
{
public:
    ModbusRack();

    std::map<quint16, Climate> devices;
};

} // namespace simulator
