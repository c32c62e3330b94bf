#include "formats/config/testerid.h"

#include "platform/files.h"

namespace formats {

QString customerInitials(const QString &systemFolder)
{
    constexpr QStringView label = u"Customer";
    constexpr int length = 3;
    const QStringList lines = platform::readLines(systemFolder + "\\Tester_ID.txt").value_or(QStringList());
    for (const QString &line : lines.mid(1)) {
        const qsizetype labelAt = line.indexOf(label, 0, Qt::CaseInsensitive);
        if (labelAt < 0)
            continue;
        const qsizetype colonAt = line.indexOf(u':');
        qsizetype nameAt = colonAt >= 0 ? colonAt + 2 : labelAt + label.size() + 1;
        while (nameAt < line.size() && line[nameAt] == u' ')
            ++nameAt;
        if (nameAt < line.size() - 1)
            return line.mid(nameAt, length);
        break;
    }
    return QString(length, u' ');
}

} // namespace formats
