/*
 * Works off requests to the boards one at a time, over UDP for boards with a known address and
 * over raw Ethernet for the other stations. A timer calls look, which sends the front request,
 * then watches for its reply or its deadline and sends again or gives up. finish removes the
 * request and passes on the answer, normally through a queued call. After waitForAnswers, send
 * drives look in a loop of its own instead.
 */
#include "calibration/core/link/boardlink.h"

#include "boards/addresses.h"
#include "platform/oneof.h"
#include "platform/time/clock.h"

#include <QScopedValueRollback>

namespace calibration {
namespace {

using namespace std::chrono_literals;
using boards::Outcome, boards::Station;

constexpr int maxFramesAtOnce = 1024; // a flood must not hold up the window

} // namespace

bool Answer::hasCome() const
{
    return !platform::isOneOf(outcome, Outcome::TimeOut, Outcome::BoardDown, Outcome::TransmitFailed,
                              Outcome::NoSecondReply);
}

BoardLink::BoardLink() : m_udp([this](Station station) { return endpointOf(station); })
{
    m_timer.setTimerType(Qt::PreciseTimer);
    m_timer.callOnTimeout([this] { look(); });
}

Result<void> BoardLink::open(const Tester &tester)
{
    close();
    const QString path = tester.paths().inSystem("IPBrd.cfg");
    m_addresses.assign(std::size_t(tester.settings.boardCount()), std::nullopt);
    if (!platform::isMissing(path)) {
        auto ini = platform::IniFile::load(path);
        if (!ini)
            return failure(ini.error());
        m_addresses = boards::takeUdpAddresses(*ini, tester.settings.boardCount());
    }
    // Rounded up, so that the pause isn't shorter than the setting: 1500 us gives 2 ms.
    m_restAfterReply =
        std::chrono::ceil<std::chrono::milliseconds>(std::chrono::microseconds(tester.settings.MinTxTime_us));

    const bool needsAdapter =
        std::ranges::any_of(m_addresses, std::not_fn(&std::optional<platform::Endpoint>::has_value));
    // A named adapter is opened even if every board speaks UDP, since other stations go through
    // it. Failing to open it counts only when a board needs it.
    if (needsAdapter || !tester.settings.Net_Adapter_Name.isEmpty()) {
        if (const auto opened = m_ethernet.open(tester.settings.Net_Adapter_Name); !opened && needsAdapter)
            return opened;
    }
    m_isOpen = true;
    return {};
}

void BoardLink::close()
{
    clear();
    m_ethernet.close();
    m_udp.close();
    m_isOpen = false;
}

void BoardLink::send(Request request)
{
    m_requests.push_back(std::move(request));
    if (m_waitsForAnswers)
        answerAll();
    else if (!m_timer.isActive())
        m_timer.start(1ms);
}

void BoardLink::clear()
{
    // Answers already queued for delivery carry the old number and are dropped when their turn
    // comes.
    ++m_generation;
    m_requests.clear();
    m_isSent = false;
    m_timer.stop();
}

void BoardLink::waitForAnswers()
{
    clear();
    m_waitsForAnswers = true;
}

// Whoever is answered may send more.
void BoardLink::answerAll()
{
    // A send from within a callback returns here at once, and the outer loop works off its
    // request.
    if (m_isWaiting)
        return;
    const QScopedValueRollback waiting(m_isWaiting, true);
    while (!m_requests.empty()) {
        look();
        platform::sleepMs(1);
    }
}

bool BoardLink::isOnUdp(int board) const
{
    return endpointOf({quint8(board)});
}

boards::Wire &BoardLink::wireTo(Station station)
{
    return endpointOf(station) ? static_cast<boards::Wire &>(m_udp) : m_ethernet;
}

const platform::Endpoint *BoardLink::endpointOf(Station station) const
{
    const bool isBoard = !station.isFiringController && station.number < m_addresses.size();
    return isBoard && m_addresses[station.number] ? &*m_addresses[station.number] : nullptr;
}

void BoardLink::look()
{
    if (!m_isSent) {
        if (m_restUntil.hasExpired())
            transmit();
        return;
    }
    if (const auto answer = takeReply()) {
        // With waitsInFull an early reply doesn't shorten the interval: the next request waits for
        // this one's deadline.
        if (m_requests.front().waitsInFull)
            m_restUntil = m_deadline;
        else
            m_restUntil.setRemainingTime(m_restAfterReply, Qt::PreciseTimer);
        return finish(*answer);
    }
    if (!m_deadline.hasExpired())
        return;
    // With attempts at 2, the first expiry leaves 1 and sends again; the second leaves 0 and ends
    // with the default answer, a time-out.
    if (--m_requests.front().attempts > 0)
        m_isSent = false;
    else
        finish({});
}

void BoardLink::transmit()
{
    Request &request = m_requests.front();
    boards::Wire &wire = wireTo(boards::addresseeOf(request.message));
    // What came before a request can't be its reply.
    for (int count = 0; count < maxFramesAtOnce && wire.receive(0us); ++count) {
    }
    // finish takes the request off the queue, so the reference must not be used after it.
    if (!m_isOpen || !wire.send(request.message))
        return finish({Outcome::TransmitFailed, {}});
    m_isSent = true;
    m_deadline.setRemainingTime(request.wait, Qt::PreciseTimer);
}

std::optional<Answer> BoardLink::takeReply()
{
    const Station station = boards::addresseeOf(m_requests.front().message);
    for (int count = 0; count < maxFramesAtOnce; ++count) {
        const auto arrival = wireTo(station).receive(0us);
        if (!arrival)
            break;
        // Frames from another station, or without a reply, are read and dropped.
        if (arrival->reply && arrival->reply->from == station)
            return Answer{outcomeOf(*arrival->reply), arrival->reply->data.toByteArray()};
    }
    return std::nullopt;
}

void BoardLink::finish(const Answer &answer)
{
    // Taken out of the queue before anybody is told, because the callback may send or clear.
    const Request request = std::move(m_requests.front());
    m_requests.pop_front();
    m_isSent = false;
    // Replaces the pause that look has set after a reply.
    if (request.rest > 0ms)
        m_restUntil.setRemainingTime(request.rest, Qt::PreciseTimer);
    if (m_requests.empty())
        m_timer.stop();
    // At the end of the program no event loop would deliver a queued call, so the callback is
    // called directly.
    if (m_waitsForAnswers && request.answered)
        return request.answered(answer);
    // From outside the timer's own event, during which it doesn't tick: the asker may wait for the operator.
    if (request.answered) {
        QMetaObject::invokeMethod(
            &m_timer,
            [this, answered = request.answered, answer, generation = m_generation] {
                if (generation == m_generation)
                    answered(answer);
            },
            Qt::QueuedConnection);
    }
}

} // namespace calibration
