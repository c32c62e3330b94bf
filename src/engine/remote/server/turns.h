#pragma once

#include "engine/remote/users/sessions.h"

#include <QTimer>

#include <deque>

namespace engine::remote {

// Requests are served one at a time, although a start or a reset lets events run and with them the next
// arrivals. Each client is served in its order; one that must wait holds up no other.
class Turns
{
public:
    struct Turn {
        Client client;
        std::function<bool()> mustWait;
        std::function<void()> serve;
    };

    Turns();

    // Serves it at once if it can.
    void add(Turn turn);
    void clear() { m_waiting.clear(); }
    bool isServing() const { return m_isServing; }
    // A client that floods the server meanwhile must neither fill the memory nor push out the others.
    bool isFullFor(const Client &client) const
    {
        return std::ranges::count(m_waiting, client, &Turn::client) >= 64;
    }

private:
    void serveWhatMay();
    std::optional<Turn> takeNext();

    std::deque<Turn> m_waiting;
    bool m_isServing = false;
    QTimer m_retry;
};

} // namespace engine::remote
