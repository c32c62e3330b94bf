#include "chamber/drivers/mainlink/mainlinkdriver.h"

namespace chamber {

using namespace modbus;
using namespace std::chrono_literals;

namespace {

constexpr qsizetype writeReplySize = 8;

} // namespace

Result<void> MainLinkDriver::startBeforeSetPoint(int chamber)
{
    const auto runs = IsChamberRunning(chamber);
    if (runs.value_or(false))
        return {};
    AddCommStatus(QString("Chamber %1 is starting. Please wait a moment.").arg(chamber));
    const int tries = runs ? 3 : 1; // the others of its line wait while a silent one is tried
    Result<void> started;
    for (int attempt = 0; attempt < tries && !ends(); ++attempt) {
        started = StartChamber(chamber);
        if (started)
            break;
    }
    return started;
}

Result<void> MainLinkDriver::startAfterSetPoint(int chamber)
{
    constexpr int tries = 5;
    constexpr auto toGetReady = 2s;
    pause(toGetReady);
    for (int attempt = 0; attempt < tries && !ends(); ++attempt) {
        StartChamber(chamber); // whether it worked is asked below
        pause(toGetReady);
        if (IsChamberRunning(chamber).value_or(false))
            return {};
    }
    return failure(QString("Chamber %1 has taken its set point but doesn't start.").arg(chamber));
}

tl::unexpected<QString> MainLinkDriver::refusal(int chamber)
{
    return failure(QString("Chamber %1 gives another reply than expected.").arg(chamber));
}

Result<QByteArray> RtuDriver::ask(int chamber, const QByteArray &request, qsizetype length, Crc crc)
{
    return PingController(chamber, request).and_then([&](const QByteArray &reply) {
        return rtuReply(reply, quint8(request[0]), length, crc);
    });
}

Result<QByteArray> RtuDriver::readRegisters(int chamber, quint8 unit, quint16 first, quint16 count)
{
    constexpr qsizetype headerSize = 3, crcSize = 2;
    const qsizetype size = count * qsizetype(sizeof(quint16));
    return ask(chamber, rtuRequest(unit, readFunction, first, count), headerSize + size + crcSize)
        .map([&](const QByteArray &reply) { return reply.sliced(headerSize, size); });
}

Result<quint16> RtuDriver::readRegister(int chamber, quint8 unit, quint16 address)
{
    return readRegisters(chamber, unit, address, 1).map([](const QByteArray &data) {
        return registerAt(data, 0).value_or(0); // its length was checked
    });
}

Result<void> RtuDriver::write(int chamber, quint8 unit, quint8 function, quint16 address, quint16 value)
{
    return ask(chamber, rtuRequest(unit, function, address, value), writeReplySize, Crc::Ignored)
        .map([](const QByteArray &) {});
}

} // namespace chamber
