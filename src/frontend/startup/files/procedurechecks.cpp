#include "frontend/startup/files/procedurechecks.h"

#include "frontend/startup/engine/dll.h"
#include "frontend/startup/state/state.h"
#include "platform/bytes.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/texts/text.h"

#include <QSet>

namespace frontend {
namespace {

constexpr int deepestExamined = 50;
constexpr int extensionLength = 4;

// Characters 9 to 32 of a long value lie in the row's limits.
QString calledName(const records::StepParam &step)
{
    constexpr int restAt = 48, restLength = 24;
    return platform::trim(platform::fieldText(step.Value)
                          + platform::fromAnsi(platform::bytesOf(step).sliced(restAt, restLength)));
}

class Walk
{
public:
    void examine(const QString &name, int depth);

    ProcedureFindings found;

private:
    QSet<QString> m_examined;
};

void Walk::examine(const QString &name, int depth)
{
    const QString file = name.trimmed() + ".000";
    const QString path = paths().TrevikPath + "\\procedur\\" + file;
    if (!platform::isPlainFileName(file) || !platform::fileExists(path))
        return;
    found.deepest = std::max(found.deepest, depth);
    if (depth > deepestExamined || m_examined.contains(file.toLower()))
        return;
    m_examined << file.toLower();

    const QByteArray ansiPath = platform::toAnsi(path);
    const char *argument = ansiPath.constData();
    const qint32 handle = dll::OpenProcFileVB(&argument);
    for (records::StepParam step{}; handle && !found.usesChamber && dll::ReadNext000VB(handle, &step);) {
        const QString type = platform::fieldText(step.SType);
        if (type == u"EnvChmbr")
            found.usesChamber = true;
        else if (platform::fieldText(step.Value).contains(u"EXTERN"))
            found.external = true;
        else if (type == u"SubRout ")
            examine(calledName(step), depth + 1);
    }
    dll::CloseProcFileVB(handle);
}

} // namespace

ProcedureFindings examineProcedure(const QString &name)
{
    Walk walk;
    walk.examine(name, 1);
    return walk.found;
}

Result<ProcedureFindings> examineRegime(const QString &fileName)
{
    if (!platform::isPlainFileName(fileName))
        return failure(QString("\"%1\" is not the name of a regime file.").arg(fileName));
    const auto lines = platform::readLines(paths().TrevikPath + "\\procedur\\RegimeFiles\\" + fileName);
    if (!lines)
        return failure(lines.error());

    ProcedureFindings found;
    for (int number = 1; number <= lines->size() && !found.usesChamber; ++number) {
        const QString line = lines->at(number - 1).trimmed();
        if (line.size() < extensionLength)
            return failure(QString("Line %1 of the regime %2 names no procedure.").arg(number).arg(fileName));
        found = examineProcedure(line.chopped(extensionLength));
    }
    return found;
}

QString ReadProcDescriptionText(const QString &path)
{
    std::array<char, 256> buffer{};
    const int length = dll::GetProcDescFastVB(platform::toAnsi(path), buffer.data());
    return platform::fromAnsi({buffer.data(), std::clamp<qsizetype>(length, 0, buffer.size() - 1)});
}

} // namespace frontend
