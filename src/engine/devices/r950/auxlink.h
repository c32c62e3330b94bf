#pragma once

#include "platform/network/udpsocket.h"
#include "records/forward.h"

#include <functional>
#include <mutex>

namespace engine::devices {

// The one socket on which all processor boards answer. Their replies carry nothing that tells them apart, so
// the calibration and the programming thread take turns, a request at a time.
class AuxLink
{
public:
    // Called about once a millisecond during a wait; false gives the wait up.
    using Meanwhile = std::function<bool()>;

    struct Request {
        platform::Endpoint to;
        QByteArray bytes;
        std::chrono::milliseconds wait;
        qsizetype shortestReply = 1;
        std::function<bool(QByteArrayView reply)> takeLate = {}; // so that it answers a request before
    };

    static constexpr quint16 listeningPort = 49206;
    explicit AuxLink(platform::UdpSocket socket) : m_socket(std::move(socket)) {}

    // Nothing when the board did not answer in time.
    std::optional<QByteArray> exchange(const Request &request, const Meanwhile &meanwhile);
    // What the board has afterwards.
    std::optional<records::ETHERCONFIG_STRUCT_T> writeCalibration(quint32 address,
                                                                  const records::ETHERCONFIG_STRUCT_T &config,
                                                                  const Meanwhile &meanwhile);
    std::optional<records::ETHERCONFIG_STRUCT_T> readCalibration(quint32 address, const Meanwhile &meanwhile);
    std::optional<records::ETHERDATA_STRUCT_T> readings(quint32 address, const Meanwhile &meanwhile);

private:
    platform::UdpSocket m_socket;
    std::mutex m_turn;
};

} // namespace engine::devices
