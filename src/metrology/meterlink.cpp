#include "metrology/meterlink.h"

#include "platform/numbers.h"
#include "platform/text.h"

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
    if (const qsizetype exponent = number.indexOf(u'E'); exponent >= 0)
        number.truncate(exponent + exponentLength);
    const std::optional<double> value = meterReading(number);
    return value ? platform::formatMask(u"0.0", *value) : QString();
}

std::chrono::milliseconds readingTime(int NPLC)
{
    constexpr auto roundTrip = 500ms, mainsCycle = 20ms;
    return roundTrip + 2 * NPLC * mainsCycle; // the meter measures its zero too
}

void MeterLink::beginConnect(const QString &address)
{
    close();
    auto client = std::make_unique<net::THxTcpClient>();
    client->Synchronized = false;
    client->OnDataAvailable = [this](const QByteArray &bytes) { MeterDataAvailable(bytes); };
    const std::optional<quint32> number = platform::parseAddress(address);
    if (!number || !client->SetAddress(platform::addressText(*number))
        || !client->SetPort(QString::number(scpiPort)))
        return;
    m_client = std::move(client);
    m_isConnecting = true;
    m_connector = std::jthread([this](const std::stop_token &stop) {
        std::ignore = m_client->Connect(stop); // isConnected tells
        m_isConnecting = false;
    });
}

void MeterLink::close()
{
    m_connector = {};
    m_client.reset();
    m_line.clear();
    m_lineIsStale = false;
    m_deadline = {};
}

bool MeterLink::SendMeterCommand(const QString &command)
{
    return isConnected() && m_client->SendData(platform::toAnsi(command) + "\r\n");
}

void MeterLink::query(const QString &command, std::chrono::milliseconds wait)
{
    {
        const std::scoped_lock lock(m_mutex);
        m_reply.reset();
        m_lineIsStale |= !m_line.isEmpty();
        m_deadline.setRemainingTime(wait);
    }
    SendMeterCommand(command);
}

bool MeterLink::isWaiting() const
{
    const std::scoped_lock lock(m_mutex);
    return !m_reply && !m_deadline.hasExpired() && isConnected();
}

std::optional<QString> MeterLink::reply() const
{
    const std::scoped_lock lock(m_mutex);
    return m_reply;
}

void MeterLink::MeterDataAvailable(const QByteArray &bytes)
{
    constexpr qsizetype longestLine = 256;
    const std::scoped_lock lock(m_mutex);
    for (const char byte : bytes) {
        if (byte != '\n') {
            m_lineIsStale |= m_line.size() == longestLine;
            if (!m_lineIsStale)
                m_line += byte;
            continue;
        }
        if (!m_lineIsStale && !m_reply && !m_deadline.hasExpired())
            m_reply = platform::trim(platform::fromAnsi(m_line));
        m_line.clear();
        m_lineIsStale = false;
    }
}

} // namespace metrology
