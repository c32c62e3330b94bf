#pragma once

#include "platform/network/socket.h"
#include "simulator/common/device.h"

#include <list>
#include <mutex>
#include <thread>

namespace simulator {

// Takes an address out of the private network, so that not even a ping reaches it, or brings it back.
Result<void> setReachable(quint32 address, bool reachable);

// A device beside the boards that speaks a protocol of its own over UDP or TCP. Of the faults it knows
// `silent`, the lost, late and garbled requests and replies, and datagrams that come twice, of which every
// other copy comes behind the next request. A NetworkedPeer brings it to life.
class Peer
{
public:
    struct Ports {
        std::vector<quint16> udp;
        std::vector<quint16> tcp;
    };

    Peer(quint32 address, Ports ports) : m_address(address), m_ports(std::move(ports)) {}
    virtual ~Peer() = default;

    quint32 address() const { return m_address; }
    // As after a loss of power: its connections are gone, and what restart() forgets.
    void powerCycle();

    Faults faults;
    bool answersInPieces = false; // on a connection, all but the shortest replies come in two halves
    std::chrono::milliseconds betweenPieces{2};

protected:
    using Clock = std::chrono::steady_clock;
    static constexpr std::chrono::milliseconds longestRest{100};

    // A datagram, or the bytes that came on a connection. Returns the reply; an empty one is none.
    virtual QByteArray receive(quint16 port, QByteArrayView bytes, platform::Endpoint from) = 0;
    // Where the reply to a datagram goes.
    virtual platform::Endpoint replyAddress(platform::Endpoint sender) const { return sender; }
    // After each request and each look from outside, and at the latest when `timeToTick` has passed.
    virtual void tick() {}
    virtual Clock::duration timeToTick() const { return longestRest; }
    virtual void restart() {}

    // From its first UDP port.
    void send(platform::Endpoint to, QByteArrayView bytes);

private:
    friend class PeerHost;

    enum class Role { Datagrams, Listener, Connection };
    struct Line {
        std::shared_ptr<platform::Socket> socket;
        Role role;
        quint16 port;
        bool isClosed = false;
    };
    struct Reply {
        Clock::time_point due;
        std::weak_ptr<platform::Socket> socket;
        std::optional<platform::Endpoint> to; // nothing on a connection
        QByteArray bytes;
    };

    Result<void> open();
    void serve(Line &line);
    void sendDueReplies();
    std::chrono::milliseconds timeToRest() const;

    quint32 m_address;
    Ports m_ports;
    std::list<Line> m_lines;
    std::list<Reply> m_replies;
    std::list<Reply> m_lateCopies; // they come behind the next request
};

class PeerHost
{
public:
    ~PeerHost();
    void setFaults(const Faults &faults);
    void powerCycle();
    // As with a pulled cable: silent, and gone for pings too.
    Result<void> vanish() { return setPlugged(false); }
    Result<void> reappear() { return setPlugged(true); }
    // Carries out the datagrams that have come, for a look at the device in fast motion.
    void catchUp();

protected:
    explicit PeerHost(std::unique_ptr<Peer> peer) : m_peer(std::move(peer)) {}
    Result<void> switchOn();

    std::mutex m_mutex; // the device is shared with whoever throws its switches
    std::unique_ptr<Peer> m_peer;
    platform::SocketWatch m_watch;

private:
    Result<void> setPlugged(bool plugged);
    void serve(const std::stop_token &stop);

    bool m_isPlugged = true;
    std::jthread m_thread;
};

// A peer on the network, at an address that has to be local, with a thread of its own.
template<std::derived_from<Peer> Kind>
class NetworkedPeer : public PeerHost
{
public:
    // The arguments are those of the device.
    template<typename... Arguments>
    static Result<std::unique_ptr<NetworkedPeer>> start(Arguments &&...arguments)
    {
        std::unique_ptr<NetworkedPeer> host(
            new NetworkedPeer(std::make_unique<Kind>(std::forward<Arguments>(arguments)...)));
        return host->switchOn().map([&] { return std::move(host); });
    }

    // Lets `use` look at the device or change it between two requests.
    template<typename Use>
    auto with(Use &&use)
    {
        const std::scoped_lock lock(m_mutex);
        m_watch.wake(); // what `use` changes may end its rest
        return std::invoke(use, static_cast<Kind &>(*m_peer));
    }

private:
    using PeerHost::PeerHost;
};

} // namespace simulator
