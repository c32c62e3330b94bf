#pragma once

#include "platform/result.h"

#include <QByteArray>

#include <chrono>

namespace platform {

// The far end of a serial port that exists only on this machine, for simulated devices.
class PseudoTerminal
{
public:
    // Links it as the home folder's COM port of that number, until it is gone.
    static Result<PseudoTerminal> open(int portNumber);
    PseudoTerminal(PseudoTerminal &&other) noexcept;
    PseudoTerminal &operator=(PseudoTerminal &&other) noexcept;
    ~PseudoTerminal();

    // What has come within `wait`; nothing, too, while nobody has the port open.
    QByteArray read(std::chrono::milliseconds wait);
    void write(QByteArrayView bytes);

private:
    PseudoTerminal(int descriptor, QString link) : m_descriptor(descriptor), m_link(std::move(link)) {}

    int m_descriptor = -1;
    QString m_link;
};

} // namespace platform
