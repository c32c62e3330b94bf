#include "calibration/core/start/leftovers.h"
#include "calibration/core/start/startup.h"
#include "calibration/windows/main/maincalform.h"
#include "calibration/windows/messages.h"
#include "calibration/windows/setup/setupsystform.h"
#include "platform/messages.h"
#include "platform/processes/termination.h"
#include "widgets/program.h"

#include <QApplication>
#include <QScopedValueRollback>

TREVIK_PROGRAM_VERSION(2, 0, 0, 1);

namespace {

int refuse(const QString &sentence)
{
    if (!sentence.isEmpty())
        platform::ask({.text = sentence});
    return EXIT_FAILURE;
}

// Whether the program goes on: without a system there is nothing to calibrate.
Result<void> findSystem()
{
    using namespace calibration;
    return InitializeSystem().and_then([](const Paths &paths) -> Result<void> {
        if (!needsSetup(paths))
            return {};
        return checkAlone()
            .and_then([&] { return readSetup(paths); })
            .and_then([&](const SystemSetup &setup) {
                TSetupSystForm window(paths, setup);
                return widgets::runModal(window) ? Result<void>() : failure({});
            });
    });
}

// Qt calls exit() when the screen is lost, as at a log-out. That ends what belongs to this thread first,
// while the session and the static objects that a stop may need are still there.
struct StopAtExit {
    ~StopAtExit()
    {
        if (session)
            switchOffAtExit(*session);
    }
    calibration::Session *session = nullptr;
};

int run(const QStringList &arguments)
{
    if (!calibration::isSystemSetUp()) {
        if (!calibration::confirm("C:\\DuvEzav.cfg does not exist.  Would you like to set up a new system?"))
            return EXIT_FAILURE;
        if (!calibration::isAdministrator())
            return refuse("You must run as adminstrator.");
    }
    const auto lock = calibration::takeLock();
    if (!lock)
        return refuse(lock.error());
    if (const auto found = findSystem(); !found)
        return refuse(found.error());
    const auto paths = calibration::prepareSystem();
    if (!paths)
        return refuse(paths.error());

    const auto systemLock = calibration::lockSystem();
    if (!systemLock)
        return refuse(systemLock.error());

    calibration::Session session;
    session.DebugMode = arguments.value(1) == u"DebugMode";
    const auto faults = session.tester.load(*paths);
    if (!faults)
        return refuse(faults.error());
    const auto adapterLock = calibration::lockAdapter(session.tester);
    if (!adapterLock)
        return refuse(adapterLock.error());
    thread_local StopAtExit stopAtExit;
    const QScopedValueRollback whileOpen(stopAtExit.session, &session);
    const platform::TerminationListener termination([] { std::exit(EXIT_SUCCESS); });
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
