#include "platform/processes/broadcast.h"

#include "platform/posix.h"

#include <QSocketNotifier>

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cstdio>

// Each listener has a named pipe in the folder of its message. A pipe holds 4,096 messages, where a datagram
// socket may drop the eleventh of a burst, and its path may be of any length.
namespace platform {
namespace {

using posix::Descriptor;

struct Payload {
    qint64 wParam;
    qint64 lParam;
};

Descriptor openPipe(const QByteArray &path, int access)
{
    return Descriptor(::open(path.constData(), access | O_NONBLOCK | O_CLOEXEC));
}

void deliver(const QByteArray &path, const Payload &payload)
{
    const Descriptor pipe = openPipe(path, O_WRONLY);
    if (!pipe) {
        if (errno == ENXIO) // nobody reads: left behind by a program that was killed
            ::unlink(path.constData());
        return;
    }
    // With a reader of our own, a listener that ends just now can't cause a SIGPIPE.
    if (const Descriptor reader = openPipe(path, O_RDONLY))
        posix::retry([&] { return ::write(pipe.get(), &payload, sizeof payload); });
}

struct Inbox {
    QByteArray path;
    Descriptor pipe;
    QSocketNotifier notifier{QSocketNotifier::Read};

    ~Inbox() { ::unlink(path.constData()); }
};

} // namespace

void broadcast(const QString &name, qint64 wParam, qint64 lParam)
{
    const QByteArray folder = posix::meetingPlace("broadcast", name);
    posix::forEachEntry(folder, [&](const char *entry) {
        if (entry[0] != '.')
            deliver(folder + '/' + entry, {wParam, lParam});
    });
}

Result<BroadcastListener> BroadcastListener::listen(const QString &name, Handler handler)
{
    const QByteArray folder = posix::meetingPlace("broadcast", name);
    const QByteArray ownName = posix::uniqueName();
    const QByteArray visiblePath = folder + '/' + ownName;

    // Hidden until it is open, or a sender would take it for left behind.
    const auto inbox = std::make_shared<Inbox>();
    inbox->path = folder + "/." + ownName;
    if (posix::makeFolders(folder) && ::mkfifo(inbox->path.constData(), posix::fileMode) == 0)
        inbox->pipe = openPipe(inbox->path, O_RDWR);
    if (!inbox->pipe || ::rename(inbox->path.constData(), visiblePath.constData()) != 0)
        return posix::cannot("listen for the message", name);
    inbox->path = visiblePath;

    QObject::connect(&inbox->notifier, &QSocketNotifier::activated,
                     [pipe = inbox->pipe.get(), handler = std::move(handler)] {
                         if (Payload payload; ::read(pipe, &payload, sizeof payload) == sizeof payload)
                             handler(payload.wParam, payload.lParam);
                     });
    inbox->notifier.setSocket(inbox->pipe.get());
    inbox->notifier.setEnabled(true);

    BroadcastListener listener;
    listener.m_inbox = inbox;
    return listener;
}

} // namespace platform
