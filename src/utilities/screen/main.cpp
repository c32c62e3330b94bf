#include "platform/processes/instancelock.h"
#include "utilities/screen/statusscreen.h"
#include "widgets/program.h"

#include <QApplication>

TREVIK_PROGRAM_VERSION(2, 0, 0, 1);

namespace {

// A screen saver is also asked for a preview ("/p") and for its configuration ("/c"). It has neither.
bool isAskedToRun(int argc, char **argv)
{
    const QByteArray request = argc > 1 ? argv[1] : "";
    return request != "/p" && !request.toLower().startsWith("/c");
}

int run()
{
    const auto lock = platform::InstanceLock::tryAcquire("KVEL_SERVER_MUTEX");
    if (!lock || !*lock)
        return EXIT_SUCCESS;
    screen::StatusScreen window;
    window.showFullScreen();
    return QApplication::exec();
}

} // namespace

int main(int argc, char **argv)
{
    if (!isAskedToRun(argc, argv))
        return EXIT_SUCCESS;
    return widgets::runProgram(argc, argv, {"Trevik Screen Saver", ownVersion, "video-display"}, run);
}
