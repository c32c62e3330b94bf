#pragma once

#include "platform/network/udpsocket.h"
#include "records/channelstate.h"
#include "records/forward.h"
#include "testing/soak/laboratory/workload.h"

#include <QRandomGenerator>

#include <map>
#include <set>

namespace soak {

// A laboratory's own program, which keeps every channel busy through the remote control: it starts, suspends
// at random, resumes, and clears what has ended.
class Client
{
public:
    struct Stop {
        int channel = 0;
        double askedAt = 0;
    };

    explicit Client(const Plan &plan);

    // A look at all channels.
    bool isAnswered();
    // That look and a few commands. False when the tester didn't answer.
    bool serve();
    // Nothing when the tester didn't confirm it. The channel is left alone until it is released.
    std::optional<Stop> suspendSomeChannel();
    void release(int channel) { m_suspended.erase(channel); }

    // Whether the first test of each channel has come to run. From any thread.
    bool hasBegun() const { return m_hasBegun; }
    int testsStarted() const { return m_testsStarted; }
    // When the channel was last asked to start or to go on. From any thread.
    double askedToRunAt(int channel) const { return m_askedToRunAt[channel]; }

private:
    using Message = records::remote::TUDPData;

    std::optional<Message> ask(const Message &request, double patience = 2);
    bool isShutDown() const;
    bool attend(int channel);
    void startAll(Work work);
    void start(int channel);

    Plan m_plan;
    platform::UdpSocket m_socket;
    QRandomGenerator m_random;
    std::vector<records::ChannelState> m_states;
    std::vector<quint8> m_endCodes;
    std::vector<int> m_starts; // asked for on each channel
    std::vector<double> m_idleSince;
    std::optional<double> m_lastShutDown; // of a channel
    std::vector<std::atomic<double>> m_askedToRunAt;
    std::set<int> m_suspended;
    std::set<int> m_yetToRun; // their first test
    int m_testsStarted = 0;
    int m_nextChannel = 0;
    std::atomic<bool> m_hasBegun = false;
};

} // namespace soak
