/*
 * Sends text commands to a meter over TCP or a serial port and keeps the first whole line that
 * answers each query. Network bytes come in through a callback, while serial bytes are fetched
 * whenever the owner calls query or isWaiting; both end in MeterDataAvailable. The mutex guards
 * the line, its stale mark, the deadline and the reply between them.
 */
#include "metrology/meterlink.h"

#include "platform/texts/numbers.h"
#include "platform/texts/text.h"

#include <QRegularExpression>

namespace metrology {

using namespace std::chrono_literals;

std::optional<double> meterReading(QStringView line)
{
    constexpr double overload = 9.9e37;
    const std::optional<double> value = platform::parseFloat(line);
    return value && std::abs(*value) < overload ? value : std::nullopt;
}

QString ParseMeterNumber(QStringView reply)
{
    constexpr int exponentLength = 4; // "E+01"
    if (!reply.contains(u'.'))
        return {};
    QString number = reply.toString().section(u'\n', 0, 0).remove(QRegularExpression("[^-+.0-9E]"));
    // Cuts off what follows the exponent, such as a second value whose comma was just removed:
    // "+2.3456E+01,+1" becomes "+2.3456E+01" and is shown as 23.5.
    if (const qsizetype exponent = number.indexOf(u'E'); exponent >= 0)
        number.truncate(exponent + exponentLength);
    const std::optional<double> value = meterReading(number);
    return value ? platform::formatMask(u"0.0", *value) : QString();
}

std::chrono::milliseconds readingTime(int NPLC)
{
    constexpr auto roundTrip = 500ms, mainsCycle = 20ms;
    // An NPLC of 10 gives 500 + 2 × 10 × 20 = 900 ms.
    return roundTrip + 2 * NPLC * mainsCycle; // the meter measures its zero too
}

void MeterLink::beginConnect(const QString &address, quint16 port)
{
    close();
    auto client = std::make_unique<net::THxTcpClient>();
    client->Synchronized = false;
    client->OnDataAvailable = [this](const QByteArray &bytes) { MeterDataAvailable(bytes); };
    const std::optional<quint32> number = platform::parseAddress(address);
    if (!number || !client->SetAddress(platform::addressText(*number))
        || !client->SetPort(QString::number(port)))
        return;
    m_client = std::move(client);
    // Set before the thread starts, or its false could be overwritten. While it is true,
    // isConnected leaves the client alone.
    m_isConnecting = true;
    m_connector = std::jthread([this](const std::stop_token &stop) {
        std::ignore = m_client->Connect(stop); // isConnected tells
        m_isConnecting = false;
    });
}

Result<void> MeterLink::openSerial(int portNumber)
{
    close();
    auto serial = std::make_unique<platform::SerialPort>();
    return serial->open(portNumber, {.twoStopBits = true}).map([&] { m_serial = std::move(serial); });
}

void MeterLink::close()
{
    // Assigning an empty jthread requests a stop and joins. This must precede the reset of
    // m_client, which the connecting thread uses.
    m_connector = {};
    m_serial.reset();
    m_client.reset();
    m_line.clear();
    m_lineIsStale = false;
    m_deadline = {};
}

bool MeterLink::SendMeterCommand(const QString &command)
{
    const QByteArray line = platform::toAnsi(command) + "\r\n";
    return m_serial ? m_serial->write(line).has_value() : isConnected() && m_client->SendData(line);
}

void MeterLink::query(const QString &command, std::chrono::milliseconds wait)
{
    // Done before locking, because MeterDataAvailable takes the same mutex, which is not
    // recursive.
    takeSerialData(); // what has come before
    {
        const std::scoped_lock lock(m_mutex);
        m_reply.reset();
        // The rest of a line already begun would otherwise complete it and pass for the new reply.
        m_lineIsStale |= !m_line.isEmpty();
        m_deadline.setRemainingTime(wait);
    }
    // Sent last, so that even an immediate answer finds the old reply cleared and the deadline
    // running.
    SendMeterCommand(command);
}

bool MeterLink::isWaiting()
{
    takeSerialData();
    const std::scoped_lock lock(m_mutex);
    return !m_reply && !m_deadline.hasExpired() && isConnected();
}

std::optional<QString> MeterLink::reply() const
{
    const std::scoped_lock lock(m_mutex);
    return m_reply;
}

void MeterLink::takeSerialData()
{
    if (!m_serial)
        return;
    if (const auto arrived = m_serial->read(); arrived)
        MeterDataAvailable(*arrived);
    else
        close();
}

void MeterLink::MeterDataAvailable(const QByteArray &bytes)
{
    constexpr qsizetype longestLine = 256;
    const std::scoped_lock lock(m_mutex);
    for (const char byte : bytes) {
        if (byte != '\n') {
            // A line of more than 256 bytes is dropped up to its line feed instead of growing
            // without end.
            m_lineIsStale |= m_line.size() == longestLine;
            if (!m_lineIsStale)
                m_line += byte;
            continue;
        }
        // Later lines do not replace the first reply, and lines after the deadline are dropped.
        if (!m_lineIsStale && !m_reply && !m_deadline.hasExpired())
            m_reply = platform::trim(platform::fromAnsi(m_line));
        m_line.clear();
        m_lineIsStale = false;
    }
}

} // namespace metrology
