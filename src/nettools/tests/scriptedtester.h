#pragma once

#include "platform/bytes.h"
#include "simulator/common/peer.h"
#include "testing/support.h"

namespace test {

// The other end of a client: notes what comes on the tester's ports, and answers as its script says.
class ScriptedTester
{
public:
    using Script = std::function<QByteArray(const QByteArray &request)>; // runs on the peer's thread

    void follow(const Script &script)
    {
        m_host->with([&](Ports &ports) { ports.script = script; });
    }
    void alwaysAnswer(const QByteArray &reply)
    {
        follow([reply](const QByteArray &) { return reply; });
    }
    void setFaults(const simulator::Faults &faults) { m_host->setFaults(faults); }
    void hangUp() { m_host->with(&Ports::powerCycle); }

    // What has come since the last call, once that is at least `count` requests.
    QByteArrayList take(int count = 1)
    {
        eventually([&] { return m_host->with(&Ports::requests).size() >= count; });
        return m_host->with([](Ports &ports) { return std::exchange(ports.requests, {}); });
    }

private:
    struct Ports : simulator::Peer {
        Ports() : Peer(0x7F000001, {{57550}, {57560, 57570}}) {}

        QByteArray receive(quint16, QByteArrayView bytes, platform::Endpoint) override
        {
            requests << bytes.toByteArray();
            return script ? script(requests.last()) : QByteArray();
        }

        Script script;
        QByteArrayList requests;
    };

    std::unique_ptr<simulator::NetworkedPeer<Ports>> m_host = must(simulator::NetworkedPeer<Ports>::start());
};

// The numbers one after the other, as they are in memory.
template<typename... Numbers>
QByteArray packed(Numbers... numbers)
{
    QByteArray bytes;
    (bytes.append(platform::bytesOf(numbers)), ...);
    return bytes;
}

inline QByteArray header(quint16 group, quint16 number, quint16 channel = 0, quint16 length = 0)
{
    return packed(group, number, channel, length);
}

inline QByteArray padded(const QByteArray &bytes, int size, char filler = '\0')
{
    return bytes.leftJustified(size, filler, true);
}

} // namespace test
