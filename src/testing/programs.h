#pragma once

#include <QProcess>

#include <stdexcept>

namespace test {

// What another program writes. Its failure ends the test.
inline QByteArray outputOf(const QString &program, const QStringList &arguments)
{
    QProcess process;
    process.start(program, arguments);
    if (!process.waitForFinished(120'000) || process.exitCode() != 0)
        throw std::runtime_error(program.toStdString()
                                 + " failed: " + process.readAllStandardError().toStdString());
    return process.readAllStandardOutput();
}

} // namespace test
