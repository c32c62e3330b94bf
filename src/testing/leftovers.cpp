/*
 * Finds and kills the programs that tests left running, by walking the process tree in /proc from
 * this process downwards. The walk pairs each process it keeps with its command line, and the
 * functions below filter that list by words in it. keepLeftovers() has to come before the starters
 * end, because the walk can't reach an orphan that went to another parent. Nothing is cached, so
 * each call sees the processes of its own moment.
 */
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

std::vector<pid_t> childrenOf(const QString &process)
{
    std::vector<pid_t> found;
    const QString threads = "/proc/" + process + "/task/";
    for (const QString &thread : QDir(threads).entryList(QDir::Dirs | QDir::NoDotAndDotDot)) {
        QFile children(threads + thread + "/children");
        if (!children.open(QIODevice::ReadOnly))
            continue;
        for (const QByteArray &child : children.readAll().simplified().split(' ')) {
            // A thread without children yields one empty word, which toInt() turns into 0.
            if (const pid_t id = child.toInt(); id > 0)
                found.push_back(id);
        }
    }
    return found;
}

// A test's own children, which it ends itself, share its session. Whoever still runs is the parent of those
// that it has started.
void findLeftovers(const QString &parent, std::vector<Leftover> &found)
{
    for (const pid_t id : childrenOf(parent)) {
        // Descends before the checks, so that programs below a skipped process are found too.
        findLeftovers(QString::number(id), found);
        // A direct child counts if its session is not ours; further down only the leader of a
        // session does, whose id is that of the session.
        if (::getsid(id) == ::getsid(0) || (parent != u"self" && ::getsid(id) != id))
            continue;
        if (::waitpid(id, nullptr, WNOHANG) == id) // it has ended
            continue;
        QFile start(QString("/proc/%1/cmdline").arg(id));
        const bool isKnown = start.open(QIODevice::ReadOnly);
        const QByteArray words = isKnown ? start.readAll().replace('\0', ' ') : QByteArray();
        // "/opt/bin/TvkEVcontroller 2 TG " becomes "TvkEVcontroller 2 TG": only the first word is
        // searched for a slash, as arguments may be paths too.
        found.push_back({id, words.mid(words.left(words.indexOf(' ')).lastIndexOf('/') + 1).trimmed()});
    }
}

std::vector<Leftover> findLeftovers()
{
    std::vector<Leftover> found;
    findLeftovers("self", found);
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
    // Until there is none: one may have started another meanwhile.
    for (bool isThere = true; std::exchange(isThere, false);) {
        for (const Leftover &each : findLeftovers()) {
            if (!each.start.contains(words))
                continue;
            ::kill(each.id, SIGKILL);
            ::waitpid(each.id, nullptr, 0);
            isThere |= !each.start.isEmpty(); // or else it has ended, and its parent doesn't care
        }
    }
}

} // namespace test
