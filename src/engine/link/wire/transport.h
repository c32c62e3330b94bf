#pragma once

#include "boards/wires.h"
#include "engine/base/unit.h"
#include "engine/link/wire/boardtable.h"
#include "engine/link/wire/frame.h"

#include <deque>

namespace engine::link {

struct RequestOptions {
    quint16 TimeOutMS = 300;         // 0: send and don't wait
    quint16 DoubleDataTimeOutUS = 0; // a shorter wait, whose end doesn't count against the board
    bool CheckOnceOnly = false;      // take only a reply that is already there
    bool NoPing = false;             // listen without sending
    bool AllowBrdIgnore = false;     // poll a board that is down only now and then
    bool inHaste = false;            // without the usual repetitions, and it alone takes no board for down
    bool recordsDataPoints = false;  // or else they are kept for a poll that does
    bool leavesAnswer = false;       // sent without a wait: the next request lets its answer pass first
};

struct LinkRecord {
    static constexpr quint8 healthy = 10;
    static constexpr quint8 inLoader = 1; // or down, below
    static constexpr quint8 neverAnswered = 255;

    quint8 count = healthy;       // failures left until the board is down
    quint8 state = neverAnswered; // the kind of its last reply + 1; 0 while it is down
    qint64 lastRequestUs = 0;
    qint64 lastReplyUs = 0;
    qint64 aloneUntilUs = 0; // until then, and for as many replies, it isn't asked together with others
    int aloneForReplies = 0;
    int unheardAnswers = 0;      // yet to come, that nobody waits for
    bool wasAskedInVain = false; // together with others, so that its turn is the second attempt
    quint32 lastProbe = 0;
};

struct PostedReply {
    Outcome outcome;
    QByteArray data;
};

// Carries requests to the boards and collects their replies. Only polls that go out together overlap.
class Transport
{
public:
    Transport() { resetLinks(); }

    Result<void> open(const QString &adapterName);
    void close();

    Outcome LanTransact(const MsgType &message, const RequestOptions &options);

    // Polls several boards at once, and returns when all have answered or had their time: no reply is on its
    // way while another is dealt with. Each waits for its board's turn, which takes it without a request.
    void askTogether(std::span<const MsgType> polls, std::chrono::milliseconds timeOut);
    // Whether the board has answered each poll of late, and nothing else was sent to it. Otherwise a late
    // reply could pass for the next one, or half of its statuses be outdated, and with them always the same
    // channels.
    bool canBeAskedTogether(Station station) const;
    bool hasAnswerWaiting(Station station) const;
    bool takeMiss(Station station) { return std::exchange(link(station).wasAskedInVain, false); }
    // For whoever wants to hear what the board says from now on.
    void askAlone(Station station);

    // For a station that has a driver of its own: the request goes out, polling goes on, and the reply is
    // kept until it is collected or given up. One request to a station at a time.
    bool post(const MsgType &message);
    std::optional<PostedReply> collect(Station station);
    Outcome giveUp(Station station);

    const LinkRecord &linkOf(Station station) const
    {
        return m_links[station.isFiringController][station.number];
    }
    // The data of the last reply that was accepted.
    QByteArrayView lastReply() const { return m_lastReply.data; }
    // The time from the request to the arrival of its reply, whenever that was accepted.
    qint64 lastReplyTookUs() const
    {
        return std::max<qint64>(m_lastReply.arrivedUs - linkOf(m_lastReply.from).lastRequestUs, 0);
    }
    // For the program's end: the board of each data point or high-speed block that waits here for its next
    // poll. Waits for a board that has just been late, since it would not send them again.
    std::vector<Station> sendersOfWaitingData();

private:
    struct KeptReply {
        Station from;
        quint8 kind;
        QByteArray data;
        qint64 arrivedUs;
        bool awaitsTurn; // of its board, which was asked together with others

        void assign(const Reply &reply); // reuses the memory
        Reply view() const { return {from, kind, data}; }
    };
    struct Posted {
        Station to;
        std::optional<KeptReply> reply;
    };
    struct Wait {
        bool answered = false;
        int arrivals = 0;
    };

    LinkRecord &link(Station station) { return m_links[station.isFiringController][station.number]; }
    Wire &wireOf(Station station);
    void resetLinks();
    bool takeTurnToProbe(Station station);
    bool transmit(Wire &wire, Station station, const MsgType &message);
    qint64 waitTimeUs(Station station, const RequestOptions &options) const;
    void keepWantedArrivals(Wire &wire);
    void discardWaitingReplies();
    void letUnheardAnswersPass(Wire &wire, Station station);
    void forgetStatuses(Station station);
    Wait awaitReply(Wire &wire, const MsgType &request, const RequestOptions &options, qint64 waitUs);
    std::ptrdiff_t repliesWaitingFrom(Station station) const;
    bool awaitAnswers(Station station, int count, qint64 deadlineUs);
    void awaitRestOfAnswer(Station station);
    void queueRestOfBurst(Wire &wire, Station station);
    bool takeWaitingReply(Station station, bool isItsTurn);
    void keepIfWanted(const Reply &reply);
    Outcome accept(const RequestOptions &options);
    Outcome missReply(Station station, const RequestOptions &options, bool afterTwoForeignFrames);
    void countFailure(Station station);

    UdpWire m_udp{udpEndpointOf};
    EthernetWire m_ethernet;
    std::array<std::array<LinkRecord, 256>, 2> m_links;
    KeptReply m_lastReply{};
    // Replies in the order of arrival: the rest of the last burst, which waits until a command is sent or
    // another board is addressed; data points and high-speed blocks that came late or unasked, which a board
    // hands out only once, so that they wait for its next poll; and the answers of boards that were asked
    // together.
    std::deque<KeptReply> m_waiting;
    std::vector<Posted> m_posted;
    std::vector<Station> m_asked;       // together; whatever they say is an answer
    std::optional<qint64> m_lastMissUs; // of a board that isn't down
    QString m_lastSendFailure;
};

Unit &transportUnit();
Transport &transport();

} // namespace engine::link
