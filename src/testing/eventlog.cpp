#include "testing/eventlog.h"

#include "platform/bytes.h"
#include "platform/files/files.h"

namespace test {

std::vector<Event> eventsIn(const QString &systemFolder)
{
    const QByteArray log = platform::readFile(systemFolder + "\\SysEvent.log").value_or(QByteArray());
    std::vector<Event> result;
    for (qsizetype slot = 4; slot + 68 <= log.size(); slot += 68) {
        const auto word = [&](int offset) { return platform::valueAt<qint16>(log, slot + offset); };
        const auto number = [&](int offset) { return platform::valueAt<qint32>(log, slot + offset); };
        if (platform::valueAt<double>(log, slot) != 0)
            result.push_back(
                {number(60), number(64), word(58), word(56), number(44), number(48), number(52)});
    }
    return result;
}

int countEventsIn(const QString &systemFolder, int type, int code)
{
    return int(std::ranges::count_if(eventsIn(systemFolder),
                                     [&](const Event &e) { return e.type == type && e.code == code; }));
}

} // namespace test
