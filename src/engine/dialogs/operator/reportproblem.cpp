/*
 * Starts the separate program for problem reports and hands it the versions and dates of the front
 * end and the engine. startReport() returns what stood in the way, or nothing once the program has
 * started. ReportProblem() shows such an obstacle, and stays marked as busy until that message is
 * answered.
 */
#include "engine/dialogs/operator/reportproblem.h"

#include "engine/api/dialogs.h"
#include "engine/base/events/guard.h"
#include "engine/base/recording/testinfo.h"
#include "engine/base/state/shared.h"
#include "engine/dialogs/places.h"
#include "platform/messages.h"
#include "platform/processes/broadcast.h"
#include "platform/processes/instancelock.h"
#include "platform/processes/programs.h"
#include "platform/time/datetime.h"
#include "records/problemreport.h"
#include "records/vocabulary.h"

#include <QScopedValueRollback>

namespace engine::dialogs {
namespace {

using platform::Severity;

constinit UnitOf<bool> busy;

// %1 stands twice, so part precedes both the version and the date. A single arg() call fills all
// the places in one pass, so a percent sign within a value isn't taken for a place.
QString versionItems(const char *part, quint32 version, platform::DateTime built)
{
    return QString("%1 Ver. %2,%1 Date %3")
        .arg(part, records::versionText(version), platform::dateTimeText(built));
}

std::optional<platform::Message> startReport()
{
    const QString program = base::shared().paths.TrevikPath + "\\TvkProblemReport.exe";
    if (platform::InstanceLock::isHeld(records::problemReportLockName))
        return platform::Message{.text = "An instance is already running.",
                                 .severity = Severity::Information};
    if (!platform::programExists(program))
        return platform::Message{.text = "TvkProblemReport.exe is missing", .severity = Severity::Error};
    const QString versions = versionItems("EXE", base::GetFrontEndVersion(), base::GetFrontEndFileDate())
                             + u',' + versionItems("DLL", base::GetEngineVersion(), TvkTest32DLLDT_DLL());
    // The braces make a list of one: the whole text, spaces and commas included, reaches the
    // program as a single argument.
    if (const Result<qint64> started = platform::startProgram(program, {versions}); !started)
        return platform::Message{.text = started.error(), .severity = Severity::Error};
    return std::nullopt;
}

} // namespace

Unit &reportProblemUnit()
{
    return busy;
}

extern "C" void ReportProblem()
{
    base::guarded(Place::ReportProblem, [] {
        // Puts the earlier value back on leaving, after an exception too. A nested call would put
        // back true, so the outer one still counts as busy.
        const QScopedValueRollback meanwhile(*busy, true);
        if (const std::optional<platform::Message> obstacle = startReport()) {
            platform::ask(*obstacle);
            platform::broadcast(records::raiseProblemReportMessage, 0, 0); // for the one that runs already
        }
    });
}

extern "C" qint16 ReportProblemVisible()
{
    // The flag is read only once the unit is loaded; before that the answer is false.
    return records::wordBool(busy.isLoaded() && *busy);
}

} // namespace engine::dialogs
