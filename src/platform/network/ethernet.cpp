#include "platform/network/ethernet.h"

#include "platform/network/socket.h"
#include "platform/posix.h"
#include "platform/time/clock.h"

#include <fcntl.h>
#include <linux/rtnetlink.h>
#include <net/if.h>
#include <net/if_arp.h>
#include <netinet/in.h>
#include <netpacket/packet.h>
#include <pcap/pcap.h>
#include <poll.h>

namespace platform {
namespace {

// More than any frame of a board. The capture ring has slots of this size, so a larger one holds fewer
// frames.
constexpr int longestFrame = 2048;

QString dotted(const sockaddr *address)
{
    return address ? addressText(ntohl(reinterpret_cast<const sockaddr_in *>(address)->sin_addr.s_addr)) : "";
}

// Whether the adapter's first address has a limited lifetime.
bool isLeased(const char *name)
{
    const posix::Descriptor kernel(::socket(AF_NETLINK, SOCK_RAW | SOCK_CLOEXEC, NETLINK_ROUTE));
    const struct {
        nlmsghdr header;
        ifaddrmsg filter;
    } request{{sizeof request, RTM_GETADDR, NLM_F_REQUEST | NLM_F_DUMP}, {AF_INET}};
    if (::send(kernel.get(), &request, sizeof request, 0) < 0)
        return false;
    alignas(nlmsghdr) char answer[32768];
    auto size = ::recv(kernel.get(), answer, sizeof answer, 0);
    for (auto *entry = reinterpret_cast<nlmsghdr *>(answer); NLMSG_OK(entry, size);
         entry = NLMSG_NEXT(entry, size)) {
        const auto *found = static_cast<const ifaddrmsg *>(NLMSG_DATA(entry));
        if (entry->nlmsg_type == RTM_NEWADDR && found->ifa_index == ::if_nametoindex(name))
            return !(found->ifa_flags & IFA_F_PERMANENT);
    }
    return false;
}

bool isEthernet(const pcap_if_t &device)
{
    for (const pcap_addr *entry = device.addresses; entry; entry = entry->next) {
        if (entry->addr && entry->addr->sa_family == AF_PACKET) {
            return reinterpret_cast<const sockaddr_ll *>(entry->addr)->sll_hatype == ARPHRD_ETHER
                   && !(device.flags & PCAP_IF_WIRELESS);
        }
    }
    return false;
}

Adapter describe(const pcap_if_t &device)
{
    Adapter adapter{device.name,
                    device.description ? device.description : device.name,
                    {},
                    {},
                    isEthernet(device),
                    isLeased(device.name)};
    for (const pcap_addr *entry = device.addresses; entry && adapter.address.isEmpty(); entry = entry->next) {
        if (entry->addr && entry->addr->sa_family == AF_INET) {
            adapter.address = dotted(entry->addr);
            adapter.mask = dotted(entry->netmask);
        }
    }
    return adapter;
}

tl::unexpected<QString> cannotOpen(const QString &adapterName, const QString &reason)
{
    return failure(QString("Cannot open the network adapter \"%1\": %2.").arg(adapterName, reason));
}

} // namespace

Result<std::vector<Adapter>> listAdapters()
{
    char error[PCAP_ERRBUF_SIZE] = {};
    pcap_if_t *devices = nullptr;
    if (pcap_findalldevs(&devices, error) != 0)
        return failure(QString("Cannot list the network adapters: %1.").arg(error));
    std::vector<Adapter> adapters;
    for (const pcap_if_t *device = devices; device; device = device->next) {
        // libpcap also offers sources that are no adapters: "any", D-Bus, Bluetooth.
        if (::if_nametoindex(device->name) != 0)
            adapters.push_back(describe(*device));
    }
    pcap_freealldevs(devices);
    return adapters;
}

QString adapterDescription(const QString &name)
{
    const auto adapters = listAdapters().value_or(std::vector<Adapter>());
    const auto found = std::ranges::find(adapters, name, &Adapter::name);
    return found == adapters.end() ? QString("No description") : found->description;
}

Result<EthernetPort> EthernetPort::open(const QString &adapterName)
{
    // libpcap takes an empty name for all adapters at once.
    EthernetPort port;
    port.m_adapterName = adapterName;
    port.m_index = ::if_nametoindex(qUtf8Printable(adapterName));
    if (port.m_index == 0)
        return cannotOpen(adapterName, "there is no adapter of this name");
    char error[PCAP_ERRBUF_SIZE] = {};
    pcap_t *capture = pcap_create(qUtf8Printable(adapterName), error);
    if (!capture)
        return cannotOpen(adapterName, error);
    port.m_capture = std::shared_ptr<pcap_t>(capture, pcap_close);

    pcap_set_snaplen(capture, longestFrame);
    pcap_set_promisc(capture, 1);
    pcap_set_immediate_mode(capture, 1);
    const int status = pcap_activate(capture);
    if (status == PCAP_ERROR_PERM_DENIED || status == PCAP_ERROR_PROMISC_PERM_DENIED)
        return cannotOpen(adapterName,
                          "the program needs the capability CAP_NET_RAW (see docs/real-boards.md)");
    if (status < 0 && status != PCAP_ERROR)
        return cannotOpen(adapterName, pcap_statustostr(status));
    if (status < 0 || pcap_setdirection(capture, PCAP_D_IN) != 0)
        return cannotOpen(adapterName, pcap_geterr(capture));
    if (pcap_setnonblock(capture, 1, error) != 0)
        return cannotOpen(adapterName, error);
    // Or every program that this one starts could talk to the boards.
    ::fcntl(pcap_fileno(capture), F_SETFD, FD_CLOEXEC);
    return port;
}

Result<void> EthernetPort::send(QByteArrayView frame)
{
    auto *capture = static_cast<pcap_t *>(m_capture.get());
    if (!capture)
        return failure("Cannot send a frame: no network adapter is open.");
    if (pcap_inject(capture, frame.data(), size_t(frame.size())) >= 0)
        return {};
    if (!isAnotherNow())
        return failure(QString("Cannot send a frame: %1.").arg(pcap_geterr(capture)));
    return open(m_adapterName).and_then([&](EthernetPort &&opened) {
        *this = std::move(opened);
        return send(frame);
    });
}

bool EthernetPort::isAnotherNow() const
{
    const unsigned index = ::if_nametoindex(qUtf8Printable(m_adapterName));
    return index != 0 && index != m_index;
}

Result<QByteArrayView> EthernetPort::receive(std::chrono::microseconds wait)
{
    auto *capture = static_cast<pcap_t *>(m_capture.get());
    if (!capture)
        return failure("Cannot receive a frame: no network adapter is open.");
    const qint64 start = counterUs();
    for (;;) {
        pcap_pkthdr *header = nullptr;
        const u_char *bytes = nullptr;
        const int status = pcap_next_ex(capture, &header, &bytes);
        if (status > 0)
            return QByteArrayView(bytes, header->caplen);
        if (status < 0)
            return failure(QString("Cannot receive a frame: %1.").arg(pcap_geterr(capture)));
        const auto left = wait - std::chrono::microseconds(counterUs() - start);
        if (left.count() <= 0 || !posix::waitFor(pcap_get_selectable_fd(capture), POLLIN, left))
            return QByteArrayView();
    }
}

} // namespace platform
