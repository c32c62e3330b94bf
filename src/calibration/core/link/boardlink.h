#pragma once

#include "boards/wires.h"
#include "calibration/core/tester/tester.h"
#include "records/boardmessage.h"

#include <QDeadlineTimer>
#include <QTimer>

#include <deque>

namespace calibration {

struct Answer {
    boards::Outcome outcome = boards::Outcome::TimeOut;
    QByteArray data;

    bool hasCome() const;
    // From the board's own program, not from its loader.
    bool isGood() const { return hasCome() && outcome != boards::Outcome::WantsFirmware; }
};

struct Request {
    boards::MsgType message{};
    std::chrono::milliseconds wait{170};
    bool waitsInFull = false; // the next request of all leaves no sooner, answered or not
    int attempts = 2;
    std::chrono::milliseconds rest{0}; // before the next request of all
    std::function<void(const Answer &)> answered;
};

// The one way to the boards: one request at a time, in the order in which they were made. Nobody waits for
// it but the end of the program; replies are looked for from the event loop.
class BoardLink
{
public:
    BoardLink();

    // By raw Ethernet on the adapter, and to those that IPBrd.cfg names by UDP. A tester whose boards all
    // speak UDP needs no adapter.
    Result<void> open(const Tester &tester);
    bool isOpen() const { return m_isOpen; }
    void close();

    void send(Request request);
    bool isIdle() const { return m_requests.empty(); }
    // Forgets what has not been sent yet, and the reply that is still to come. Nobody is told.
    void clear();
    int generation() const { return m_generation; } // another one after each clear()
    // For the end of the program, when no events come any more. From now on send() returns once its request
    // is answered or given up. What has not been sent yet is forgotten.
    void waitForAnswers();

    bool isOnUdp(int board) const;

private:
    boards::Wire &wireTo(boards::Station station);
    const platform::Endpoint *endpointOf(boards::Station station) const;
    void look();
    void answerAll();
    void transmit();
    std::optional<Answer> takeReply();
    void finish(const Answer &answer);

    bool m_isOpen = false;
    std::vector<std::optional<platform::Endpoint>> m_addresses;
    boards::EthernetWire m_ethernet;
    boards::UdpWire m_udp;

    std::deque<Request> m_requests; // the first one is under way
    bool m_isSent = false;
    bool m_waitsForAnswers = false, m_isWaiting = false;
    int m_generation = 0; // of the requests since the last clear()
    QDeadlineTimer m_deadline, m_restUntil;
    std::chrono::milliseconds m_restAfterReply{1};
    QTimer m_timer;
};

} // namespace calibration
