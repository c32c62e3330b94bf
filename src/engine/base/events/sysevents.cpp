/*
 * Takes in the engine's events, counts those that speak against the tester, and writes the others
 * worth keeping to the log files. ReportSysEvent first counts and then writes; a written event may
 * also be kept in memory until a client or the message box takes its text. Other programs learn of
 * each record by a broadcast, which tells whether it reached the log. One mutex guards the waiting
 * events, the times of counting and the writing of files; the counter is atomic and read without
 * it.
 */
#include "engine/base/events/sysevents.h"

#include "engine/api/base.h"
#include "engine/base/events/eventfiles.h"
#include "engine/base/state/shared.h"
#include "engine/base/timing/clocks.h"
#include "events/eventtext.h"
#include "platform/files/files.h"
#include "platform/processes/broadcast.h"
#include "platform/texts/text.h"
#include "records/channelstate.h"
#include "records/position.h"
#include "records/sysevent.h"
#include "records/system.h"

#include <deque>
#include <map>

namespace engine::base {
namespace {

using records::TSysEventStruct;

Q_LOGGING_CATEGORY(lcEvents, "trevik.engine.events")

using namespace EventType;

constexpr int clientStateCode = 451; // of type Normal; too frequent to count
constexpr int suspendedCode = 2;     // of type Operation
constexpr std::size_t maxWaitingEvents = 99;
constexpr quint64 countIntervalMs = 1000;

struct EventLog {
    std::atomic<qint32> counter = 0;
    // Not recursive, and held while the files are written: code called from there must not report
    // an event, or it would wait for itself.
    std::mutex mutex; // whoever catches a failure reports it, on whatever thread
    std::deque<TSysEventStruct> RecentSysEvents;
    std::map<std::pair<int, int>, quint64> countedAtMs; // by type and code
};

constinit UnitOf<EventLog> state;

bool isCounted(const SysEvent &event)
{
    const int type = event.SysEventType;
    return !event.isCausedOutside
           && (type == Fatal || type == Audit || (type == Normal && event.SysEventID != clientStateCode));
}

// What stops many cells at once brings its events for each of them, but is one fault.
bool takeNewFault(const SysEvent &event)
{
    const std::lock_guard lock(state->mutex);
    const quint64 now = GetTickCount64ms();
    const auto [last, isFirst] = state->countedAtMs.try_emplace({event.SysEventType, event.SysEventID}, now);
    // A refused event doesn't move the time, so a steady stream still counts once a second: of
    // events at 0, 600 and 1200 ms the first and third count.
    if (!isFirst && now - last->second < countIntervalMs)
        return false;
    last->second = now;
    return true;
}

bool isWritten(const SysEvent &event)
{
    const int type = event.SysEventType;
    if (type != Operation)
        return type == Fatal || type == Normal || type == Reserved || type == Procedure || type == Audit;
    // Operation events depend on a setting, which can be read only once the shared state is bound.
    if (!isBound() || !settings().LogNormalEvents)
        return false;
    const auto &positions = shared().positions;
    // A suspension is worth a record only where the channel was at least Active. has comes first,
    // as the channel may have no position.
    return event.SysEventID != suspendedCode
           || (positions.has(event.Chan) && positions[event.Chan].Stat >= records::ChannelState::Active);
}

TSysEventStruct recordOf(const SysEvent &event)
{
    // Board and channel are stored unsigned, so the -1 of an event without one becomes 65535.
    TSysEventStruct record{.TimeStamp = platform::now(),
                           .Info = {.Dates = {event.Time1, event.Time2},
                                    .Params = {event.P1, event.P2, event.P3},
                                    .Brd = quint16(event.Brd),
                                    .Chan = quint16(event.Chan)},
                           .SysEventType = event.SysEventType,
                           .SysEventID = event.SysEventID};
    platform::setField(record.Info.UserID, event.UserID);
    return record;
}

void keepForDisplay(const TSysEventStruct &record)
{
    // The caller holds the mutex. When 99 wait, the oldest makes room for the new one.
    if (state->RecentSysEvents.size() == maxWaitingEvents)
        state->RecentSysEvents.pop_front();
    state->RecentSysEvents.push_back(record);
}

void broadcastUnlogged(const TSysEventStruct &record)
{
    platform::broadcast(records::unloggedEventsMessage, records::typeAndPlace(record), record.SysEventID);
}

// What one file doesn't take still goes to the others, and to the program's own output.
void writeFiles(const TSysEventStruct &record, const QString &freeText)
{
    // Failures go to the program's output instead of ReportSysEvent, since the caller holds the
    // mutex.
    const auto check = [&](const auto &result) {
        if (!result)
            qCWarning(lcEvents).noquote()
                << result.error() << events::SysEventText(record, events::forPrograms) << freeText;
    };
    const Result<int> slot = appendToEventLog(record);
    check(slot);
    if (!freeText.isEmpty())
        check(appendFreeText(record, freeText));
    if (isBound() && settings().CreateTextEventLog)
        check(appendToTextLog(record, freeText));
    // The detail file and the usual broadcast both need the slot; without one, listeners get the
    // record's type and place instead.
    if (!slot)
        return broadcastUnlogged(record);
    if (isBound() && settings().USE_TvkNotify)
        check(WriteSysEventDetailFile(*slot, record));
    // Type and slot share one number: type 1 in slot 7 gives sysEventSlots + 7.
    platform::broadcast(records::sysEventsMessage, record.SysEventType * records::sysEventSlots + *slot,
                        record.SysEventID);
}

void WriteSysEventRecord(const SysEvent &event)
{
    const TSysEventStruct record = recordOf(event);
    const std::lock_guard lock(state->mutex);
    // Kept before the files are tried, so the operator can still see an event that could not be
    // logged.
    if (event.DisplayedEvent)
        keepForDisplay(record);
    if (platform::folderExists(shared().paths.SysPath))
        return writeFiles(record, event.WinErrorStr);
    qCWarning(lcEvents).noquote() << events::SysEventText(record, events::forPrograms) << event.WinErrorStr;
    broadcastUnlogged(record);
}

QString takeText(bool isNewest)
{
    const std::lock_guard lock(state->mutex);
    std::deque<TSysEventStruct> &waiting = state->RecentSysEvents;
    if (waiting.empty())
        return {};
    // A copy, because the pop destroys the element.
    const TSysEventStruct record = isNewest ? waiting.back() : waiting.front();
    isNewest ? waiting.pop_back() : waiting.pop_front();
    return events::SysEventText(record, isBound() ? settings().ChannelNumberOffset : 0);
}

} // namespace

Unit &sysEventsUnit()
{
    return state;
}

std::atomic<qint32> &SysEventCounter()
{
    return state->counter;
}

void ReportSysEvent(const SysEvent &event) noexcept
{
    try {
        // isCounted is asked first, so that other events leave no entry among the times.
        // takeNewFault frees the mutex before WriteSysEventRecord locks it again.
        if (isCounted(event) && takeNewFault(event))
            ++state->counter;
        if (isWritten(event))
            WriteSysEventRecord(event);
    } catch (const std::exception &error) {
        qCWarning(lcEvents) << "Event" << event.SysEventType << event.SysEventID << event.WinErrorStr
                            << "was not logged:" << error.what();
    }
}

QString NextRecentSysEventText()
{
    return takeText(false);
}

QString newestSysEventText()
{
    return takeText(true);
}

extern "C" void VBReportSysEvent(qint32 type, qint32 code, double time1, double time2, qint32 p1, qint32 p2,
                                 qint32 p3, qint32, qint32 board, qint32 channel, qint32 displayed)
{
    // The values go by position and must follow the order of SysEvent's fields. Only the low 16
    // bits of `displayed` matter: -1 is true, 65536 is false.
    ReportSysEvent({type, code, {}, time1, time2, p1, p2, p3, board, channel, {}, quint16(displayed) != 0});
}

extern "C" void CleanUpAddDetailFiles()
{
    if (!isBound())
        return;
    // A failure is only logged, as the caller gets no result.
    if (const auto emptied = emptyDetailFolder(); !emptied)
        qCWarning(lcEvents).noquote() << emptied.error();
}

} // namespace engine::base
