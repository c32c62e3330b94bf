#pragma once

#include "chamber/core/driver.h"
#include "chamber/core/modbus/rtu.h"
#include "platform/texts/numbers.h"

namespace chamber {

// What several types on the main link do alike.
class MainLinkDriver : public Driver
{
protected:
    using Driver::Driver;

    virtual Result<bool> IsChamberRunning(int /*chamber*/) { return true; }
    virtual Result<void> StartChamber(int /*chamber*/) { return {}; }
    // For chambers that take a set point only while they run.
    Result<void> startBeforeSetPoint(int chamber);
    // For chambers that are started once they have their set point. They take their time.
    Result<void> startAfterSetPoint(int chamber);

    // `value` in steps of 1 / `scale`, as a register of that kind carries it.
    template<std::integral Register = qint16>
    static Result<quint16> scaled(double value, double scale)
    {
        if (const auto steps = platform::roundTo<Register>(value * scale))
            return quint16(*steps);
        return failure(QString("%1 is more than such a chamber can be told.").arg(value));
    }
    static tl::unexpected<QString> refusal(int chamber);
};

// For chambers that only know a temperature.
template<std::derived_from<Driver> Base>
class WithoutHumidity : public Base
{
public:
    Result<void> accept(int /*chamber*/, SetPoint &wanted) override
    {
        wanted.humidity.reset();
        return {};
    }

protected:
    using Base::Base;
};

// Speaks Modbus RTU.
class RtuDriver : public MainLinkDriver
{
protected:
    static constexpr quint8 readFunction = 3, coilFunction = 5, writeFunction = 6;
    static constexpr quint16 coilOn = 0xFF00;

    using MainLinkDriver::MainLinkDriver;

    Result<QByteArray> ask(int chamber, const QByteArray &request, qsizetype length,
                           modbus::Crc crc = modbus::Crc::Checked);
    // The registers as they stand in the reply.
    Result<QByteArray> readRegisters(int chamber, quint8 unit, quint16 first, quint16 count);
    Result<quint16> readRegister(int chamber, quint8 unit, quint16 address);
    Result<void> write(int chamber, quint8 unit, quint8 function, quint16 address, quint16 value);
};

} // namespace chamber
