#include "platform/serial/serialport.h"

#include "platform/files/paths.h"
#include "platform/texts/numbers.h"

#include <QDir>
#include <QSerialPort>
#include <QSerialPortInfo>

#include <set>

namespace platform {
namespace {

QSerialPort::Parity systemParity(Parity parity)
{
    switch (parity) {
    case Parity::Odd:
        return QSerialPort::OddParity;
    case Parity::Even:
        return QSerialPort::EvenParity;
    case Parity::Mark:
        return QSerialPort::MarkParity;
    case Parity::Space:
        return QSerialPort::SpaceParity;
    case Parity::None:
        break;
    }
    return QSerialPort::NoParity;
}

} // namespace

QString serialDevice(int portNumber)
{
    const QFileInfo link(homeFolder() + "/devices/com" + QString::number(portNumber));
    return link.isSymLink() ? link.symLinkTarget() : "/dev/ttyS" + QString::number(portNumber - 1);
}

std::vector<int> serialPorts()
{
    std::set<int> numbers;
    const QString link = "com", builtIn = "ttyS";
    for (const QFileInfo &file : QDir(homeFolder() + "/devices").entryInfoList({link + '*'})) {
        if (const auto number = parseInt(file.fileName().sliced(link.size())); number && file.exists())
            numbers.insert(*number);
    }
    for (const QSerialPortInfo &port : QSerialPortInfo::availablePorts()) {
        const auto number = port.portName().startsWith(builtIn)
                                ? parseInt(port.portName().sliced(builtIn.size()))
                                : std::nullopt;
        if (number && serialDevice(*number + 1) == port.systemLocation())
            numbers.insert(*number + 1);
    }
    return {numbers.begin(), numbers.end()};
}

SerialPort::SerialPort() : m_port(std::make_unique<QSerialPort>()) {}

SerialPort::~SerialPort() = default;

Result<void> SerialPort::open(int portNumber, SerialSettings settings)
{
    m_port->setPortName(serialDevice(portNumber));
    m_port->setBaudRate(settings.baud);
    m_port->setStopBits(settings.twoStopBits ? QSerialPort::TwoStop : QSerialPort::OneStop);
    m_port->setParity(systemParity(settings.parity));
    m_port->setDataBits(settings.sevenDataBits ? QSerialPort::Data7 : QSerialPort::Data8);
    m_port->open(QIODevice::ReadWrite);
    return state();
}

Result<void> SerialPort::write(QByteArrayView bytes)
{
    return state().and_then([&] {
        m_port->write(bytes.data(), bytes.size());
        m_port->flush();
        return state();
    });
}

Result<QByteArray> SerialPort::read()
{
    return state().map([&] { return m_port->readAll(); });
}

Result<void> SerialPort::dropArrivals()
{
    return state().and_then([&] {
        m_port->clear(QSerialPort::Input);
        return state();
    });
}

void SerialPort::waitForArrival(std::chrono::milliseconds limit)
{
    if (m_port->bytesAvailable() > 0)
        return;
    m_port->waitForReadyRead(int(limit.count()));
    if (m_port->error() == QSerialPort::TimeoutError)
        m_port->clearError();
}

Result<void> SerialPort::state() const
{
    if (m_port->isOpen() && m_port->error() == QSerialPort::NoError)
        return {};
    return failure(QString("Serial port %1: %2.").arg(m_port->portName(), m_port->errorString()));
}

} // namespace platform
