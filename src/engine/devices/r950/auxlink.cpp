/*
 * Sends a request to a processor board over the shared UDP socket and waits for the reply. The
 * typed requests go through ask, which puts the command byte before the data and reads the reply
 * as a record. Below it, exchange takes the turn, sends and receives, and holds the turn until it
 * returns. The caller's meanwhile runs in both waits, for the turn and for the reply.
 */
#include "engine/devices/r950/auxlink.h"

#include "platform/bytes.h"
#include "platform/network/exchange.h"
#include "platform/time/clock.h"
#include "records/devices/r950.h"

#include <QDeadlineTimer>

namespace engine::devices {
namespace {

using namespace records;
using namespace std::chrono_literals;

constexpr auto readingsWait = 50ms, calibrationWait = 150ms;
constexpr quint64 longestWaitForTurnMs = 300;

template<typename Reply>
std::optional<Reply> ask(AuxLink &link, quint32 address, R950Request command, QByteArrayView data,
                         std::chrono::milliseconds wait, const AuxLink::Meanwhile &meanwhile)
{
    const auto reply = link.exchange(
        {{address, r950MeasurementPort}, QByteArray(1, char(command)).append(data), wait, sizeof(Reply)},
        meanwhile);
    return reply ? std::optional(platform::valueAt<Reply>(*reply)) : std::nullopt;
}

QByteArray noData()
{
    return QByteArray(6, 0);
}

} // namespace

std::optional<QByteArray> AuxLink::exchange(const Request &request, const Meanwhile &meanwhile)
{
    std::unique_lock turn(m_turn, std::defer_lock);
    // Tries instead of blocking, so that meanwhile still runs while the other thread has the turn.
    // After 300 ms the request is given up unsent.
    for (const quint64 since = platform::tick64(); !turn.try_lock(); platform::sleepMs(1)) {
        if (!meanwhile() || platform::tick64() - since > longestWaitForTurnMs)
            return std::nullopt;
    }

    // Needs the turn: it would otherwise throw away the reply the other thread waits for. Without
    // it, an old reply could pass for the answer to this request.
    platform::dropArrivals(m_socket);
    std::ignore = m_socket.sendTo(request.to, request.bytes); // what isn't sent isn't answered

    std::optional<QByteArray> reply;
    const QDeadlineTimer end(request.wait);
    // One deadline covers all rounds, so replies that takeLate sorts out don't lengthen the wait.
    do {
        reply = platform::awaitReply(m_socket, request.to.address,
                                     {std::chrono::milliseconds(end.remainingTime()), 1ms, meanwhile},
                                     request.shortestReply);
    } while (reply && request.takeLate && request.takeLate(*reply));
    return reply;
}

std::optional<ETHERCONFIG_STRUCT_T>
AuxLink::writeCalibration(quint32 address, const ETHERCONFIG_STRUCT_T &config, const Meanwhile &meanwhile)
{
    return ask<ETHERCONFIG_STRUCT_T>(*this, address, R950Request::WriteCalibration, platform::bytesOf(config),
                                     calibrationWait, meanwhile);
}

std::optional<ETHERCONFIG_STRUCT_T> AuxLink::readCalibration(quint32 address, const Meanwhile &meanwhile)
{
    return ask<ETHERCONFIG_STRUCT_T>(*this, address, R950Request::ReadCalibration, noData(), calibrationWait,
                                     meanwhile);
}

std::optional<ETHERDATA_STRUCT_T> AuxLink::readings(quint32 address, const Meanwhile &meanwhile)
{
    return ask<ETHERDATA_STRUCT_T>(*this, address, R950Request::Readings, noData(), readingsWait, meanwhile);
}

} // namespace engine::devices
