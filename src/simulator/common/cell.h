#pragma once

namespace simulator {

// A voltage source that follows the state of charge, behind a resistance.
struct Cell {
    double capacity = 2; // Ah
    double charge = 1;   // Ah
    double emptyVoltage = 3;
    double fullVoltage = 4.2;
    double resistance = 0.05;

    double openVoltage() const { return emptyVoltage + (fullVoltage - emptyVoltage) * charge / capacity; }
    // Currents into the cell are positive.
    double voltageAt(double amperes) const { return openVoltage() + amperes * resistance; }
    void pass(double amperes, double seconds) { charge += amperes * seconds / 3600; }
};

} // namespace simulator
