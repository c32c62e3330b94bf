/*
 * Finds programs, starts them and looks after their end. Each start goes through spawn(), which
 * hands over our home folder and, if wanted, a mark in the environment that isStartedMinimised()
 * finds in the new program. The process id then goes either to a thread that only collects the
 * end, or to runProgram(), which waits with a limit.
 */
#include "platform/processes/programs.h"

#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/posix.h"

#include <QDir>
#include <QProcessEnvironment>

#include <csignal>
#include <fcntl.h>
#include <poll.h>
#include <spawn.h>
#include <sys/wait.h>

#include <thread>

extern "C" { // which this header of Debian 12 leaves out
#include <sys/pidfd.h>
}

namespace platform {
namespace {

// How a program is started: in a session of its own, without our standard input.
class SpawnPlan
{
public:
    explicit SpawnPlan(const QString &workingFolder)
    {
        posix_spawn_file_actions_init(&actions);
        posix_spawn_file_actions_addopen(&actions, STDIN_FILENO, "/dev/null", O_RDONLY, 0);
        if (!workingFolder.isEmpty())
            posix_spawn_file_actions_addchdir_np(&actions, posix::encodedPath(workingFolder).constData());
        posix_spawnattr_init(&attributes);
        // An ignored signal stays ignored in a started program. With SIGPIPE back at its default,
        // the program ends when nobody reads its output any more.
        sigset_t usual;
        sigemptyset(&usual);
        sigaddset(&usual, SIGPIPE);
        posix_spawnattr_setsigdefault(&attributes, &usual);
        // The leader of a new session also leads a process group with its own id, on which the
        // kill in runProgram() relies.
        posix_spawnattr_setflags(&attributes, POSIX_SPAWN_SETSID | POSIX_SPAWN_SETSIGDEF);
    }
    ~SpawnPlan()
    {
        posix_spawn_file_actions_destroy(&actions);
        posix_spawnattr_destroy(&attributes);
    }
    Q_DISABLE_COPY_MOVE(SpawnPlan)

    posix_spawn_file_actions_t actions;
    posix_spawnattr_t attributes;
};

// The pointers lead into `texts`, which must outlive them unchanged. The null at the end is how
// the system finds the end of the list.
std::vector<char *> pointersTo(QByteArrayList &texts)
{
    std::vector<char *> pointers;
    for (QByteArray &text : texts)
        pointers.push_back(text.data());
    pointers.push_back(nullptr);
    return pointers;
}

QByteArrayList encoded(const QStringList &texts)
{
    QByteArrayList bytes;
    for (const QString &text : texts)
        bytes << QFile::encodeName(text);
    return bytes;
}

} // namespace

QString programPath(const QString &name)
{
    const bool hasExtension = name.endsWith(u".exe", Qt::CaseInsensitive);
    // "tools/a.exe" stays as it is if it exists, and otherwise becomes "a" beside the running
    // program. "tools/a" stays in either case.
    if (fileNameOf(name) != name && (!hasExtension || fileExists(name)))
        return name;
    return programFolder() + u'/' + (hasExtension ? baseNameOf(name) : name);
}

bool programExists(const QString &name)
{
    return fileExists(programPath(name));
}

bool isProgramRunning(const QString &name)
{
    const QString wanted = fileNameOf(programPath(name));
    return std::ranges::any_of(QDir("/proc").entryList({"[0-9]*"}, QDir::Dirs), [&](const QString &process) {
        // Zero bytes separate the arguments here, so reading up to the first one gives the name
        // that the program was started with. A process that ends meanwhile can't be opened and is
        // passed over.
        QFile arguments("/proc/" + process + "/cmdline");
        return arguments.open(QFile::ReadOnly)
               && fileNameOf(QFile::decodeName(arguments.readAll().constData())) == wanted;
    });
}

namespace {

constexpr char minimised[] = "TREVIK_MINIMISED";

Result<pid_t> spawn(const QString &name, const QStringList &arguments, const QString &workingFolder = {},
                    bool isMinimised = false)
{
    if (!programExists(name))
        return failure(QString("Cannot start \"%1\": the program is not installed.").arg(name));
    QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
    environment.insert("TREVIK_HOME", homeFolder());
    // Or a program that was itself started minimised would hand the mark on to all that it starts.
    environment.remove(minimised);
    if (isMinimised)
        environment.insert(minimised, "1");

    // QProcess would copy our page tables first, which takes a large tester longer than a round of polls.
    const SpawnPlan plan(workingFolder);
    const QByteArray path = posix::encodedPath(programPath(name));
    // Both lists need names of their own, as the pointers passed below lead into them.
    QByteArrayList words = QByteArrayList{path} + encoded(arguments);
    QByteArrayList variables = encoded(environment.toStringList());
    pid_t id = 0;
    // The error comes back as the result, not in errno, and so is passed on to cannot().
    const int error = posix_spawn(&id, path.constData(), &plan.actions, &plan.attributes,
                                  pointersTo(words).data(), pointersTo(variables).data());
    if (error != 0)
        return posix::cannot("start", name, error);
    return id;
}

int awaitEnd(pid_t id)
{
    int status = 0;
    posix::retry([&] { return ::waitpid(id, &status, 0); });
    return status;
}

qint64 leaveAlone(pid_t id)
{
    // Somebody has to collect the end of a child, or it stays in the process table until we end
    // ourselves.
    std::thread(awaitEnd, id).detach();
    return id;
}

} // namespace

Result<qint64> startProgram(const QString &name, const QStringList &arguments, const QString &workingFolder)
{
    return spawn(name, arguments, workingFolder).map(leaveAlone);
}

Result<qint64> startMinimised(const QString &name, const QStringList &arguments)
{
    return spawn(name, arguments, {}, true).map(leaveAlone);
}

Result<bool> runProgram(const QString &name, const QStringList &arguments, std::chrono::seconds patience)
{
    return spawn(name, arguments).map([&](pid_t id) {
        // This descriptor becomes readable when the process ends, which allows a wait with a
        // limit. Until awaitEnd() has collected the end, the id can't go to another process, so
        // the kill can't hit a stranger.
        const posix::Descriptor process(::pidfd_open(id, 0));
        if (process && !posix::waitFor(process.get(), POLLIN, patience))
            ::kill(-id, SIGKILL); // and what it has started
        const int status = awaitEnd(id);
        // An exit code of 3 and a death by signal, our own kill included, both give false. An
        // error is left for a program that couldn't be started.
        return WIFEXITED(status) && WEXITSTATUS(status) == EXIT_SUCCESS;
    });
}

bool isStartedMinimised()
{
    return qEnvironmentVariableIsSet(minimised);
}

} // namespace platform
