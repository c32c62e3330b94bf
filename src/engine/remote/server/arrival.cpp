/*
 * Takes one received request through its protocol and sends the reply, if there is one. While the
 * log is on, serve goes through serveLogged, which writes both messages to the log and times
 * reception, processing and sending one after the other with lap. Otherwise it only answers and
 * sends. Either way the work runs inside a guard and a profile bracket for the transport.
 */
#include "engine/remote/server/arrival.h"

#include "engine/base/events/guard.h"
#include "engine/base/timing/clocks.h"
#include "engine/base/timing/profiling.h"
#include "engine/remote/events.h"
#include "engine/remote/server/log.h"
#include "records/remote/payload.h"

namespace engine::remote {
namespace {

enum Event : int { ReceptionDelayed = 534, ProcessingDelayed = 535, TransmissionDelayed = 536 };

int profileSlotOf(Client::Transport transport)
{
    return transport == Client::Udp   ? ProfileSlot::Udp
           : transport == Client::Tcp ? ProfileSlot::Tcp
                                      : ProfileSlot::Json;
}

// Gives the milliseconds since `stamp`, and moves it to now.
qint64 lap(const Arrival &arrival, qint64 &stamp, Event whenSlow)
{
    constexpr int slowMs = 500;
    const qint64 now = platform::counter();
    // The exchange leaves no gap between laps, as the end of one is the beginning of the next. A
    // lap of exactly 500 ms isn't reported yet.
    const auto ms = qint64(base::PerfCounterDiffMs(std::exchange(stamp, now), now));
    // The event quotes fields of the binary header, which the bytes of a JSON request don't have.
    if (ms > slowMs && arrival.client.transport != Client::Json) {
        const TUDPData request = records::remote::messageFrom(arrival.bytes);
        base::ReportSysEvent({.SysEventType = base::EventType::Normal,
                              .SysEventID = whenSlow,
                              .P1 = request.DataType,
                              .P2 = request.SubType,
                              .P3 = qint32(ms),
                              .Chan = request.Chan,
                              .isCausedOutside = true});
    }
    return ms;
}

void serveLogged(const Arrival &arrival, Treatment treatment)
{
    const Protocol &protocol = arrival.protocol;
    // The arrival is constant, so the laps move a copy of its stamp.
    qint64 stamp = arrival.stamp;
    const qint64 receiveMs = lap(arrival, stamp, ReceptionDelayed);
    // The request is logged before it is answered, so its line is there even if answering fails.
    // The empty port marks it as a request.
    LogRemoteMessage(
        {arrival.client, {}, arrival.bytes.size(), receiveMs, 0, protocol.logText(arrival.bytes, false)});
    const QByteArray reply = protocol.answer(arrival.bytes, arrival.client, treatment);
    // A request without a reply gets no second line, and its processing time isn't checked.
    if (reply.isEmpty())
        return;
    const qint64 processMs = lap(arrival, stamp, ProcessingDelayed);
    arrival.sendReply(reply);
    // Only the event for slow sending matters here, since the log has no column for this time.
    lap(arrival, stamp, TransmissionDelayed);
    LogRemoteMessage({arrival.client, arrival.serverPort, reply.size(), receiveMs, processMs,
                      protocol.logText(reply, true)});
}

} // namespace

void serve(const Arrival &arrival, Treatment treatment)
{
    base::guarded(Place::Request, [&] {
        // The bracket lives to the end of the lambda, so the profile includes sending the reply.
        const base::ProfileBracket bracket(profileSlotOf(arrival.client.transport));
        // The laps are taken only on this path, so slow requests are reported as events only while
        // the log is on.
        if (isLogging())
            serveLogged(arrival, treatment);
        else if (const QByteArray reply = arrival.protocol.answer(arrival.bytes, arrival.client, treatment);
                 !reply.isEmpty())
            arrival.sendReply(reply);
    });
}

} // namespace engine::remote
