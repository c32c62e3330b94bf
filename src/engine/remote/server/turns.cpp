#include "engine/remote/server/turns.h"

#include "engine/base/state/availability.h"
#include "engine/base/state/shared.h"
#include "engine/link/polling/polling.h"
#include "engine/start/channel/underway.h"
#include "records/suspending.h"

#include <QPointer>

#include <ranges>

namespace engine::remote {
namespace {

using namespace std::chrono_literals;

bool isStop(const Order &order)
{
    return order.request == Request::Suspend;
}

// A stop or a resume is for the cell, whichever of its joined channels it names.
int channelMeantBy(const Order &order)
{
    const auto &positions = base::shared().positions;
    const bool isForCell = isStop(order) || order.request == Request::Resume;
    return isForCell && positions.has(order.channel) ? records::drivingChannel(positions, order.channel)
                                                     : order.channel;
}

// A stop calls off another client's start too: a script that has waited for its start in vain stops the
// channel over a new connection.
bool callsOff(const Turns::Turn &stop, const Turns::Turn &earlier)
{
    const int channel = stop.order.channel;
    if (!isStop(stop.order) || !maySetGoing(earlier.order, channel))
        return false;
    if (earlier.client == stop.client)
        return true;
    const records::remote::TUDPData request = records::remote::message(Request::Suspend, quint16(channel));
    return base::shared().positions.has(channel) && admit(request, stop.client) == Verdict::Served
           && (earlier.order.channel == channel || base::stateOf(channel) == records::ChannelState::Selected);
}

bool isHeld(const Turns::Turn &turn)
{
    return turn.treatment == Treatment::CarryOut && startsOrResets(turn.order.request)
           && start::isStartOrResetUnderWay();
}

} // namespace

Turns::Turns()
{
    m_retry.setSingleShot(true);
    m_retry.callOnTimeout([this] { serveWhatMay(); });
}

void Turns::add(Turn turn)
{
    turn.order.channel = channelMeantBy(turn.order);
    const auto staysAhead = [&](const Turn &other) {
        return !isStop(turn.order) || other.client == turn.client
               || maySetGoing(other.order, turn.order.channel);
    };
    const auto last = std::find_if(m_waiting.rbegin(), m_waiting.rend(), staysAhead);
    m_waiting.insert(last.base(), std::move(turn));
}

// Serves one request for each round of the event loop, so that the main timer has its turn too.
void Turns::serveWhatMay()
{
    if (m_isServing)
        return;
    refuseLate();
    const std::optional<Turn> turn = link::isPolling() ? std::nullopt : takeNext();
    if (turn) {
        const QPointer alive(&m_retry); // the program may end among the events that a request lets run
        m_isServing = true;
        turn->serve(turn->treatment);
        if (!alive)
            return;
        m_isServing = false;
    }
    // The next one is tried as soon as a poll ends: later, another poll may have begun.
    if (!m_waiting.empty() && !m_retry.isActive())
        m_retry.start(turn || link::isPolling() ? 0ms : 5ms);
}

bool Turns::isFullFor(const Client &client, const Order &order) const
{
    constexpr int most = 1000; // a script may ask something of each channel at one go
    if (std::ranges::count(m_waiting, client, &Turn::client) < most)
        return false;
    if (!isStop(order))
        return true;
    for (const Turn &turn : m_waiting | std::views::reverse) {
        if (turn.client == client && (!isStop(turn.order) || turn.order.channel == channelMeantBy(order)))
            return isStop(turn.order);
    }
    return false;
}

void Turns::refuseLate()
{
    constexpr quint64 patienceMs = 30'000; // no client waits for longer
    const quint64 now = base::GetTickCount64ms();
    if (!start::isStartOrResetUnderWay())
        m_lastFreeMs = now;
    for (Turn &turn : m_waiting) {
        if (startsOrResets(turn.order.request) && now > std::max(turn.arrivedMs, m_lastFreeMs) + patienceMs)
            turn.treatment = Treatment::Refuse;
    }
}

std::optional<Turns::Turn> Turns::takeNext()
{
    for (auto turn = m_waiting.begin(); turn != m_waiting.end(); ++turn) {
        const auto first = std::ranges::find(m_waiting.begin(), turn, turn->client, &Turn::client);
        const bool goesAhead = first != turn && isStop(turn->order) && isHeld(*first);
        if (first == turn ? isHeld(*turn) : !goesAhead)
            continue;
        for (auto overtaken = m_waiting.begin(); overtaken != turn; ++overtaken) {
            if (callsOff(*turn, *overtaken))
                overtaken->treatment = Treatment::Refuse;
        }
        Turn next = std::move(*turn);
        m_waiting.erase(turn);
        return next;
    }
    return std::nullopt;
}

} // namespace engine::remote
