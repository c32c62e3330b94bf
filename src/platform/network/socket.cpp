/*
 * Wraps IPv4 sockets so that waits end at a limit that the caller sets. The sockets are
 * nonblocking: send and receive try the system call first, and on EAGAIN poll for the time left
 * and try again. Address translates between Endpoint, in host byte order, and the kernel's network
 * order. failed and checked read errno, so no other call that may change it can come between the
 * system call and them. SocketWatch polls many sockets at once, together with an eventfd through
 * which other threads end its wait.
 */
#include "platform/network/socket.h"

#include "platform/posix.h"

#include <netinet/in.h>
#include <netinet/tcp.h>
#include <poll.h>
#include <sys/eventfd.h>
#include <sys/ioctl.h>
#include <sys/socket.h>
#include <unistd.h>

namespace platform {
namespace {

using namespace std::chrono;

// send and receive rely on the first flag to get EAGAIN instead of blocking. The second keeps
// descriptors from being passed on to programs that this one starts.
constexpr int socketFlags = SOCK_NONBLOCK | SOCK_CLOEXEC;

struct Address {
    explicit Address(Endpoint endpoint = {})
        : value{AF_INET, htons(endpoint.port), {htonl(endpoint.address)}, {}}
    {}

    Endpoint endpoint() const { return {ntohl(value.sin_addr.s_addr), ntohs(value.sin_port)}; }
    sockaddr *raw() { return reinterpret_cast<sockaddr *>(&value); }

    sockaddr_in value;
    // Goes both ways: the calls that fill in an address read from it how much room there is, and
    // write back how much they used.
    socklen_t length = sizeof value;
};

// The default argument is evaluated where failed is called, so it picks up the errno of the system
// call just before.
tl::unexpected<SocketError> failed(int error = errno)
{
    return tl::unexpected(SocketError{error});
}

SocketResult<void> checked(qint64 result)
{
    if (result < 0)
        return failed();
    return {};
}

void switchOn(int socket, int option)
{
    const int on = 1;
    ::setsockopt(socket, SOL_SOCKET, option, &on, sizeof on);
}

// Negative once `end` has passed: receive stops at that, and posix::waitFor takes it as 0.
microseconds timeUntil(steady_clock::time_point end)
{
    return duration_cast<microseconds>(end - steady_clock::now());
}

} // namespace

std::optional<quint32> parseAddress(QStringView dotted)
{
    // QChar::isDigit would also let the digits of other scripts through.
    const auto isDigit = [](QChar c) { return c >= u'0' && c <= u'9'; };
    const auto parts = dotted.trimmed().split(u'.');
    if (parts.size() != 4)
        return std::nullopt;
    quint32 address = 0;
    for (const QStringView part : parts) {
        if (part.isEmpty() || part.size() > 3 || !std::ranges::all_of(part, isDigit) || part.toUInt() > 255)
            return std::nullopt;
        address = address << 8 | part.toUInt();
    }
    return address;
}

QString addressText(quint32 address)
{
    // The shift binds tighter than the mask: index 3 of 0xC0A87E64 gives 0xC0, which is 192.
    const auto byte = [&](int index) { return QString::number(address >> 8 * index & 0xFF); };
    return QStringList{byte(3), byte(2), byte(1), byte(0)}.join(u'.');
}

QString endpointText(Endpoint endpoint)
{
    return addressText(endpoint.address) + u':' + QString::number(endpoint.port);
}

// Several native errors can share a number, as EACCES and EPERM share 10013, so the way back isn't
// unique. That is why the struct keeps the native one, which reason needs.
int SocketError::number() const
{
    static const std::map<int, int> numbers = {{0, 0},
                                               {EINTR, 10004},
                                               {EBADF, 10009},
                                               {EACCES, 10013},
                                               {EPERM, 10013},
                                               {EFAULT, 10014},
                                               {EINVAL, 10022},
                                               {EMFILE, 10024},
                                               {ENFILE, 10024},
                                               {EAGAIN, 10035},
                                               {EINPROGRESS, 10036},
                                               {EALREADY, 10037},
                                               {ENOTSOCK, 10038},
                                               {EDESTADDRREQ, 10039},
                                               {EMSGSIZE, 10040},
                                               {EPROTOTYPE, 10041},
                                               {ENOPROTOOPT, 10042},
                                               {EPROTONOSUPPORT, 10043},
                                               {ESOCKTNOSUPPORT, 10044},
                                               {EOPNOTSUPP, 10045},
                                               {EPFNOSUPPORT, 10046},
                                               {EAFNOSUPPORT, 10047},
                                               {EADDRINUSE, 10048},
                                               {EADDRNOTAVAIL, 10049},
                                               {ENETDOWN, 10050},
                                               {ENETUNREACH, 10051},
                                               {ENETRESET, 10052},
                                               {ECONNABORTED, 10053},
                                               {ECONNRESET, 10054},
                                               {ENOBUFS, 10055},
                                               {ENOMEM, 10055},
                                               {EISCONN, 10056},
                                               {ENOTCONN, 10057},
                                               {ESHUTDOWN, 10058},
                                               {EPIPE, 10058},
                                               {ETOOMANYREFS, 10059},
                                               {ETIMEDOUT, 10060},
                                               {ECONNREFUSED, 10061},
                                               {EHOSTDOWN, 10064},
                                               {EHOSTUNREACH, 10065}};
    const auto found = numbers.find(native);
    return found == numbers.end() ? -1 : found->second;
}

QString SocketError::reason() const
{
    return posix::reason(native);
}

SocketResult<Socket> Socket::open(Kind kind)
{
    const int descriptor = ::socket(AF_INET, (kind == Kind::Tcp ? SOCK_STREAM : SOCK_DGRAM) | socketFlags, 0);
    return checked(descriptor).map([&] { return Socket(descriptor); });
}

// The source is left with -1, which its destructor passes over.
Socket::Socket(Socket &&other) noexcept : m_descriptor(std::exchange(other.m_descriptor, -1)) {}

Socket &Socket::operator=(Socket &&other) noexcept
{
    // Holding 5 and given 7, the inner exchange takes 7 and leaves -1 behind, the outer one stores
    // 7 and hands out 5, and `old` closes 5 on return. A socket assigned to itself gets its own
    // descriptor back, and nothing is closed.
    const posix::Descriptor old(std::exchange(m_descriptor, std::exchange(other.m_descriptor, -1)));
    return *this;
}

Socket::~Socket()
{
    if (m_descriptor >= 0)
        ::close(m_descriptor);
}

// The kernel cuts a request above its maximum without an error, so the size has to be read back.
// When 65536 is granted, it reports 131072, and half of that is returned.
int Socket::setReceiveBuffer(int bytes)
{
    ::setsockopt(m_descriptor, SOL_SOCKET, SO_RCVBUF, &bytes, sizeof bytes);
    int doubled = 0; // the kernel adds as much again for its own records
    socklen_t size = sizeof doubled;
    ::getsockopt(m_descriptor, SOL_SOCKET, SO_RCVBUF, &doubled, &size);
    return doubled / 2;
}

void Socket::allowBroadcast()
{
    switchOn(m_descriptor, SO_BROADCAST);
}

SocketResult<void> Socket::bind(Endpoint local)
{
    Address address(local);
    return checked(::bind(m_descriptor, address.raw(), address.length));
}

SocketResult<void> Socket::listen(Endpoint local, int backlog)
{
    // Has to come before bind, which would otherwise fail while old connections of this port
    // linger in TIME_WAIT.
    switchOn(m_descriptor, SO_REUSEADDR);
    return bind(local).and_then([&] { return checked(::listen(m_descriptor, backlog)); });
}

SocketResult<Socket> Socket::accept()
{
    // On Linux an accepted socket doesn't inherit these flags from the listener. With no
    // connection pending, a nonblocking listener fails here at once with EAGAIN, so wait with
    // canRead first.
    const int descriptor = ::accept4(m_descriptor, nullptr, nullptr, socketFlags);
    return checked(descriptor).map([&] { return Socket(descriptor); });
}

// Starts the connection, waits until the socket is writable and then asks how it went. A datagram
// socket takes the same path, but has no handshake to wait for.
SocketResult<void> Socket::connect(Endpoint peer, milliseconds limit)
{
    // Linux would take the address 0 for this machine.
    if (peer.address == 0)
        return failed(EADDRNOTAVAIL);
    switchOn(m_descriptor, SO_REUSEADDR);
    // Instruments rely on the pauses between their commands, so none is held back to join the next.
    const int atOnce = 1;
    ::setsockopt(m_descriptor, IPPROTO_TCP, TCP_NODELAY, &atOnce, sizeof atOnce);
    Address address(peer);
    // EINPROGRESS is the usual answer of a nonblocking TCP socket: the handshake has begun, and
    // its outcome comes later.
    if (::connect(m_descriptor, address.raw(), address.length) != 0 && errno != EINPROGRESS)
        return failed();
    // The kernel goes on with a TCP attempt after this, until the socket is closed.
    if (!canWrite(limit))
        return failed(ETIMEDOUT);
    // A socket becomes writable when the attempt has failed, too. Only SO_ERROR tells the two
    // apart.
    int error = 0;
    socklen_t length = sizeof error;
    ::getsockopt(m_descriptor, SOL_SOCKET, SO_ERROR, &error, &length);
    if (error != 0)
        return failed(error);
    // Retrying a dead local port, a socket is sooner or later given that very port and connects to itself.
    if (localEndpoint().value_or(peer) == peer)
        return failed(ECONNREFUSED);
    return {};
}

void Socket::shutDown()
{
    ::shutdown(m_descriptor, SHUT_RDWR);
}

SocketResult<Endpoint> Socket::localEndpoint() const
{
    Address address;
    return checked(::getsockname(m_descriptor, address.raw(), &address.length)).map([&] {
        return address.endpoint();
    });
}

SocketResult<Endpoint> Socket::peerEndpoint() const
{
    Address address;
    return checked(::getpeername(m_descriptor, address.raw(), &address.length)).map([&] {
        return address.endpoint();
    });
}

// Also true at the end of a connection or on a socket error, as a read then returns at once.
bool Socket::canRead(microseconds wait) const
{
    return posix::waitFor(m_descriptor, POLLIN, wait);
}

bool Socket::canWrite(microseconds wait) const
{
    return posix::waitFor(m_descriptor, POLLOUT, wait);
}

// On TCP these are all the unread bytes, on a datagram socket those of the next datagram only.
SocketResult<qsizetype> Socket::bytesWaiting() const
{
    int count = 0;
    return checked(::ioctl(m_descriptor, FIONREAD, &count)).map([&] { return qsizetype(count); });
}

// The limit covers the whole call and not each part. After a failure some of the bytes may already
// be on their way, so sending them all again could repeat the beginning.
SocketResult<void> Socket::send(QByteArrayView bytes, milliseconds limit)
{
    const auto end = steady_clock::now() + limit;
    while (!bytes.isEmpty()) {
        // Without MSG_NOSIGNAL, writing to a connection that the peer has closed would raise
        // SIGPIPE, which by default ends the process. The kernel may also take only a part: after
        // 600 of 1000 bytes, the loop goes on with the other 400.
        const auto sent = ::send(m_descriptor, bytes.data(), size_t(bytes.size()), MSG_NOSIGNAL);
        if (sent >= 0)
            bytes = bytes.sliced(sent);
        else if (errno != EAGAIN)
            return failed();
        else if (!canWrite(timeUntil(end)))
            return failed(ETIMEDOUT);
    }
    return {};
}

SocketResult<void> Socket::sendTo(Endpoint to, QByteArrayView bytes)
{
    // Refused for the same reason as in connect.
    if (to.address == 0)
        return failed(EADDRNOTAVAIL);
    Address address(to);
    return checked(::sendto(m_descriptor, bytes.data(), size_t(bytes.size()), MSG_NOSIGNAL, address.raw(),
                            address.length));
}

// Reads first and waits afterwards, so a wait of 0 or less still delivers what is already there.
SocketResult<std::optional<Socket::Received>> Socket::receive(std::span<char> buffer, microseconds wait)
{
    const auto end = steady_clock::now() + wait;
    for (;;) {
        Address from;
        const auto size = ::recvfrom(m_descriptor, buffer.data(), buffer.size(), 0, from.raw(), &from.length);
        if (size >= 0)
            return Received{size, from.endpoint()};
        if (errno != EAGAIN)
            return failed();
        // Being readable is no promise: another thread may take the data first, or the kernel may
        // drop a damaged datagram. The next read then gives EAGAIN again, and the wait goes on
        // with what is left of the time.
        if (const microseconds left = timeUntil(end); left <= 0us || !canRead(left))
            return std::nullopt;
    }
}

// Should the process be out of descriptors, waits merely last to their limit.
SocketWatch::SocketWatch() : m_signal(::eventfd(0, EFD_NONBLOCK | EFD_CLOEXEC)) {}

SocketWatch::~SocketWatch()
{
    if (m_signal >= 0)
        ::close(m_signal);
}

// An empty result can mean that the time is up, that wake was called or that poll failed, so
// callers should check their own state. A negative limit waits without end.
std::vector<size_t> SocketWatch::wait(std::span<const Socket *const> sockets, milliseconds limit)
{
    std::vector<pollfd> requests;
    // poll ignores an entry of -1 but keeps its place, so requests and sockets have the same
    // indexes. The signal goes last for the same reason.
    for (const Socket *socket : sockets)
        requests.push_back({socket ? socket->m_descriptor : -1, POLLIN, 0});
    requests.push_back({m_signal, POLLIN, 0});
    ::poll(requests.data(), requests.size(), int(limit.count()));

    // Reading sets the counter back to 0, so several wakes end one wait together. Left unread, it
    // would end every later wait at once.
    if (eventfd_t wakes = 0; requests.back().revents != 0)
        ::eventfd_read(m_signal, &wakes);
    std::vector<size_t> readable;
    for (size_t i = 0; i < sockets.size(); ++i) {
        // Errors and hang-ups count as well, so that the caller reads and learns of them.
        if (requests[i].revents != 0)
            readable.push_back(i);
    }
    return readable;
}

void SocketWatch::wake()
{
    ::eventfd_write(m_signal, 1);
}

} // namespace platform
