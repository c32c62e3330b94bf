/*
 * Runs a simulated network device on real sockets, with faults on demand. The thread of a PeerHost
 * waits for readable sockets, lets Peer::serve() read a request and queue the reply in m_replies,
 * and then sends what is due. The queue is what lets replies come late, twice or in halves.
 * m_mutex guards the device against callers on other threads, but the wait itself runs without it.
 */
#include "simulator/common/peer.h"

#include <QProcess>

namespace simulator {

using namespace std::chrono_literals;
using platform::Socket;

namespace {

// Line ends stay, so a reader of lines still gets a whole but wrong one: "OK\r" becomes "Z^\r".
void garble(QByteArray &bytes)
{
    for (char &byte : bytes) {
        if (byte != '\r' && byte != '\n')
            byte ^= 0x15;
    }
}

} // namespace

Result<void> setReachable(quint32 address, bool reachable)
{
    if (qEnvironmentVariableIsEmpty("TREVIK_PRIVATE_NETWORK"))
        return failure("A simulated device can vanish only in the private network.");
    const QString text = platform::addressText(address);
    // Hiding adds an unreachable route and showing deletes it, so the calls have to alternate. A
    // command that cannot start also gives a nonzero result.
    if (QProcess::execute("ip", {"route", reachable ? "del" : "add", "unreachable", text, "table", "local"})
        != 0)
        return failure("Cannot change the route to " + text + '.');
    return {};
}

Result<void> Peer::open()
{
    // UDP comes first, because send() takes the front line for the first UDP port.
    for (const Role role : {Role::Datagrams, Role::Listener}) {
        const bool isUdp = role == Role::Datagrams;
        for (const quint16 port : isUdp ? m_ports.udp : m_ports.tcp) {
            const platform::Endpoint local{m_address, port};
            auto socket = Socket::open(isUdp ? Socket::Kind::Udp : Socket::Kind::Tcp);
            const auto bound = socket.and_then(
                [&](Socket &open) { return isUdp ? open.bind(local) : open.listen(local, 4); });
            if (!bound)
                return failure("Cannot listen at " + platform::endpointText(local) + ": "
                               + bound.error().reason());
            m_lines.push_back({std::make_shared<Socket>(std::move(*socket)), role, port});
        }
    }
    return {};
}

// Connections are only marked here. The serving thread may be waiting on their sockets without the
// lock, so it erases them itself.
void Peer::powerCycle()
{
    for (Line &line : m_lines)
        line.isClosed = line.role == Role::Connection;
    m_replies.clear();
    m_lateCopies.clear();
    restart();
}

void Peer::send(platform::Endpoint to, QByteArrayView bytes)
{
    if (!faults.silent && !m_ports.udp.empty())
        std::ignore = m_lines.front().socket->sendTo(to, bytes);
}

void Peer::serve(Line &line)
{
    if (line.role == Role::Listener) {
        if (auto accepted = line.socket->accept())
            m_lines.push_back({std::make_shared<Socket>(std::move(*accepted)), Role::Connection, line.port});
        return;
    }

    const bool isConnection = line.role == Role::Connection;
    std::array<char, 4096> buffer;
    const auto received = line.socket->receive(buffer);
    // An error or zero bytes end a connection; an empty datagram closes nothing.
    if (isConnection && (!received || (*received && (*received)->size == 0)))
        line.isClosed = true;
    // The bytes have been read by now, so what comes during silence is gone and gets no answer
    // afterwards.
    if (line.isClosed || !received || !*received || faults.silent || useUp(faults.lostRequests))
        return;

    const auto from =
        isConnection ? line.socket->peerEndpoint().value_or(platform::Endpoint()) : (*received)->from;
    // The device carries the request out even if its reply then gets lost, so a repeated request
    // meets a device that has already acted.
    QByteArray reply = receive(line.port, {buffer.data(), (*received)->size}, from);
    if (reply.isEmpty() || useUp(faults.lostReplies))
        return;
    if (useUp(faults.garbledReplies))
        garble(reply);

    constexpr qsizetype longestWhole = 4;
    const auto due = Clock::now() + (useUp(faults.lateReplies) ? faults.delay : 0ms);
    // A reply of 9 bytes goes out as 4 and then 5; one of up to 4 bytes stays whole.
    if (isConnection && answersInPieces && reply.size() > longestWhole) {
        m_replies.push_back({due, line.socket, std::nullopt, reply.first(reply.size() / 2)});
        m_replies.push_back({due + betweenPieces, line.socket, std::nullopt, reply.sliced(reply.size() / 2)});
    } else {
        const Reply whole{due, line.socket, isConnection ? std::nullopt : std::optional(replyAddress(from)),
                          reply};
        // Copies held back from earlier requests go ahead of the new reply, so the client meets a
        // stale answer first.
        m_replies.splice(m_replies.end(), m_lateCopies);
        m_replies.push_back(whole);
        if (!isConnection && useUp(faults.bursts))
            (faults.bursts % 2 ? m_lateCopies : m_replies).push_back(whole);
    }
}

void Peer::sendDueReplies()
{
    std::erase_if(m_replies, [](const Reply &reply) {
        if (reply.due > Clock::now())
            return false;
        // The queue does not keep a socket alive: replies to a connection that has been erased are
        // dropped.
        if (const auto socket = reply.socket.lock())
            std::ignore =
                reply.to ? socket->sendTo(*reply.to, reply.bytes) : socket->send(reply.bytes, 100ms);
        return true;
    });
}

std::chrono::milliseconds Peer::timeToRest() const
{
    Clock::duration rest = timeToTick();
    for (const Reply &reply : m_replies)
        rest = std::min(rest, reply.due - Clock::now());
    // Rounding up avoids waking just before a reply is due: 2.3 ms becomes 3 ms. An overdue one
    // still gives 1 ms.
    return std::clamp(std::chrono::ceil<std::chrono::milliseconds>(rest), 1ms, longestRest);
}

// Puts the route back if the device had vanished. Then m_thread, the last member, is stopped and
// joined before the peer and the mutex it uses go.
PeerHost::~PeerHost()
{
    std::ignore = reappear();
}

Result<void> PeerHost::switchOn()
{
    return m_peer->open().map(
        [&] { m_thread = std::jthread([this](const std::stop_token &stop) { serve(stop); }); });
}

void PeerHost::setFaults(const Faults &faults)
{
    const std::scoped_lock lock(m_mutex);
    m_peer->faults = faults;
}

void PeerHost::powerCycle()
{
    const std::scoped_lock lock(m_mutex);
    m_peer->powerCycle();
}

// Listeners and connections are left out: serving a listener would add a line, while the other
// thread may be reading the list without the lock.
void PeerHost::catchUp()
{
    const std::scoped_lock lock(m_mutex);
    for (Peer::Line &line : m_peer->m_lines) {
        while (line.role == Peer::Role::Datagrams && line.socket->canRead(0us))
            m_peer->serve(line);
    }
}

Result<void> PeerHost::setPlugged(bool plugged)
{
    if (std::exchange(m_isPlugged, plugged) == plugged)
        return {};
    // This replaces all faults, so those set before do not survive a change in either direction.
    setFaults({.silent = !plugged});
    return setReachable(m_peer->address(), plugged);
}

// Only this thread adds and removes lines.
void PeerHost::serve(const std::stop_token &stop)
{
    // Without this a stop would have to wait until the rest is over.
    const std::stop_callback wakeToStop(stop, [this] { m_watch.wake(); });
    std::chrono::milliseconds rest(0);
    std::list<Peer::Line> &lines = m_peer->m_lines;
    while (!stop.stop_requested()) {
        std::vector<const Socket *> sockets;
        for (const Peer::Line &line : lines)
            sockets.push_back(line.socket.get());
        const std::vector<size_t> readable = m_watch.wait(sockets, rest);

        const std::scoped_lock lock(m_mutex);
        // The indices still fit the list: accepted connections go to its end, and closed lines are
        // erased only after this loop.
        for (const size_t index : readable)
            m_peer->serve(*std::next(lines.begin(), std::ptrdiff_t(index)));
        m_peer->tick();
        m_peer->sendDueReplies();
        std::erase_if(lines, std::mem_fn(&Peer::Line::isClosed));
        rest = m_peer->timeToRest();
    }
}

} // namespace simulator
