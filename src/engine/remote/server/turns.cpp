#include "engine/remote/server/turns.h"

#include "engine/link/polling/polling.h"

#include <QPointer>

namespace engine::remote {

using namespace std::chrono_literals;

Turns::Turns()
{
    m_retry.setSingleShot(true);
    m_retry.callOnTimeout([this] { serveWhatMay(); });
}

void Turns::add(Turn turn)
{
    m_waiting.push_back(std::move(turn));
    serveWhatMay();
}

// One for each round of the event loop, so that the main timer has its turn too.
void Turns::serveWhatMay()
{
    if (m_isServing)
        return;
    if (const std::optional<Turn> turn = link::isPolling() ? std::nullopt : takeNext()) {
        const QPointer alive(&m_retry); // the program may end among the events that a request lets run
        m_isServing = true;
        turn->serve();
        if (!alive)
            return;
        m_isServing = false;
    }
    // As soon as a poll ends: later, the next one may have begun.
    if (!m_waiting.empty() && !m_retry.isActive())
        m_retry.start(link::isPolling() ? 0ms : 5ms);
}

std::optional<Turns::Turn> Turns::takeNext()
{
    for (auto turn = m_waiting.begin(); turn != m_waiting.end(); ++turn) {
        if (std::ranges::find(m_waiting.begin(), turn, turn->client, &Turn::client) != turn
            || turn->mustWait())
            continue;
        Turn next = std::move(*turn);
        m_waiting.erase(turn);
        return next;
    }
    return std::nullopt;
}

} // namespace engine::remote
