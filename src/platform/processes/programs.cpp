#include "platform/processes/programs.h"

#include "platform/files/files.h"
#include "platform/files/paths.h"

#include <QDir>
#include <QProcess>

namespace platform {

QString programPath(const QString &name)
{
    const bool hasExtension = name.endsWith(u".exe", Qt::CaseInsensitive);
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
        QFile arguments("/proc/" + process + "/cmdline");
        return arguments.open(QFile::ReadOnly)
               && fileNameOf(QFile::decodeName(arguments.readAll().constData())) == wanted;
    });
}

namespace {

constexpr char minimised[] = "TREVIK_MINIMISED";

Result<qint64> start(const QString &name, const QStringList &arguments, const QString &workingFolder,
                     bool isMinimised)
{
    if (!programExists(name))
        return failure(QString("Cannot start \"%1\": the program is not installed.").arg(name));
    QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
    environment.insert("TREVIK_HOME", homeFolder());
    environment.remove(minimised);
    if (isMinimised)
        environment.insert(minimised, "1");

    QProcess process;
    process.setProgram(nativePath(programPath(name)));
    process.setArguments(arguments);
    process.setWorkingDirectory(nativePath(workingFolder));
    process.setProcessEnvironment(environment);
    process.setStandardInputFile(QProcess::nullDevice());
    qint64 id = 0;
    if (!process.startDetached(&id))
        return failure(QString("Cannot start \"%1\": %2.").arg(name, process.errorString()));
    return id;
}

} // namespace

Result<qint64> startProgram(const QString &name, const QStringList &arguments, const QString &workingFolder)
{
    return start(name, arguments, workingFolder, false);
}

Result<qint64> startMinimised(const QString &name, const QStringList &arguments)
{
    return start(name, arguments, {}, true);
}

bool isStartedMinimised()
{
    return qEnvironmentVariableIsSet(minimised);
}

} // namespace platform
