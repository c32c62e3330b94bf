/*
 * Answers questions about a test procedure by reading its steps and those of the subroutines that
 * it calls. Each question hands Walk a callback, which notes what it needs from a step and returns
 * false once the answer is known. Walk::examine goes into a subroutine where it is called, before
 * the steps that follow, and an answer ends all levels at once. examineRegime puts the chamber
 * question to one procedure per line of a regime file.
 */
#include "frontend/startup/files/procedurechecks.h"

#include "formats/procedure/reader.h"
#include "frontend/startup/state/state.h"
#include "frontend/startup/values/leadingnumber.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/texts/text.h"

#include <QSet>

#include <functional>

namespace frontend {
namespace {

constexpr int deepestExamined = 50;
constexpr int extensionLength = 4;

bool isChamberStep(const records::StepParam &step)
{
    return platform::fieldText(step.SType) == u"EnvChmbr";
}

bool isExternal(const records::StepParam &step)
{
    return platform::fieldText(step.Value).contains(u"EXTERN");
}

bool usesCanBus(const records::StepParam &step)
{
    const auto isCanEnd = [](const records::EndParam &end) { return end.aiId & 1; };
    const auto isCanMessage = [](const records::ReportParam &report) {
        return platform::trimmedText(report.SType) == u"Send CAN";
    };
    const auto isCanLimit = [](const records::LimitParam &limit) {
        return platform::trimmedText(limit.Mode) == u"CAN";
    };
    return std::ranges::any_of(step.Ends, isCanEnd) || std::ranges::any_of(step.Report, isCanMessage)
           || std::ranges::any_of(step.Limit, isCanLimit);
}

// Shows the steps of a procedure, and of each that it calls, until `goesOn` says no.
class Walk
{
public:
    explicit Walk(std::function<bool(const records::StepParam &)> goesOn) : m_goesOn(std::move(goesOn)) {}

    void examine(const QString &name, int depth = 1);

    // Stays 0 when not even the first procedure exists, which the callers use to tell that case.
    int deepest = 0;
    QStringList missing;

private:
    std::function<bool(const records::StepParam &)> m_goesOn;
    // Shared by all levels of the recursion: set in a subroutine, it also ends the loops of its
    // callers.
    bool m_isOver = false;
    QSet<QString> m_examined;
};

void Walk::examine(const QString &name, int depth)
{
    const QString file = name.trimmed() + ".000";
    const QString path = paths().TrevikPath + "\\procedur\\" + file;
    // The name comes out of a procedure's text, so one that is no plain file name is listed as
    // missing instead of being looked up.
    if (!platform::isPlainFileName(file) || !platform::fileExists(path)) {
        if (!missing.contains(file, Qt::CaseInsensitive))
            missing << file;
        return;
    }
    deepest = std::max(deepest, depth);
    // Ends recursion, direct or through others, and reads a shared subroutine once. The depth is
    // noted before: a procedure that calls itself gives a deepest of 2, though its second level is
    // not read.
    if (depth > deepestExamined || m_examined.contains(file.toLower()))
        return;
    m_examined << file.toLower();
    Result<formats::TReadProcFile> procedure =
        formats::TReadProcFile::fromFile(path, formats::ProcedureVariant::Engine);
    // A file that exists but can't be read gives no steps. It counts for `deepest` and is not
    // listed as missing.
    for (records::StepParam step{}; procedure && !m_isOver && procedure->Read000(step);) {
        m_isOver = !m_goesOn(step);
        // A call whose value contains "EXTERN" is not followed, and so never appears among the
        // missing.
        if (!m_isOver && platform::fieldText(step.SType) == u"SubRout " && !isExternal(step))
            examine(platform::trim(procedure->ProcArrayStr[procedure->CurrentStep].Value), depth + 1);
    }
}

} // namespace

ProcedureFindings examineProcedure(const QString &name)
{
    ProcedureFindings found;
    Walk walk([&](const records::StepParam &step) {
        // Plain assignment is enough, since the walk ends with the first true. `external` has to
        // be accumulated, and leaves the chamber step itself out.
        found.usesChamber = isChamberStep(step);
        found.external = found.external || (!found.usesChamber && isExternal(step));
        return !found.usesChamber;
    });
    walk.examine(name);
    found.deepest = walk.deepest;
    return found;
}

bool usesCanBus(const QString &name)
{
    bool found = false;
    Walk walk([&](const records::StepParam &step) {
        found = usesCanBus(step);
        return !found;
    });
    walk.examine(name);
    return found;
}

std::optional<double> hottestSetPoint(const QString &name)
{
    std::optional<double> hottest;
    Walk walk([&](const records::StepParam &step) {
        for (const records::EndParam &end : step.Ends) {
            // An empty optional compares below every number, so the first set point is taken even
            // when it is negative: nothing, then -20, gives -20.
            if (isChamberStep(step) && platform::trimmedText(end.SType) == u"DegreesC")
                hottest = std::max(hottest, std::optional(leadingNumber(platform::fieldText(end.Value))));
        }
        return true;
    });
    walk.examine(name);
    return hottest;
}

QStringList missingSubroutines(const QString &name)
{
    Walk walk([](const records::StepParam &) { return true; });
    walk.examine(name);
    // If the procedure itself is missing, the walk has listed its own name, which is no
    // subroutine.
    return walk.deepest == 0 ? QStringList() : walk.missing;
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
        // The last four characters are cut off as the extension: "Form.000" gives "Form". A blank
        // line is too short and fails the whole regime, unless a chamber step was found before it.
        if (line.size() < extensionLength)
            return failure(QString("Line %1 of the regime %2 names no procedure.").arg(number).arg(fileName));
        // Replaces the findings of the line before, so `external` and `deepest` describe this
        // procedure alone.
        found = examineProcedure(line.chopped(extensionLength));
    }
    return found;
}

QString ReadProcDescriptionText(const QString &path)
{
    constexpr qsizetype maxLength = 255;
    return formats::ReadProcDescFast(path).left(maxLength);
}

} // namespace frontend
