#pragma once

#include "platform/result.h"

#include <QByteArray>

#include <chrono>
#include <memory>
#include <vector>

class QSerialPort;

namespace platform {

// Port n is "devices/comN" in the home folder (link the adapter there), or else the machine's n-th built-in
// port.
QString serialDevice(int portNumber);
std::vector<int> serialPorts(); // the numbers of those that are there, in order

enum class Parity { None, Odd, Even, Mark, Space };

struct SerialSettings {
    int baud = 9600;
    bool twoStopBits = false;
    Parity parity = Parity::None;
    bool sevenDataBits = false;
};

// Without handshake. Bytes come and go while its thread processes events or waits for an arrival.
class SerialPort
{
public:
    SerialPort();
    ~SerialPort();

    Result<void> open(int portNumber, SerialSettings settings = {});
    Result<void> write(QByteArrayView bytes);
    // All that has arrived. A failure when the line has broken since it was opened.
    Result<QByteArray> read();
    Result<void> dropArrivals();
    // For a thread without an event loop of its own; ends early as soon as something has arrived.
    void waitForArrival(std::chrono::milliseconds limit);

private:
    Result<void> state() const;

    std::unique_ptr<QSerialPort> m_port;
};

} // namespace platform
