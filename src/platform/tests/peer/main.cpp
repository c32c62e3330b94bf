// The other program of the tests between processes: it holds a lock, counts in shared memory and
// returns every "ping" as a "pong" until it is killed.
#include "platform/processes/broadcast.h"
#include "platform/processes/instancelock.h"
#include "platform/processes/sharedmemory.h"

#include <QCoreApplication>
#include <QTimer>

using namespace platform;

int main(int argc, char **argv)
{
    const QCoreApplication application(argc, argv);
    const auto lock = InstanceLock::tryAcquire("Peer");
    const auto memory = SharedMemory::open("Counter", sizeof(qint32));
    const auto listener =
        BroadcastListener::listen("ping", [](qint64 w, qint64 l) { broadcast("pong", w, l); });
    if (!lock || !memory || !listener)
        return 1;
    for (int left = QCoreApplication::arguments().value(1).toInt(); left > 0; --left)
        ++memory->wordAt<qint32>(0);
    broadcast("ready", 0, 0);

    QTimer::singleShot(std::chrono::minutes(2), QCoreApplication::quit); // should its test have crashed
    return QCoreApplication::exec();
}
