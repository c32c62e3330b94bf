#include "testing/leftovers.h"

#include <QDir>
#include <QFile>

#include <csignal>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

namespace test {
namespace {

struct Leftover {
    pid_t id;
    QByteArray start;
};

std::vector<Leftover> findLeftovers()
{
    std::vector<Leftover> found;
    for (const QString &thread : QDir("/proc/self/task").entryList(QDir::Dirs | QDir::NoDotAndDotDot)) {
        QFile children("/proc/self/task/" + thread + "/children");
        if (!children.open(QIODevice::ReadOnly))
            continue;
        for (const QByteArray &child : children.readAll().simplified().split(' ')) {
            const pid_t id = child.toInt();
            if (id <= 0 || ::getsid(id) == ::getsid(0)) // a test's own child, which it ends itself
                continue;
            if (::waitpid(id, nullptr, WNOHANG) == id) // it has ended
                continue;
            QFile start(QString("/proc/%1/cmdline").arg(id));
            const bool isKnown = start.open(QIODevice::ReadOnly);
            const QByteArray words = isKnown ? start.readAll().replace('\0', ' ') : QByteArray();
            found.push_back({id, words.mid(words.left(words.indexOf(' ')).lastIndexOf('/') + 1).trimmed()});
        }
    }
    return found;
}

} // namespace

void keepLeftovers()
{
    ::prctl(PR_SET_CHILD_SUBREAPER, 1);
}

QByteArrayList leftovers()
{
    QByteArrayList starts;
    for (const Leftover &each : findLeftovers())
        starts << each.start;
    return starts;
}

qint64 idOfLeftover(QByteArrayView words)
{
    const std::vector<Leftover> all = findLeftovers();
    const auto found =
        std::ranges::find_if(all, [&](const Leftover &each) { return each.start.contains(words); });
    return found == all.end() ? 0 : found->id;
}

void endLeftovers(QByteArrayView words)
{
    for (const Leftover &each : findLeftovers()) {
        if (!each.start.contains(words))
            continue;
        ::kill(each.id, SIGKILL);
        ::waitpid(each.id, nullptr, 0);
    }
}

} // namespace test
