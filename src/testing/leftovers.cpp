#include "testing/leftovers.h"

#include <QDir>
#include <QFile>

#include <csignal>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

namespace test {

void keepLeftovers()
{
    ::prctl(PR_SET_CHILD_SUBREAPER, 1);
}

void endLeftovers()
{
    for (const QString &thread : QDir("/proc/self/task").entryList(QDir::Dirs | QDir::NoDotAndDotDot)) {
        QFile children("/proc/self/task/" + thread + "/children");
        if (!children.open(QIODevice::ReadOnly))
            continue;
        for (const QByteArray &child : children.readAll().simplified().split(' ')) {
            const pid_t id = child.toInt();
            if (id <= 0 || ::getsid(id) == ::getsid(0)) // a test's own child, which it ends itself
                continue;
            ::kill(id, SIGKILL);
            ::waitpid(id, nullptr, 0);
        }
    }
}

} // namespace test
