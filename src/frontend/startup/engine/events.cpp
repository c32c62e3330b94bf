/*
 * Passes events on to the engine's log and keeps exceptions from leaving the work that is handed
 * in. guarded() turns them into a system event as well as a line in the program's own log;
 * quietly() writes just the line.
 */
#include "frontend/startup/engine/events.h"

#include "frontend/startup/engine/dll.h"
#include "frontend/startup/state/state.h"
#include "platform/datetime.h"

namespace frontend {
namespace {

Q_LOGGING_CATEGORY(lcFrontEnd, "trevik.frontend")

enum ErrorNumber { BadIndex = 9, InternalError = 51 };

void reportRuntimeError(ErrorNumber number, int place, const char *text)
{
    qCWarning(lcFrontEnd) << "Failure at place" << place << ":" << text;
    reportEvent({.type = 0, .code = 100, .p1 = number, .p2 = place});
}

} // namespace

void reportEvent(const SysEvent &event)
{
    dll::VBReportSysEvent(event.type, event.code, platform::now(), event.value, event.p1, event.p2, event.p3,
                          event.p4, event.board, event.channel, event.displayed);
}

void reportSuspended(int channel)
{
    reportEvent({.type = 7, .code = 2, .board = state().extParams[channel].BrdNr, .channel = channel});
}

bool guarded(int place, const std::function<void()> &work)
{
    try {
        work();
        // Has to stand before the general handler, which would catch it too, as out_of_range
        // derives from exception. An index beyond its range is thus logged with number 9, other
        // failures with 51.
        return true;
    } catch (const std::out_of_range &error) {
        reportRuntimeError(BadIndex, place, error.what());
    } catch (const std::exception &error) {
        reportRuntimeError(InternalError, place, error.what());
    }
    return false;
}

void quietly(const std::function<void()> &work)
{
    try {
        work();
    } catch (const std::exception &error) {
        qCWarning(lcFrontEnd) << error.what();
    }
}

} // namespace frontend
