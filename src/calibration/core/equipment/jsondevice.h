#pragma once

#include "calibration/core/steps.h"
#include "platform/network/udpsocket.h"

#include <QJsonObject>

namespace calibration {

// A device that takes JSON-RPC 2.0 in datagrams, and answers to the port after its own.
class JsonDevice
{
public:
    JsonDevice(QString name, quint16 port) : m_name(std::move(name)), m_port(port) {}

    Result<void> open(const QString &address);
    bool isOpen() const { return m_socket.has_value(); }
    void close() { m_socket.reset(); }

    // The parameters of an answer that `isGood`, after a repeat if need be.
    void request(Sequence &steps, const QString &method, const QJsonObject &parameters,
                 std::function<bool(const QJsonObject &)> isGood, Take<Result<QJsonObject>> take);

    std::function<void(const QString &request)> sent; // for a window that lists them

private:
    std::optional<QJsonObject> answerTo(int id);
    std::optional<QByteArray> receive();

    QString m_name;
    quint16 m_port;
    platform::Endpoint m_device;
    std::optional<platform::UdpSocket> m_socket;
};

} // namespace calibration
