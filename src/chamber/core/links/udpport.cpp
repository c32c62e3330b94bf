#include "chamber/core/links/udpport.h"

namespace chamber {

UdpLink &UdpPort::linkTo(quint32 address)
{
    const std::scoped_lock lock(m_mutex);
    return m_links.try_emplace(address, m_wire).first->second;
}

Result<QByteArray> UdpPort::ask(const platform::Endpoint &chamber, QByteArrayView request,
                                std::chrono::milliseconds limit, const UdpLink::IsReply &isReply)
{
    UdpLink &link = linkTo(chamber.address);
    return link.open(platform::addressText(chamber.address), chamber.port, m_port).and_then([&] {
        return link.ask(request, limit, isReply);
    });
}

} // namespace chamber
