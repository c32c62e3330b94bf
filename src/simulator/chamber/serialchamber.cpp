/*
 * Serves one chamber unit on a pseudoterminal from a thread of its own. Each turn reads what has
 * come, has the unit answer it under the mutex and writes the reply after the mutex is free, so
 * that a late reply does not hold up others who want the unit.
 */
#include "simulator/chamber/serialchamber.h"

#include "platform/time/clock.h"

namespace simulator {

using namespace std::chrono_literals;

void SerialChamberHost::switchOn()
{
    // Assigning an empty thread stops and joins this one, which has to happen before the unit is
    // destroyed.
    m_thread = std::jthread([this](const std::stop_token &stop) { serve(stop); });
}

void SerialChamberHost::serve(const std::stop_token &stop)
{
    while (!stop.stop_requested()) {
        const QByteArray bytes = m_port.read(10ms);
        if (bytes.isEmpty())
            continue;
        QByteArray reply;
        std::chrono::milliseconds delay{0};
        {
            const std::scoped_lock lock(m_mutex);
            if (faults.silent || useUp(faults.lostRequests))
                continue;
            reply = m_unit.answer(bytes);
            // An empty reply is tested first, so that it uses up no lost reply.
            if (reply.isEmpty() || useUp(faults.lostReplies))
                continue;
            delay = useUp(faults.lateReplies) ? faults.delay : 0ms;
        }
        say(reply, delay);
    }
}

void SerialChamberHost::say(const QByteArray &reply, std::chrono::milliseconds delay)
{
    constexpr auto betweenPieces = 20ms;
    platform::sleepMs(delay.count());
    // Seven bytes go out as three and four. With a half of 0 the second write carries the whole
    // reply.
    const qsizetype half = answersInPieces ? reply.size() / 2 : 0;
    m_port.write(reply.first(half));
    if (half > 0)
        platform::sleepMs(betweenPieces.count());
    m_port.write(reply.sliced(half));
}

} // namespace simulator
