#include "platform/files/file.h"
#include "platform/messages.h"
#include "platform/processes/broadcast.h"
#include "platform/processes/instancelock.h"
#include "records/problemreport.h"
#include "utilities/problemreport/windows/reportproblemform.h"
#include "widgets/program.h"

#include <QApplication>

TREVIK_PROGRAM_VERSION(1, 0, 0, 1);

int main(int argc, char **argv)
{
    return widgets::runProgram(argc, argv, {"Report Problem", ownVersion, "tools-report-bug"}, [] {
        const Result<problemreport::TesterSystem> system =
            problemreport::findSystem(QApplication::arguments().value(1));
        if (!system) {
            platform::ask({.text = system.error(), .severity = platform::Severity::Error});
            return EXIT_FAILURE;
        }
        platform::raiseOpenFileLimit(); // a report holds all of the system's files open
        platform::broadcast(records::raiseProblemReportMessage, 0, 0); // for one that is open already
        const auto lock = platform::InstanceLock::tryAcquire(records::problemReportLockName);
        problemreport::TReportProblemForm window(*system);
        const auto listener = platform::BroadcastListener::listen(records::raiseProblemReportMessage,
                                                                  [&](qint64, qint64) { window.bringUp(); });
        window.show();
        return QApplication::exec();
    });
}
