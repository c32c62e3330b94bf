#pragma once

#include <QtGlobal>

#include <span>
#include <string_view>

// Reference tables of temperature sensors. Types: 1 T, 2 K, 3 J, 4 Pt100, 5 C; 0 is no sensor.
namespace formats {

struct SensorTable {
    std::string_view TypeDesc;
    int TempLo = 0, TempHi = 0;      // the range, in tens of degrees C
    std::span<const float> readings; // up to TempHi: millivolts, or ohms for the Pt100

    // The reading at 10 * index degrees C; 0 where the table has none.
    float Volt(int index) const;
};

// Empty for a type that has no table.
const SensorTable &sensorTable(quint8 type);

// Degrees C. Below the table it extrapolates; at and above its end, and without a table, the reading
// comes back unchanged.
float ThermoVoltToTemp(float reading, quint8 type);

// The reading at a temperature. Type 0, types above 9 and temperatures outside -260 to 2300 degrees C
// give the temperature back.
float ThermoTempToVolt(float temperature, quint8 type);

} // namespace formats
