#include "platform/processes/requests.h"

#include "platform/posix.h"

#include <fcntl.h>
#include <poll.h>
#include <sys/socket.h>
#include <sys/un.h>
#include <unistd.h>

#include <thread>

// Each request has a connection of its own to a socket in the folder of its name.
namespace platform {
namespace {

using namespace std::chrono_literals;
using posix::Descriptor;

struct Payload {
    qint64 wParam;
    qint64 lParam;
};

// A socket's path has 107 bytes at most, so it is reached through its open folder.
class Address
{
public:
    explicit Address(const QByteArray &folder) : m_folder(::open(folder.constData(), O_PATH | O_CLOEXEC))
    {
        qsnprintf(m_address.sun_path, sizeof m_address.sun_path, "/proc/self/fd/%d/socket", m_folder.get());
    }

    const char *path() const { return m_address.sun_path; }
    const sockaddr *get() const { return reinterpret_cast<const sockaddr *>(&m_address); }

private:
    Descriptor m_folder;
    sockaddr_un m_address{.sun_family = AF_UNIX};
};

Descriptor openSocket()
{
    return Descriptor(::socket(AF_UNIX, SOCK_SEQPACKET | SOCK_NONBLOCK | SOCK_CLOEXEC, 0));
}

bool send(const Descriptor &line, const Payload &payload)
{
    return ::send(line.get(), &payload, sizeof payload, MSG_NOSIGNAL) == sizeof payload;
}

bool receive(const Descriptor &line, Payload &payload, std::chrono::milliseconds limit)
{
    return posix::waitFor(line.get(), POLLIN, limit)
           && ::recv(line.get(), &payload, sizeof payload, MSG_DONTWAIT) == sizeof payload;
}

} // namespace

bool askProgram(const QString &name, qint64 wParam, qint64 lParam, std::chrono::milliseconds limit)
{
    const Address address(posix::meetingPlace("request", name));
    const Descriptor line = openSocket();
    Payload payload{wParam, lParam};
    return line && ::connect(line.get(), address.get(), sizeof(sockaddr_un)) == 0 && send(line, payload)
           && receive(line, payload, limit);
}

Result<RequestServer> RequestServer::serve(const QString &name, Handler handler)
{
    constexpr auto patience = 50ms;
    const QByteArray folder = posix::meetingPlace("request", name);
    posix::makeFolders(folder);
    const Address address(folder);
    ::unlink(address.path());
    Descriptor door = openSocket();
    if (!door || ::bind(door.get(), address.get(), sizeof(sockaddr_un)) != 0
        || ::listen(door.get(), SOMAXCONN) != 0)
        return posix::cannot("serve the request", name);

    RequestServer server;
    server.m_thread = std::make_shared<std::jthread>(
        [door = std::move(door), handler = std::move(handler), patience](const std::stop_token &stop) {
            while (!stop.stop_requested()) {
                if (!posix::waitFor(door.get(), POLLIN, patience))
                    continue;
                const Descriptor line(::accept4(door.get(), nullptr, nullptr, SOCK_CLOEXEC));
                if (Payload payload; line && receive(line, payload, patience)) {
                    handler(payload.wParam, payload.lParam);
                    send(line, payload);
                }
            }
        });
    return server;
}

} // namespace platform
