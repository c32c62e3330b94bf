#include "platform/programs.h"

#include "platform/files.h"
#include "platform/paths.h"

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

Result<qint64> startProgram(const QString &name, const QStringList &arguments, const QString &workingFolder)
{
    if (!programExists(name))
        return failure(QString("Cannot start \"%1\": the program is not installed.").arg(name));
    QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
    environment.insert("TREVIK_HOME", homeFolder());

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

} // namespace platform
