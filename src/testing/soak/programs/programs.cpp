/*
 * Starts, kills and observes the programs of the run and keeps their process ids in atomics, which
 * other threads may read meanwhile. Some programs are children of this process; those that the
 * tester starts are found and ended by name instead. start() and kill() set the id themselves, and
 * look() compares it with what it finds, so an end that kill() brought about isn't reported.
 */
#include "testing/soak/programs/programs.h"

#include "testing/leftovers.h"
#include "testing/soak/diary.h"

#include <QFile>
#include <QRegularExpression>
#include <QSet>

#include <csignal>
#include <filesystem>
#include <sys/prctl.h>
#include <unistd.h>

namespace soak {
namespace {

// In the order of Program, whose values serve as indices.
constexpr std::array names{"TvkTest32",    "TvkEVcontroller", "TvkNotify",
                           "TvkSysEvents", "DataScope2",      "KVELclient2"};

// Without the data files of the running tests, each of which is kept open once
int openFilesIn(const QString &folder)
{
    static const QRegularExpression dataFile("/Active/[^/]*\\.\\d{3,}$",
                                             QRegularExpression::CaseInsensitiveOption);
    int count = 0;
    QSet<QString> dataFiles;
    // With an error code, a folder that is gone makes an empty loop instead of an exception. The
    // result is then 0, which stands for a program that doesn't run.
    std::error_code error;
    for (const auto &each : std::filesystem::directory_iterator(folder.toStdString(), error)) {
        ++count;
        const QString target = QString::fromStdString(std::filesystem::read_symlink(each, error).string());
        if (dataFile.match(target).hasMatch())
            dataFiles.insert(target);
    }
    // Each data file is taken off once, however often it is open, so a second handle on it still
    // counts: 20 entries, three of them for two data files, give 18.
    return count - int(dataFiles.size());
}

} // namespace

void startChild(QProcess &process, const QString &program, const QStringList &arguments)
{
    // Runs in the child before the program is loaded, and the setting outlasts that. The signal
    // comes when the thread that started the child ends, so that thread must live as long as the
    // child is needed.
    process.setChildProcessModifier([] { prctl(PR_SET_PDEATHSIG, SIGKILL); });
    process.start(program, arguments);
    if (!process.waitForStarted())
        throw std::runtime_error((program + " can't be started.").toStdString());
}

void endChild(QProcess &process)
{
    // Does nothing to a process that isn't running. Waiting after the kill leaves the object ready
    // for another start.
    process.kill();
    process.waitForFinished();
}

Programs::~Programs()
{
    for (const Program program : allPrograms)
        kill(program);
}

const char *Programs::nameOf(Program program)
{
    return names.at(std::size_t(program));
}

bool Programs::isStartedByTester(Program program)
{
    return program == Program::ChamberController || program == Program::Notifier;
}

void Programs::start(Program program, const QStringList &arguments, QProcessEnvironment environment)
{
    static const QString folder = qEnvironmentVariable("TREVIK_SOAK_PROGRAMS", PROGRAM_FOLDER) + u'/';
    environment.insert("TSAN_OPTIONS", "die_after_fork=0:detect_deadlocks=0:suppressions=" SUPPRESSIONS
                                       ":" + environment.value("TSAN_OPTIONS"));
    QProcess &process = processOf(program);
    process.setProcessChannelMode(QProcess::ForwardedChannels);
    process.setProcessEnvironment(environment);
    startChild(process, folder + nameOf(program), arguments);
    m_ids[std::size_t(program)] = process.processId();
}

void Programs::kill(Program program)
{
    // Cleared before the kill, so that look() finds no earlier id to report as ended.
    m_ids[std::size_t(program)] = 0;
    if (isStartedByTester(program))
        test::endLeftovers(nameOf(program));
    else
        endChild(processOf(program));
}

QStringList Programs::look()
{
    QStringList ended;
    for (const Program program : allPrograms) {
        qint64 id = 0;
        if (isStartedByTester(program)) {
            id = test::idOfLeftover(nameOf(program));
        } else {
            QProcess &process = processOf(program);
            // Lets QProcess notice an end without waiting; processId() is 0 from then on.
            process.waitForFinished(0);
            id = process.processId();
        }
        const qint64 before = m_ids[std::size_t(program)].exchange(id);
        // From 812 to 0 and from 812 to 930 are both an end, the second with a new start already;
        // from 0 to 930 is just a start.
        if (before != 0 && before != id)
            ended << QString("%1 ended at %2 s").arg(nameOf(program)).arg(now());
    }
    return ended;
}

Usage Programs::usageOf(Program program) const
{
    // Counted from 0 in a line split at blanks, which works because none of the program names has
    // a blank. Times are in clock ticks: at 100 a second, 250 and 50 make 3 s. For id 0 there is
    // no such folder, and all values come out as 0.
    constexpr int userTimeAt = 13, systemTimeAt = 14, residentPagesAt = 23;
    const QString folder = QString("/proc/%1/").arg(idOf(program));
    QFile file(folder + "stat");
    const QByteArrayList fields = file.open(QFile::ReadOnly) ? file.readAll().split(' ') : QByteArrayList();
    const auto field = [&](int index) { return fields.value(index).toDouble(); };
    return {(field(userTimeAt) + field(systemTimeAt)) / double(sysconf(_SC_CLK_TCK)),
            field(residentPagesAt) * getpagesize() / 1e6, openFilesIn(folder + "fd")};
}

} // namespace soak
