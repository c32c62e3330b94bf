#pragma once

#include "platform/result.h"

#include <QByteArray>

#include <memory>

class QSerialPort;

namespace platform {

// Port n is "devices/comN" in the home folder (link the adapter there), or else the machine's n-th built-in
// port.
QString serialDevice(int portNumber);

struct SerialSettings {
    int baud = 9600;
    bool twoStopBits = false;
};

// Eight data bits without parity or handshake. No call waits: bytes come and go while events are processed.
class SerialPort
{
public:
    SerialPort();
    ~SerialPort();

    Result<void> open(int portNumber, SerialSettings settings = {});
    Result<void> write(QByteArrayView bytes);
    // All that has arrived. A failure when the line has broken since it was opened.
    Result<QByteArray> read();

private:
    Result<void> state() const;

    std::unique_ptr<QSerialPort> m_port;
};

} // namespace platform
