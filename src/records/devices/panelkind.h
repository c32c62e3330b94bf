#pragma once

#include "records/numbers.h"

namespace records {

// What the inputs of an auxiliary panel measure, as its Kind.
namespace PanelKind {
enum : u16 {
    Unused,
    Voltage,
    Thermocouple,
    Thermistor,
    Pressure,
    Resistance,
    ThermT,
    Hundredths, // of any unit
    R950Thermistor,
    SmartBattery
};
} // namespace PanelKind

inline constexpr int panelKinds = PanelKind::SmartBattery; // that are in use

} // namespace records
