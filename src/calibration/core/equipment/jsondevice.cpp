/*
 * Sends one JSON-RPC request at a time over UDP and polls for its answer from the sequence,
 * without blocking. open() must have succeeded first, as it sets both the socket and the address
 * that incoming datagrams are compared with. request() queues three stages: transmit, poll with a
 * possible repeat, then hand over the result. They share one Exchange, which outlives the call
 * because the steps hold it.
 */
#include "calibration/core/equipment/jsondevice.h"

#include <QDeadlineTimer>
#include <QJsonDocument>
#include <QRandomGenerator>

namespace calibration {
namespace {

using namespace std::chrono_literals;

constexpr auto answerTime = 1000ms;
// With two attempts of 1000 ms, a silent device is reported after about 2 s. Ids run from 0 to
// 32766, since bounded() excludes its limit.
constexpr int attempts = 2, idLimit = 32767;
constexpr int maxDatagramsAtOnce = 100;

} // namespace

Result<void> JsonDevice::open(const QString &address)
{
    const auto number = platform::parseAddress(address.trimmed());
    if (!number)
        return failure(QString("\"%1\" is no address of the %2.").arg(address, m_name));
    // Opening the same address again keeps the socket, so callers may open before every use.
    if (isOpen() && m_device.address == *number)
        return {};
    close(); // the new socket takes the same port
    auto socket = platform::UdpSocket::open({.port = quint16(m_port + 1)});
    if (!socket)
        return failure(QString("Could not establish UDP connection to %1 at %2, port %3. %4")
                           .arg(m_name, platform::addressText(*number))
                           .arg(m_port)
                           .arg(socket.error()));
    m_device = {*number, m_port};
    m_socket = std::move(*socket);
    return {};
}

void JsonDevice::request(Sequence &steps, const QString &method, const QJsonObject &parameters,
                         std::function<bool(const QJsonObject &)> isGood, Take<Result<QJsonObject>> take)
{
    struct Exchange {
        int id = 0, attemptsLeft = attempts;
        QDeadlineTimer deadline;
        QJsonObject answer;
    };
    const auto exchange = std::make_shared<Exchange>();
    const auto transmit = [=, this] {
        --exchange->attemptsLeft;
        // Each attempt gets a new id, so a late answer to the first attempt is normally not taken
        // for one to the second.
        exchange->id = QRandomGenerator::global()->bounded(idLimit);
        exchange->deadline.setRemainingTime(answerTime);
        const QByteArray text = QJsonDocument(QJsonObject{{"jsonrpc", "2.0"},
                                                          {"method", method},
                                                          {"params", parameters},
                                                          {"id", exchange->id}})
                                    .toJson(QJsonDocument::Compact);
        if (m_socket)
            std::ignore = m_socket->sendTo(m_device, text); // the missing answer tells
        if (sent)
            sent(text);
    };
    steps.then(transmit);
    steps.until([=, this] {
        if (const auto answer = answerTo(exchange->id)) {
            // Kept even when it isn't good: if the repeat stays unanswered, the failure can still
            // quote the status of this one.
            exchange->answer = *answer;
            if (isGood(*answer))
                return true;
            // A bad answer ends the attempt at once, so the repeat goes out in this same poll, or
            // the wait ends if none is left.
            exchange->deadline.setRemainingTime(0);
        }
        if (exchange->deadline.hasExpired() && exchange->attemptsLeft > 0)
            transmit();
        // transmit() has just renewed the deadline if it was called, so this goes on waiting then.
        return exchange->deadline.hasExpired();
    });
    steps.then([=, this] {
        // Without any answer this is an empty object, which isGood must refuse for the failure to
        // be reported.
        if (isGood(exchange->answer))
            return take(exchange->answer);
        const QString status = exchange->answer["status"].toString();
        take(failure(QString("The %1 at %2 %3. Check that it is switched on and connected.")
                         .arg(m_name, platform::addressText(m_device.address),
                              status.isEmpty() ? "doesn't answer" : "reports \"" + status + '"')));
    });
}

// Discards queued datagrams until one fits. An answer without a numeric id is accepted too,
// because toInt() falls back to the expected id.
std::optional<QJsonObject> JsonDevice::answerTo(int id)
{
    while (const auto datagram = receive()) {
        const QJsonObject answer = QJsonDocument::fromJson(*datagram).object();
        // A late one is not the answer to this request.
        if (answer["jsonrpc"] == "2.0" && answer["id"].toInt(id) == id)
            return answer["params"].toObject();
    }
    return std::nullopt;
}

std::optional<QByteArray> JsonDevice::receive()
{
    std::array<char, 1472> buffer;
    // The limit keeps a flood of foreign datagrams from holding up the sequence; what is left
    // waits for the next poll.
    for (int count = 0; m_socket && count < maxDatagramsAtOnce; ++count) {
        const auto received = m_socket->receive(buffer, 0us);
        if (!received || !*received)
            break;
        // The sender's port is not compared, just its address.
        if ((*received)->from.address == m_device.address)
            return QByteArray(buffer.data(), (*received)->size);
    }
    return std::nullopt;
}

} // namespace calibration
