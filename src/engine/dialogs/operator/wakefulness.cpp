/*
 * Keeps the computer awake for as long as the unit's state exists, by holding a sleep inhibitor in
 * it; if none can be had, that is logged and the program goes on.
 */
#include "engine/dialogs/operator/wakefulness.h"

#include "platform/processes/sleepinhibitor.h"

#include <QLoggingCategory>

namespace engine::dialogs {
namespace {

Q_LOGGING_CATEGORY(lcSleep, "trevik.sleep")

struct Wakefulness {
    Result<platform::SleepInhibitor> inhibitor =
        platform::SleepInhibitor::acquire("TvkTest32", "The battery tester is running.");

    Wakefulness()
    {
        if (!inhibitor)
            qCInfo(lcSleep).noquote() << inhibitor.error();
    }
};

constinit UnitOf<Wakefulness> wakefulness;

} // namespace

Unit &wakefulnessUnit()
{
    return wakefulness;
}

} // namespace engine::dialogs
