#pragma once

#include "net/tcpclient.h"
#include "platform/serial/serialport.h"

#include <QDeadlineTimer>

namespace metrology {

// A reading, from a whole reply line. Nothing for anything else, and for the meter's mark of an overload.
std::optional<double> meterReading(QStringView line);
// The meter's temperature as it is shown; empty for a reply that holds none.
QString ParseMeterNumber(QStringView reply);

// How long a reading may take that integrates over so many cycles of the mains.
std::chrono::milliseconds readingTime(int NPLC);

// Lines of SCPI to and from a laboratory meter, one query at a time. No call waits: its owner looks again.
class MeterLink
{
public:
    static constexpr quint16 scpiPort = 5025;

    ~MeterLink() { close(); }

    void beginConnect(const QString &address, quint16 port = scpiPort);
    Result<void> openSerial(int portNumber); // for an older meter: 9600 baud, two stop bits
    bool isConnecting() const { return m_isConnecting; }
    bool isConnected() const { return m_serial || (m_client && !m_isConnecting && m_client->GetConnected()); }
    void close();

    bool SendMeterCommand(const QString &command);

    // No line that had begun before counts as its reply.
    void query(const QString &command, std::chrono::milliseconds wait);
    bool isWaiting();
    std::optional<QString> reply() const; // trimmed

private:
    void takeSerialData();
    void MeterDataAvailable(const QByteArray &bytes);

    std::unique_ptr<net::THxTcpClient> m_client;
    std::atomic<bool> m_isConnecting = false;
    std::jthread m_connector;
    std::unique_ptr<platform::SerialPort> m_serial;

    mutable std::mutex m_mutex; // the receive thread fills what follows
    QByteArray m_line;
    bool m_lineIsStale = false;
    QDeadlineTimer m_deadline;
    std::optional<QString> m_reply;
};

} // namespace metrology
