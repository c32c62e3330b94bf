#pragma once

#include <QByteArray>

namespace simulator {

// The boot loader of an SMB4 server, with the flash behind it.
class Smb4BootLoader
{
public:
    // A frame in, a frame out; empty for no answer.
    QByteArray receive(QByteArrayView frame);

    bool isRunning = false;
    bool hasApplication = true; // until the flash is erased, and again once an image has ended
    bool isWornOut = false;     // the flash's first byte can't be programmed
    QByteArray name = "SMB4 SERVER";
    quint8 major = 4, minor = 0;
    int erasures = 0;
    int slowAnswers = 2; // until all clients run
    QByteArray flash = QByteArray(0x200000, char(0xFF));

private:
    QByteArray carryOut(char command, QByteArrayView payload);
    void program(QByteArrayView record);
    QByteArray clientStatus();

    qint64 m_upperAddress = 0;
    int m_statusRequests = 0;
};

} // namespace simulator
