#include "platform/messages.h"
#include "platform/processes/instancelock.h"
#include "utilities/notify/windows/notifymainform.h"
#include "widgets/program.h"

#include <QApplication>

TREVIK_PROGRAM_VERSION(2, 0, 0, 1);

namespace {

int fail(const QString &reason)
{
    platform::ask({.text = reason, .severity = platform::Severity::Error});
    return EXIT_FAILURE;
}

int run()
{
    auto lock = platform::InstanceLock::tryAcquire("TREVIK_NOTIFIER_MUTEX");
    if (!lock)
        return fail(lock.error());
    if (!*lock) {
        qInfo("TvkNotify runs already; its window may be minimised.");
        return EXIT_SUCCESS; // one is enough
    }
    QStringList remarks;
    const auto settings = notify::LoadSettings(remarks);
    if (!settings)
        return fail(settings.error());
    notify::TNotifyMainForm window(*settings, remarks);
    if (const auto listening = window.listen(*std::move(lock)); !listening)
        return fail(listening.error());
    widgets::showFirst(window);
    return QApplication::exec();
}

} // namespace

int main(int argc, char **argv)
{
    return widgets::runProgram(argc, argv, {"TvkNotify", ownVersion, "mail-send"}, run);
}
