#include "chamber/core/links/seriallink.h"

namespace chamber {

using namespace std::chrono;

namespace {

Q_LOGGING_CATEGORY(lcSerial, "trevik.chamber.serial", QtInfoMsg)

} // namespace

Result<void> SerialLink::open(int portNumber, platform::SerialSettings settings)
{
    if (m_port && m_portNumber == portNumber)
        return {};
    m_portNumber = portNumber;
    m_port = std::make_unique<platform::SerialPort>();
    const auto opened = m_port->open(portNumber, settings);
    if (!opened)
        close();
    return opened;
}

Result<void> SerialLink::send(QByteArrayView bytes)
{
    if (!m_port)
        return failure("The serial port is closed.");
    const auto sent = m_port->dropArrivals().and_then([&] {
        qCDebug(lcSerial) << "COM" << m_portNumber << "sent" << bytes.toByteArray().toHex(' ');
        return m_port->write(bytes);
    });
    if (!sent)
        close(); // an adapter that was plugged in again is opened anew
    return sent;
}

Result<QByteArray> SerialLink::await(const Ending &ending)
{
    QByteArray reply;
    const auto begun = steady_clock::now();
    auto end = begun + ending.firstWithin;
    while (!ending.isWhole(reply)) {
        const auto now = steady_clock::now();
        const auto limit = reply.isEmpty() ? end : std::min(end, now + ending.quiet);
        const qsizetype before = reply.size();
        if (const auto received = receive(ceil<milliseconds>(limit - now), reply); !received)
            return failure(received.error());
        if (reply.size() == before)
            break;
        if (before == 0)
            end = steady_clock::now() + ending.atMost;
    }
    if (reply.isEmpty())
        return failure(QString("No reply on COM %1.").arg(m_portNumber));
    qCDebug(lcSerial) << "COM" << m_portNumber << "answered" << reply.toHex(' ');
    m_wire.noteReply();
    return reply;
}

Result<QByteArray> SerialLink::ask(QByteArrayView request, const Ending &ending)
{
    return send(request).and_then([&] { return await(ending); });
}

Result<void> SerialLink::receive(milliseconds limit, QByteArray &into)
{
    constexpr milliseconds look = 100ms; // until it sees that the driver ends
    const auto end = steady_clock::now() + limit;
    for (auto left = limit; left > 0ms && !m_wire.stop.stop_requested();
         left = ceil<milliseconds>(end - steady_clock::now())) {
        if (!m_port)
            return failure("The serial port is closed.");
        m_port->waitForArrival(std::min(left, look));
        const Result<QByteArray> bytes = m_port->read();
        if (!bytes) {
            close();
            return failure(bytes.error());
        }
        if (!bytes->isEmpty()) {
            into += *bytes;
            return {};
        }
    }
    return {};
}

} // namespace chamber
