#pragma once

#include "chamber/drivers/mainlink/mainlinkdriver.h"

namespace chamber {

// Register access of the EZ-Zone controllers, whose address is the chamber's number. They keep most registers
// in one of two places.
class EzZoneDriver : public RtuDriver
{
protected:
    enum class DataMap { First = 1, Second = 2 };

    static constexpr quint16 temperatureRegister = 360;
    static constexpr quint16 setPointRegister(DataMap map) { return map == DataMap::Second ? 2640 : 2160; }

    using RtuDriver::RtuDriver;

    // Nothing when the controller refuses, which is an answer too.
    Result<std::optional<quint16>> askWord(int chamber, quint16 address);
    Result<float> readFloat(int chamber, quint16 address);
    Result<void> writeWord(int chamber, quint16 address, quint16 value);
    Result<void> writeFloat(int chamber, quint16 address, float value, modbus::Crc crc);
    // Only answers decide it: in the wrong place a set point would become another setting.
    Result<DataMap> findDataMap(int chamber);
};

} // namespace chamber
