#include "nettools/boardloader/downloadform.h"
#include "platform/messages.h"
#include "platform/processes/broadcast.h"
#include "platform/processes/instancelock.h"
#include "platform/processes/programs.h"
#include "records/devices/r950.h"
#include "widgets/program.h"

#include <QApplication>

TREVIK_PROGRAM_VERSION(1, 0, 0, 1);

namespace {

constexpr char showMessage[] = "TrevikShowBoardLoader";

int runLoader()
{
    const auto lock = platform::InstanceLock::tryAcquire(records::boardLoaderLock);
    if (!lock) {
        platform::ask({.text = lock.error(), .severity = platform::Severity::Error});
        return EXIT_FAILURE;
    }
    if (!*lock) {
        platform::broadcast(showMessage, 0, 0);
        return EXIT_SUCCESS;
    }

    boardloader::TDownloadForm window(boardloader::LoadSystem(),
                                      [] { return platform::isProgramRunning("TvkTest32"); });
    const auto secondStarts = platform::BroadcastListener::listen(showMessage, [&](qint64, qint64) {
        window.showNormal();
        window.raise();
    });
    QApplication::setQuitOnLastWindowClosed(false);
    QObject::connect(&window, &QDialog::finished, qApp, &QApplication::quit, Qt::QueuedConnection);
    window.show();
    return QApplication::exec();
}

} // namespace

int main(int argc, char **argv)
{
    return widgets::runProgram(argc, argv, {"BoardLoader", ownVersion, "download"}, runLoader);
}
