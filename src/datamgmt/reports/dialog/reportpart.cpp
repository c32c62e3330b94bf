#include "datamgmt/reports/dialog/reportpart.h"

#include "datamgmt/frame/boxes.h"

namespace datamgmt {

void tellProblems(const ReportReading &reading)
{
    constexpr qsizetype mostLines = 10;
    for (const QString &text : reading.notes())
        tell(text);
    const QStringList problems = reading.problems();
    if (problems.isEmpty())
        return;
    QString text =
        "Failed to open data file.\n\n" + problems.first(std::min(problems.size(), mostLines)).join('\n');
    if (problems.size() > mostLines)
        text += QString("\nand %1 more").arg(problems.size() - mostLines);
    tell(text, platform::Severity::Error);
}

} // namespace datamgmt
