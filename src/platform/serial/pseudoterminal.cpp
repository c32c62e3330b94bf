#include "platform/serial/pseudoterminal.h"

#include "platform/files/paths.h"
#include "platform/posix.h"
#include "platform/time/clock.h"

#include <QDir>
#include <QFile>

#include <cstdlib>
#include <fcntl.h>
#include <poll.h>
#include <unistd.h>

namespace platform {

Result<PseudoTerminal> PseudoTerminal::open(int portNumber)
{
    posix::Descriptor terminal(::posix_openpt(O_RDWR | O_NOCTTY | O_NONBLOCK | O_CLOEXEC));
    const char *device = nullptr;
    if (!terminal || ::grantpt(terminal.get()) != 0 || ::unlockpt(terminal.get()) != 0
        || !(device = ::ptsname(terminal.get())))
        return posix::cannot("open", "a pseudo terminal");
    const QString folder = homeFolder() + "/devices", link = folder + "/com" + QString::number(portNumber);
    QFile::remove(link);
    if (!QDir().mkpath(folder) || !QFile::link(device, link))
        return failure(QString("Cannot link \"%1\" to a pseudo terminal.").arg(link));
    return PseudoTerminal(terminal.release(), link);
}

PseudoTerminal::PseudoTerminal(PseudoTerminal &&other) noexcept
    : m_descriptor(std::exchange(other.m_descriptor, -1)), m_link(std::exchange(other.m_link, {}))
{}

PseudoTerminal &PseudoTerminal::operator=(PseudoTerminal &&other) noexcept
{
    std::swap(m_descriptor, other.m_descriptor);
    std::swap(m_link, other.m_link);
    return *this;
}

PseudoTerminal::~PseudoTerminal()
{
    if (m_descriptor < 0)
        return;
    QFile::remove(m_link);
    ::close(m_descriptor);
}

QByteArray PseudoTerminal::read(std::chrono::milliseconds wait)
{
    std::array<char, 1024> buffer;
    const bool hasNews = posix::waitFor(m_descriptor, POLLIN, wait);
    const auto size = hasNews ? ::read(m_descriptor, buffer.data(), buffer.size()) : 0;
    if (size > 0)
        return {buffer.data(), qsizetype(size)};
    if (hasNews)
        sleepMs(wait.count()); // nobody has the port open, which poll() reports at once
    return {};
}

void PseudoTerminal::write(QByteArrayView bytes)
{
    posix::writeAll(m_descriptor, bytes);
}

} // namespace platform
