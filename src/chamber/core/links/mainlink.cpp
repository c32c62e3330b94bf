#include "chamber/core/links/mainlink.h"

#include "platform/time/ticker.h"

namespace chamber {

using namespace std::chrono;

MainLink::MainLink(MainLinkSettings settings, Manners manners, Wire wire)
    : m_settings(std::move(settings)),
      m_manners(manners),
      m_stop(wire.stop),
      m_datagrams(wire),
      m_serial(wire)
{}

Result<QByteArray> MainLink::PingController(int chamber, QByteArrayView request)
{
    return m_settings.usesIp ? askByDatagram(request) : askBySerialPort(chamber, request);
}

Result<QByteArray> MainLink::askByDatagram(QByteArrayView request)
{
    constexpr milliseconds limit = 1000ms;
    return m_datagrams.open(m_settings.address, m_settings.port, m_settings.port).and_then([&] {
        platform::sleepUnlessStopped(m_manners.beforeDatagram, m_stop);
        return m_datagrams.ask(request, limit);
    });
}

Result<QByteArray> MainLink::askBySerialPort(int chamber, QByteArrayView request)
{
    const bool isAddress = m_settings.isComPortAddress && m_manners.knowsComPortAsAddress;
    const int port = isAddress ? chamber : m_settings.comPort;
    if (const auto opened = m_serial.open(port, m_settings.serial); !opened) {
        return failure(isAddress ? "I/O overlap; retry connecting to COM " + QString::number(port)
                                 : opened.error());
    }
    SerialLink::Ending ending;
    ending.firstWithin -= m_manners.beforeWriting;
    if (m_manners.shortestLine > 0) {
        ending.isWhole = [shortest = m_manners.shortestLine](QByteArrayView soFar) {
            return soFar.size() >= shortest && soFar.endsWith("\r\n");
        };
    }
    platform::sleepUnlessStopped(m_manners.beforeWriting, m_stop);
    return m_serial.send(request).and_then([&] {
        platform::sleepUnlessStopped(m_manners.afterWriting, m_stop);
        ending.firstWithin -= m_manners.afterWriting;
        return m_serial.await(ending);
    });
}

} // namespace chamber
