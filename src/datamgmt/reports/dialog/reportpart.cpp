/*
 * Lists the chosen files for a report without widgets of its own, and tells the operator how the
 * reading went.
 */
#include "datamgmt/reports/dialog/reportpart.h"

#include "datamgmt/frame/boxes.h"
#include "platform/files/paths.h"

#include <QListWidget>
#include <QVBoxLayout>

namespace datamgmt {

FileListPart::FileListPart(Shell &shell) : ReportPart(shell), m_list(new QListWidget)
{
    m_list->setObjectName("FileList");
    m_list->setFocusPolicy(Qt::NoFocus);
    auto *layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    layout->addWidget(m_list);
}

bool FileListPart::takeFiles(const QStringList &files)
{
    m_list->clear();
    for (const QString &file : files)
        m_list->addItem(platform::fileNameOf(file));
    // The base class keeps the whole paths, which print() needs; the list shows just the names.
    return ReportPart::takeFiles(files);
}

void tellProblems(const ReportReading &reading)
{
    // Each note is told by itself, whereas the problems of all files share one message.
    for (const QString &text : reading.notes())
        tell(text);
    if (const QStringList problems = reading.problems(); !problems.isEmpty())
        tell("Failed to open data file.\n\n" + listedLines(problems), platform::Severity::Error);
}

} // namespace datamgmt
