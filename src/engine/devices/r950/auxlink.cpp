#include "engine/devices/r950/auxlink.h"

#include "platform/bytes.h"
#include "platform/clock.h"

namespace engine::devices {
namespace {

using namespace records;
using namespace std::chrono_literals;

constexpr auto readingsWait = 50ms, calibrationWait = 150ms;
constexpr quint64 longestWaitForTurnMs = 300;
constexpr int longestReply = 256;
constexpr int mostStaleReplies = 1000;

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
    for (const quint64 since = platform::tick64(); !turn.try_lock(); platform::sleepMs(1)) {
        if (!meanwhile() || platform::tick64() - since > longestWaitForTurnMs)
            return std::nullopt;
    }

    std::array<char, longestReply> stale;
    for (int count = 0; count < mostStaleReplies && m_socket.receive(stale, 0ms).value_or(std::nullopt);)
        ++count;
    std::ignore = m_socket.sendTo(request.to, request.bytes); // what isn't sent isn't answered

    const quint64 end = platform::tick64() + quint64(request.wait.count());
    for (;;) {
        const bool isLastLook = platform::tick64() > end;
        if (auto reply = nextReply(request, 1ms); reply || isLastLook || !meanwhile())
            return reply;
    }
}

std::optional<QByteArray> AuxLink::nextReply(const Request &request, std::chrono::milliseconds wait)
{
    std::array<char, longestReply> buffer;
    const auto reply = m_socket.receive(buffer, wait).value_or(std::nullopt);
    if (!reply || reply->from.address != request.to.address || reply->size < request.shortestReply)
        return std::nullopt;
    return QByteArray(buffer.data(), reply->size);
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
