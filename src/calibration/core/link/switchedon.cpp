/*
 * Keeps a set of names in memory and mirrors it in a text file, one name a line. Loading has to
 * come before the first change, since a change writes the whole set and would drop names that are
 * still only on the disk.
 */
#include "calibration/core/link/switchedon.h"

#include "platform/files/files.h"

#include <QLoggingCategory>

namespace calibration {
namespace {

Q_LOGGING_CATEGORY(lcSwitchedOn, "trevik.calibration.switchedon")

QString pathOf(const Tester &tester)
{
    return tester.paths().inSystem("Switched On.txt");
}

} // namespace

Result<void> SwitchedOn::load()
{
    if (platform::isMissing(pathOf(m_tester)))
        return {};
    return platform::readLines(pathOf(m_tester)).map([this](const QStringList &lines) {
        for (const QString &line : lines) {
            if (!line.isEmpty())
                m_names.insert(line);
        }
    });
}

void SwitchedOn::note(const QString &name, bool isOn)
{
    // A repeated on or off changes nothing, so the disk is left alone.
    if (holds(name) == isOn)
        return;
    if (isOn)
        m_names.insert(name);
    else
        m_names.erase(name);
    QByteArray content;
    for (const QString &each : m_names)
        content += each.toLatin1() + "\r\n";
    const QString path = pathOf(m_tester);
    // Only what is on must survive a power cut.
    const auto stored = isOn              ? platform::replaceFile(path, content)
                        : m_names.empty() ? platform::removeFile(path)
                                          : platform::replaceFileUnsynced(path, content);
    // The set in memory keeps the change even when the disk refuses it, and the caller isn't told.
    if (!stored)
        qCWarning(lcSwitchedOn).noquote() << stored.error();
}

} // namespace calibration
