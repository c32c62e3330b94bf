#pragma once

#include "engine/base/timing/clocks.h"
#include "engine/remote/requests/dispatch.h"

#include <QTimer>

#include <deque>

namespace engine::remote {

// Requests are served one at a time, although a start or a reset lets events run and with them the next
// arrivals. They are served in the order in which they came, since all clients share one selection of
// channels; only a client whose request must wait is passed over. A stop doesn't wait for other clients, who
// may have sent hundreds of starts, unless one of these may set its channel going. Behind an operator's
// start, which may be asking him something, starts and resets wait for a while and are then refused. There a
// stop goes ahead of its own client's too, and has every client's earlier start or resume of that channel
// refused.
class Turns
{
public:
    struct Turn {
        Client client;
        std::function<void(Treatment)> serve;
        Order order = {};
        quint64 arrivedMs = base::GetTickCount64ms();
        Treatment treatment = Treatment::CarryOut;
    };

    Turns();

    void add(Turn turn);
    // At once if it can.
    void serveWhatMay();
    void clear() { m_waiting.clear(); }
    bool isServing() const { return m_isServing; }
    // A client that floods the server meanwhile must neither fill the memory nor push out the others. Of its
    // stops only those are too many that repeat one.
    bool isFullFor(const Client &client, const Order &order) const;

private:
    void refuseLate();
    std::optional<Turn> takeNext();

    std::deque<Turn> m_waiting;
    bool m_isServing = false;
    quint64 m_lastFreeMs = 0; // when no start or reset was under way
    QTimer m_retry;
};

} // namespace engine::remote
