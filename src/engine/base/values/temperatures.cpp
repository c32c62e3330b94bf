/*
 * Hands a reading or a temperature, with its sensor type, straight to the conversions in formats.
 */
#include "engine/api/base.h"
#include "formats/sensortables.h"

extern "C" float VtoTemp(float reading, quint8 sensorType)
{
    return formats::ThermoVoltToTemp(reading, sensorType);
}

extern "C" float TemptoV(float temperature, quint8 sensorType)
{
    return formats::ThermoTempToVolt(temperature, sensorType);
}
