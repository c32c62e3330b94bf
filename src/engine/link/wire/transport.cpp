#include "engine/link/wire/transport.h"

#include "engine/base/state/shared.h"
#include "engine/base/timing/clocks.h"
#include "engine/link/logging.h"
#include "engine/link/wire/boardtable.h"

namespace engine::link {
namespace {

using namespace std::chrono_literals;

constexpr quint32 probeIntervalMs = 500;
constexpr qint64 downChannelBoardWaitMs = 20;
constexpr qint64 downOtherBoardWaitMs = 100;
constexpr std::size_t maxExtraReplies = 20;
constexpr std::size_t maxWaitingReplies = 4096;
constexpr int maxFramesAtOnce = 1024; // a flood must not keep a transaction from ending

constinit UnitOf<Transport> state;

bool isChannelDataPoint(const Reply &reply)
{
    return reply.kind == channelReplyKind && outcomeOf(reply) == Outcome::DataPoint
           && reply.data.size() >= qsizetype(sizeof(records::chInfoType)) && !reply.from.isFiringController
           && isChannelBoard(reply.from.number);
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
    const bool byUdp = isReachedByUdp(station);
    Wire &wire = byUdp ? static_cast<Wire &>(m_udp) : m_ethernet;
    const bool isCommand = !options.NoPing && !isPoll(message);

    if (isCommand || (byUdp && !options.NoPing))
        discardArrivals(wire);
    if (isCommand)
        discardWaitingReplies();
    if (isPoll(message) && takeWaitingReply(message))
        return accept(options);
    if (isPoll(message) && options.AllowBrdIgnore && !mayProbe(station)) {
        platform::sleepMs(1);
        return Outcome::BoardDown;
    }
    if (!options.NoPing && !transmit(wire, station, message)) {
        countFailure(station);
        return Outcome::TransmitFailed;
    }

    const qint64 waitUs = waitTimeUs(station, options);
    if (waitUs == 0)
        return Outcome::TimeOut;
    if (takeWaitingReply(message))
        return accept(options);
    const Wait wait = awaitReply(wire, message, isCommand, options.CheckOnceOnly ? 0 : waitUs);
    if (wait.answered)
        return accept(options);
    // Other traffic must not make a lost command look answered.
    return missReply(station, options, !byUdp && !isCommand && wait.arrivals == 2);
}

// What came before a request can't be its reply.
void Transport::discardArrivals(Wire &wire)
{
    for (int count = 0; count < maxFramesAtOnce; ++count) {
        const auto arrival = wire.receive(0us);
        if (!arrival)
            break;
        if (arrival->reply)
            keepIfDataPoint(*arrival->reply);
    }
}

void Transport::discardWaitingReplies()
{
    std::erase_if(m_waiting, [](const KeptReply &reply) { return !isChannelDataPoint(reply.view()); });
}

bool Transport::mayProbe(Station station)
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
    // The board's network interface needs a rest after each reply.
    if (&wire == &m_ethernet && base::isBound()) {
        const qint64 restUs =
            link(station).lastReplyUs + base::settings().MinTxTime_us - base::PerfCounterUs();
        if (restUs > 0)
            platform::busyWaitUs(restUs);
    }
    const Result<void> sent = wire.send(message);
    if (!sent && std::exchange(m_lastSendFailure, sent.error()) != sent.error())
        qCWarning(lcBoardLink).noquote() << sent.error();
    return sent.has_value();
}

qint64 Transport::waitTimeUs(Station station, const RequestOptions &options) const
{
    qint64 waitMs = options.TimeOutMS;
    if (linkOf(station).count == 0) {
        const bool answersQuickly = station.isFiringController || isChannelBoard(station.number);
        waitMs = answersQuickly ? downChannelBoardWaitMs : downOtherBoardWaitMs;
    }
    const qint64 waitUs = waitMs * 1000;
    return options.DoubleDataTimeOutUS ? std::min<qint64>(waitUs, options.DoubleDataTimeOutUS) : waitUs;
}

Transport::Wait Transport::awaitReply(Wire &wire, const MsgType &request, bool isCommand, qint64 waitUs)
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
        if (arrival->reply->from != station || (isCommand && isChannelDataPoint(*arrival->reply))) {
            keepIfDataPoint(*arrival->reply);
            continue;
        }
        m_lastReply.assign(*arrival->reply);
        link(station).lastReplyUs = base::PerfCounterUs();
        if (!isPoll(request))
            keepIfDataPoint(*arrival->reply);
        queueRestOfBurst(wire, station);
        const auto second = std::ranges::find(m_waiting, station, &KeptReply::from);
        if (&wire == &m_ethernet && isPoll(request) && second != m_waiting.end()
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
        if (arrival->reply->from == station && m_waiting.size() < maxExtraReplies)
            m_waiting.emplace_back().assign(*arrival->reply);
        else
            keepIfDataPoint(*arrival->reply);
    }
}

bool Transport::takeWaitingReply(const MsgType &request)
{
    const Station station = addresseeOf(request);
    std::erase_if(m_waiting, [&](const KeptReply &reply) {
        return reply.from != station && !isChannelDataPoint(reply.view());
    });
    const auto first = std::ranges::find_if(m_waiting, [&](const KeptReply &reply) {
        return reply.from == station && (isPoll(request) || !isChannelDataPoint(reply.view()));
    });
    if (first == m_waiting.end())
        return false;
    m_lastReply = std::move(*first);
    m_waiting.erase(first);
    return true;
}

void Transport::keepIfDataPoint(const Reply &reply)
{
    if (!isChannelDataPoint(reply))
        return;
    if (m_waiting.size() < maxWaitingReplies)
        m_waiting.emplace_back().assign(reply);
    else
        qCWarning(lcBoardLink) << "No room for a data point that board" << reply.from.number + 1
                               << "sent unasked.";
}

Outcome Transport::accept(const RequestOptions &options)
{
    constexpr qsizetype highKeyOffset = offsetof(records::chInfoType, HiChByte);
    LinkRecord &record = link(m_lastReply.from);
    record.count = LinkRecord::healthy;
    record.state = quint8(m_lastReply.kind + 1);
    if (!m_lastReply.from.isFiringController && m_lastReply.kind == channelReplyKind
        && m_lastReply.data.size() > highKeyOffset)
        m_lastReply.data[highKeyOffset] = 0;
    return outcomeOf(m_lastReply.view(), options.NoPing);
}

Outcome Transport::missReply(Station station, const RequestOptions &options, bool afterTwoForeignFrames)
{
    const bool isBoard = !station.isFiringController;
    if (isBoard && options.DoubleDataTimeOutUS)
        return Outcome::NoSecondReply;
    const int countBefore = linkOf(station).count;
    if (countBefore == 0)
        return Outcome::BoardDown;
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
