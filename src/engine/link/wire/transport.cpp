#include "engine/link/wire/transport.h"

#include "boards/calibration.h"
#include "boards/logging.h"
#include "engine/base/events/safemessage.h"
#include "engine/base/state/shared.h"
#include "engine/base/timing/clocks.h"
#include "engine/link/vocabulary.h"
#include "engine/link/wire/boardtable.h"
#include "records/boardmessage.h"
#include "records/channel.h"
#include "records/system.h"

#include <thread>

namespace engine::link {
namespace {

using namespace std::chrono_literals;

constexpr quint32 probeIntervalMs = 500;
constexpr qint64 downChannelBoardWaitMs = 20;
constexpr qint64 downOtherBoardWaitMs = 100;
constexpr int maxExtraReplies = 20;
constexpr std::size_t maxWaitingReplies = 4096;
constexpr int maxFramesAtOnce = 1024; // a flood must not keep a transaction from ending

constinit UnitOf<Transport> state;

bool isChannelBoard(Station station)
{
    return !station.isFiringController && link::isChannelBoard(station.number);
}

bool isCommand(const MsgType &message, const RequestOptions &options)
{
    return !options.NoPing && !isPoll(message);
}

// Whether the reply holds a whole status block, data point or high-speed block. Wide boards need the high
// byte of the key, which replies of the usual kind lack.
bool isWholeReading(const Reply &reply)
{
    if (!isChannelBoard(reply.from) || reply.data.size() < qsizetype(sizeof(records::chInfoType)))
        return false;
    const Outcome outcome = outcomeOf(reply);
    return outcome == Outcome::HighSpeedBlock || reply.kind == channelReplyKind
           || (hasWideBoards() && reply.kind != emptyReplyKind
               && isOneOf(outcome, Outcome::Status, Outcome::DataPoint));
}

// Whether the reply holds what a board hands out only once.
bool carriesData(const Reply &reply)
{
    return isOneOf(outcomeOf(reply), Outcome::DataPoint, Outcome::HighSpeedBlock) && isWholeReading(reply);
}

// Whether the board won't say this again. It may ask for its firmware only once: on some systems it has that
// back in a moment, but has lost its tests.
bool isToldOnce(const Reply &reply)
{
    return carriesData(reply) || isOneOf(outcomeOf(reply), Outcome::WantsFirmware, Outcome::Information);
}

bool isEmpty(const Reply &reply, bool listenOnly)
{
    constexpr int boardsPerKeyByte = 32;
    return hasEmptyMark(reply, listenOnly)
           && !(isWholeReading(reply)
                && (hasWideBoards() || (reply.from.number + 1) % boardsPerKeyByte == 0));
}

} // namespace

Unit &transportUnit()
{
    return state;
}

Transport &transport()
{
    return *state;
}

void Transport::KeptReply::assign(const Reply &reply)
{
    from = reply.from;
    kind = reply.kind;
    data.resize(0);
    data.append(reply.data);
    arrivedUs = base::PerfCounterUs();
    awaitsTurn = false;
}

Result<void> Transport::open(const QString &adapterName)
{
    resetLinks();
    discardWaitingReplies();
    return m_ethernet.open(adapterName);
}

void Transport::close()
{
    m_udp.close();
    m_ethernet.close();
}

void Transport::resetLinks()
{
    for (auto &links : m_links)
        links.fill({.lastProbe = platform::tick32()});
}

Outcome Transport::LanTransact(const MsgType &message, const RequestOptions &options)
{
    const Station station = addresseeOf(message);
    const bool byUdp = udpEndpointOf(station);
    Wire &wire = wireOf(station);
    const bool commands = isCommand(message, options);

    const bool isItsTurn = isPoll(message) && options.recordsDataPoints;
    if (!isItsTurn)
        askAlone(station);
    if (commands || (byUdp && !options.NoPing))
        keepWantedArrivals(wire);
    if (commands)
        discardWaitingReplies();
    if (isPoll(message) && takeWaitingReply(station, isItsTurn))
        return accept(options);
    if (isPoll(message) && options.AllowBrdIgnore && !takeTurnToProbe(station)) {
        platform::sleepMs(1);
        return Outcome::BoardDown;
    }
    const qint64 waitUs = waitTimeUs(station, options);
    if (!options.NoPing && waitUs != 0)
        letUnheardAnswersPass(wire, station);
    if (!options.NoPing && !transmit(wire, station, message)) {
        countFailure(station);
        return Outcome::TransmitFailed;
    }

    if (waitUs == 0) {
        link(station).unheardAnswers += options.leavesAnswer && linkOf(station).count == LinkRecord::healthy;
        return Outcome::TimeOut;
    }
    if (options.NoPing && takeWaitingReply(station, false))
        return accept(options);
    const Wait wait = awaitReply(wire, message, options, options.CheckOnceOnly ? 0 : waitUs);
    if (wait.answered)
        return accept(options);
    // Other traffic must not make a lost command look answered.
    return missReply(station, options, !byUdp && !commands && wait.arrivals == 2);
}

void Transport::askTogether(std::span<const MsgType> polls, std::chrono::milliseconds timeOut)
{
    keepWantedArrivals(m_udp);
    keepWantedArrivals(m_ethernet);
    discardWaitingReplies();
    for (const MsgType &poll : polls) {
        const Station station = addresseeOf(poll);
        if (canBeAskedTogether(station) && transmit(wireOf(station), station, poll))
            m_asked.push_back(station);
    }
    const qint64 deadlineUs = base::PerfCounterUs() + std::chrono::microseconds(timeOut).count();
    for (const Station station : m_asked) {
        if (!awaitAnswers(station, 1, deadlineUs)) {
            m_lastMissUs = base::PerfCounterUs();
            link(station).wasAskedInVain = true;
            askAlone(station);
        }
    }
    std::ranges::for_each(m_asked, [this](Station station) { awaitRestOfAnswer(station); });
    m_asked.clear();
}

bool Transport::canBeAskedTogether(Station station) const
{
    const LinkRecord &record = linkOf(station);
    return record.count == LinkRecord::healthy && record.state != LinkRecord::neverAnswered
           && base::PerfCounterUs() >= record.aloneUntilUs && record.aloneForReplies == 0
           && repliesWaitingFrom(station) == 0;
}

bool Transport::hasAnswerWaiting(Station station) const
{
    return std::ranges::any_of(
        m_waiting, [&](const KeptReply &reply) { return reply.awaitsTurn && reply.from == station; });
}

void Transport::askAlone(Station station)
{
    constexpr qint64 whileUs = 1'000'000;
    constexpr int forReplies = 20;
    link(station).aloneUntilUs = base::PerfCounterUs() + whileUs;
    link(station).aloneForReplies = forReplies;
    forgetStatuses(station);
}

void Transport::forgetStatuses(Station station)
{
    std::erase_if(m_waiting, [&](const KeptReply &reply) {
        return reply.from == station && reply.awaitsTurn && !isToldOnce(reply.view());
    });
}

Wire &Transport::wireOf(Station station)
{
    return udpEndpointOf(station) ? static_cast<Wire &>(m_udp) : m_ethernet;
}

bool Transport::post(const MsgType &message)
{
    const Station station = addresseeOf(message);
    std::erase_if(m_posted, [&](const Posted &each) { return each.to == station; });
    keepWantedArrivals(wireOf(station));
    if (!transmit(wireOf(station), station, message)) {
        countFailure(station);
        return false;
    }
    m_posted.push_back({station});
    return true;
}

std::optional<PostedReply> Transport::collect(Station station)
{
    keepWantedArrivals(wireOf(station));
    const auto posted = std::ranges::find(m_posted, station, &Posted::to);
    if (posted == m_posted.end() || !posted->reply)
        return std::nullopt;
    m_lastReply = std::move(*posted->reply);
    m_posted.erase(posted);
    link(station).lastReplyUs = base::PerfCounterUs();
    return PostedReply{accept({}), m_lastReply.data};
}

Outcome Transport::giveUp(Station station)
{
    std::erase_if(m_posted, [&](const Posted &each) { return each.to == station; });
    return missReply(station, {}, false);
}

std::vector<Station> Transport::sendersOfWaitingData()
{
    constexpr qint64 latestReplyUs = 500'000; // behind the end of the wait for it
    do {
        keepWantedArrivals(m_udp);
        keepWantedArrivals(m_ethernet);
        platform::sleepMs(1);
    } while (m_lastMissUs && base::PerfCounterUs() - *m_lastMissUs < latestReplyUs);
    std::vector<Station> senders;
    for (const KeptReply &reply : m_waiting) {
        if (carriesData(reply.view()))
            senders.push_back(reply.from);
    }
    return senders;
}

// What came before a request can't be its reply. Data points, and the answers of boards that were asked
// together, are kept for their boards' next polls.
void Transport::keepWantedArrivals(Wire &wire)
{
    for (int count = 0; count < maxFramesAtOnce; ++count) {
        const auto arrival = wire.receive(0us);
        if (!arrival)
            break;
        if (arrival->reply)
            keepIfWanted(*arrival->reply);
    }
}

void Transport::discardWaitingReplies()
{
    std::erase_if(m_waiting,
                  [](const KeptReply &reply) { return !reply.awaitsTurn && !carriesData(reply.view()); });
}

// Each would pass for the answer to the next request, and that one's for the next but one, for as long as the
// board is only polled.
void Transport::letUnheardAnswersPass(Wire &wire, Station station)
{
    constexpr qint64 longestGapUs = 20'000;
    int &unheard = link(station).unheardAnswers;
    for (qint64 endUs = base::PerfCounterUs() + longestGapUs; unheard > 0;) {
        const int before = unheard;
        const auto arrival =
            wire.receive(std::chrono::microseconds(std::max<qint64>(endUs - base::PerfCounterUs(), 0)));
        if (arrival && arrival->reply)
            keepIfWanted(*arrival->reply);
        if (unheard < before)
            endUs = base::PerfCounterUs() + longestGapUs;
        else if (base::PerfCounterUs() >= endUs)
            unheard = 0; // lost
    }
}

bool Transport::takeTurnToProbe(Station station)
{
    LinkRecord &record = link(station);
    if (record.count > 0)
        return true;
    if (GetTickDiff(record.lastProbe, platform::tick32()) < probeIntervalMs)
        return false;
    record.lastProbe = platform::tick32();
    return true;
}

bool Transport::transmit(Wire &wire, Station station, const MsgType &message)
{
    // The board's network interface needs a rest after each frame.
    if (&wire == &m_ethernet && base::isBound()) {
        constexpr qint64 longestWakeUpUs = 100;
        const auto restUs = [&] {
            return std::max(link(station).lastReplyUs, link(station).lastRequestUs)
                   + base::settings().MinTxTime_us - base::PerfCounterUs();
        };
        std::this_thread::sleep_for(std::chrono::microseconds(restUs() - longestWakeUpUs));
        platform::busyWaitUs(restUs());
    }
    // The adapter's fault is told only when a board needs it: a tester whose boards all speak UDP can do
    // without.
    if (const QString fault = &wire == &m_ethernet ? m_ethernet.takeFault() : QString(); !fault.isEmpty())
        base::ShowSafeMessage(fault + " The boards on raw Ethernet cannot be reached.");
    link(station).lastRequestUs = base::PerfCounterUs();
    const Result<void> sent = wire.send(message);
    if (!sent && std::exchange(m_lastSendFailure, sent.error()) != sent.error())
        qCWarning(lcBoardLink).noquote() << sent.error();
    return sent.has_value();
}

qint64 Transport::waitTimeUs(Station station, const RequestOptions &options) const
{
    qint64 waitMs = options.TimeOutMS;
    if (linkOf(station).count == 0 && waitMs != 0) {
        const bool answersQuickly = station.isFiringController || isChannelBoard(station);
        waitMs = answersQuickly ? downChannelBoardWaitMs : downOtherBoardWaitMs;
    }
    const qint64 waitUs = waitMs * 1000;
    return options.DoubleDataTimeOutUS ? std::min<qint64>(waitUs, options.DoubleDataTimeOutUS) : waitUs;
}

Transport::Wait Transport::awaitReply(Wire &wire, const MsgType &request, const RequestOptions &options,
                                      qint64 waitUs)
{
    const Station station = addresseeOf(request);
    const qint64 deadline = base::PerfCounterUs() + waitUs;
    Wait wait;
    for (int overdue = 0; overdue < maxFramesAtOnce;) {
        const qint64 leftUs = std::max<qint64>(deadline - base::PerfCounterUs(), 0);
        overdue += leftUs == 0;
        const auto arrival = wire.receive(std::chrono::microseconds(leftUs));
        if (!arrival)
            break;
        ++wait.arrivals;
        if (!arrival->reply)
            continue;
        // A data point answers an earlier poll, never a command.
        if (arrival->reply->from != station
            || (isCommand(request, options) && carriesData(*arrival->reply))) {
            keepIfWanted(*arrival->reply);
            continue;
        }
        m_lastReply.assign(*arrival->reply);
        link(station).lastReplyUs = m_lastReply.arrivedUs;
        if (!options.recordsDataPoints)
            keepIfWanted(*arrival->reply);
        queueRestOfBurst(wire, station);
        const auto second = std::ranges::find(m_waiting, station, &KeptReply::from);
        if (&wire == &m_ethernet && options.recordsDataPoints && second != m_waiting.end()
            && wasOvertaken(second->view(), m_lastReply.view()))
            std::swap(*second, m_lastReply);
        wait.answered = true;
        break;
    }
    return wait;
}

void Transport::queueRestOfBurst(Wire &wire, Station station)
{
    for (int count = 0; count < maxFramesAtOnce; ++count) {
        const auto arrival = wire.receive(0us);
        if (!arrival)
            break;
        if (!arrival->reply)
            continue;
        if (arrival->reply->from == station && count < maxExtraReplies && !carriesData(*arrival->reply))
            m_waiting.emplace_back().assign(*arrival->reply);
        else
            keepIfWanted(*arrival->reply);
    }
}

std::ptrdiff_t Transport::repliesWaitingFrom(Station station) const
{
    return std::ranges::count(m_waiting, station, &KeptReply::from);
}

// Returns whether at least `count` answers have come.
bool Transport::awaitAnswers(Station station, int count, qint64 deadlineUs)
{
    const auto haveCome = [&] { return repliesWaitingFrom(station) >= count; };
    for (int overdue = 0; overdue < maxFramesAtOnce && !haveCome();) {
        const qint64 leftUs = std::max<qint64>(deadlineUs - base::PerfCounterUs(), 0);
        overdue += leftUs == 0;
        const auto arrival = wireOf(station).receive(std::chrono::microseconds(leftUs));
        if (!arrival)
            break;
        if (arrival->reply)
            keepIfWanted(*arrival->reply);
    }
    return haveCome();
}

// A board of the second generation sends another reply behind each data point.
void Transport::awaitRestOfAnswer(Station station)
{
    constexpr qint64 latestUs = 10'000;
    const auto isItsOwn = [=](const KeptReply &reply) { return reply.from == station; };
    auto first = std::ranges::find_if(m_waiting, isItsOwn);
    if (first == m_waiting.end())
        return;
    if (carriesData(first->view())
        && isSecondGeneration(base::settings().SystemType, base::shared().boards[station.number])
        && !awaitAnswers(station, 2, linkOf(station).lastReplyUs + latestUs))
        return askAlone(station);
    first = std::ranges::find_if(m_waiting, isItsOwn);
    const auto second = std::find_if(first + 1, m_waiting.end(), isItsOwn);
    if (!udpEndpointOf(station) && second != m_waiting.end() && wasOvertaken(second->view(), first->view()))
        std::swap(*first, *second);
}

bool Transport::takeWaitingReply(Station station, bool isItsTurn)
{
    std::erase_if(m_waiting, [&](const KeptReply &reply) {
        return reply.from != station && !reply.awaitsTurn && !carriesData(reply.view());
    });
    const auto first = std::ranges::find_if(m_waiting, [&](const KeptReply &reply) {
        return reply.from == station && (isItsTurn || (!reply.awaitsTurn && !carriesData(reply.view())));
    });
    if (first == m_waiting.end())
        return false;
    m_lastReply = std::move(*first);
    m_waiting.erase(first);
    return true;
}

void Transport::keepIfWanted(const Reply &reply)
{
    if (int &unheard = link(reply.from).unheardAnswers; unheard > 0 && !carriesData(reply))
        --unheard;
    const auto posted = std::ranges::find(m_posted, reply.from, &Posted::to);
    if (posted != m_posted.end() && !posted->reply)
        return posted->reply.emplace().assign(reply);
    const bool isAnswer =
        std::ranges::count(m_asked, reply.from) > 0 && repliesWaitingFrom(reply.from) < maxExtraReplies;
    if (!isAnswer && !carriesData(reply))
        return;
    if (m_waiting.size() >= maxWaitingReplies) {
        qCWarning(lcBoardLink) << "No room for a data point that board" << reply.from.number + 1
                               << "sent unasked.";
        return;
    }
    m_waiting.emplace_back().assign(reply);
    m_waiting.back().awaitsTurn = isAnswer;
    if (isAnswer)
        link(reply.from).lastReplyUs = m_waiting.back().arrivedUs;
}

Outcome Transport::accept(const RequestOptions &options)
{
    constexpr qsizetype highKeyOffset = offsetof(records::chInfoType, HiChByte);
    LinkRecord &record = link(m_lastReply.from);
    record.count = LinkRecord::healthy;
    record.aloneForReplies = std::max(record.aloneForReplies - 1, 0);
    record.state = quint8(m_lastReply.kind + 1);
    if (isChannelBoard(m_lastReply.from) && m_lastReply.kind == channelReplyKind
        && m_lastReply.data.size() > highKeyOffset)
        m_lastReply.data[highKeyOffset] = 0;
    return isEmpty(m_lastReply.view(), options.NoPing) ? Outcome::Empty : outcomeOf(m_lastReply.view());
}

Outcome Transport::missReply(Station station, const RequestOptions &options, bool afterTwoForeignFrames)
{
    const bool isBoard = !station.isFiringController;
    askAlone(station);
    if (isBoard && options.DoubleDataTimeOutUS)
        return Outcome::NoSecondReply;
    const int countBefore = linkOf(station).count;
    if (countBefore == 0)
        return Outcome::BoardDown;
    m_lastMissUs = base::PerfCounterUs();
    if (!options.inHaste || countBefore > 1)
        countFailure(station);
    return isBoard && afterTwoForeignFrames && countBefore == LinkRecord::healthy ? Outcome::Class3
                                                                                  : Outcome::TimeOut;
}

void Transport::countFailure(Station station)
{
    LinkRecord &record = link(station);
    if (record.count > 0 && --record.count == 0)
        record.state = 0;
}

} // namespace engine::link
