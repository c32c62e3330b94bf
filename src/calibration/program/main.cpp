#include "calibration/core/start/startup.h"
#include "calibration/windows/main/maincalform.h"
#include "platform/messages.h"
#include "platform/processes/instancelock.h"
#include "widgets/program.h"

#include <QApplication>

TREVIK_PROGRAM_VERSION(2, 0, 0, 1);

namespace {

int refuse(const QString &sentence)
{
    if (!sentence.isEmpty())
        platform::ask({.text = sentence});
    return EXIT_FAILURE;
}

int run(const QStringList &arguments)
{
    const auto lock = platform::InstanceLock::tryAcquire("TREVIK_CALIBRATION_MUTEX");
    if (!lock)
        return refuse(lock.error());
    if (!*lock)
        return refuse("Trevik calibration is already running.");
    const auto paths = calibration::prepareSystem();
    if (!paths)
        return refuse(paths.error());

    calibration::Session session;
    session.DebugMode = arguments.value(1) == u"DebugMode";
    const auto faults = session.tester.load(*paths);
    if (!faults)
        return refuse(faults.error());
    calibration::TMainCalForm window(session);
    window.start(*faults);
    return QApplication::exec();
}

} // namespace

int main(int argc, char **argv)
{
    return widgets::runProgram(argc, argv, {"Trevik Calibration", ownVersion, "configure"},
                               [] { return run(QApplication::arguments()); });
}
