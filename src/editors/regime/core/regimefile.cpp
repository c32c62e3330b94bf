#include "editors/regime/core/regimefile.h"

#include "formats/config/installation.h"
#include "formats/filenames.h"
#include "platform/files/files.h"
#include "platform/texts/text.h"

#include <algorithm>

namespace regime {

std::optional<Folders> findFolders()
{
    const auto tester = formats::findInstallation(formats::Tester::TG);
    if (!tester || tester->procedureFolder.isEmpty()
        || (!tester->systemFolder.isEmpty() && !platform::folderExists(tester->systemFolder)))
        return std::nullopt;
    return Folders{tester->procedureFolder, tester->procedureFolder + "\\RegimeFiles"};
}

Result<QStringList> readRegime(const QString &path)
{
    const Result<QByteArray> content = platform::readFile(path);
    if (!content)
        return tl::unexpected(content.error());
    QStringList lines = platform::fromAnsi(*content).split(u'\n');
    if (lines.last().isEmpty()) // behind the last line's end
        lines.removeLast();
    for (QString &line : lines) {
        line = line.section(u'\t', 0, 0).section(u'\r', 0, 0);
        if (std::ranges::any_of(line, [](QChar c) { return c < u' '; }))
            return tl::unexpected(path + " is no regime: it holds more than the names of procedures.");
    }
    return lines;
}

Result<void> writeRegime(const QString &path, const QStringList &procedures)
{
    for (const QString &name : procedures) {
        if (platform::trim(name).isEmpty())
            return tl::unexpected(
                QString("Row %1 names no procedure, and the regime would stop there. Remove it.")
                    .arg(procedures.indexOf(name) + 1));
        if (!platform::canStore(name))
            return tl::unexpected(name + " has a letter that no regime can hold. Rename the procedure.");
    }
    return platform::makeFolders(path.section(u'\\', 0, -2)).and_then([&] {
        return platform::replaceLines(path, procedures);
    });
}

Result<QString> regimeFileName(const QString &typed)
{
    const QString name = platform::trim(typed);
    if (std::ranges::any_of(name,
                            [](QChar c) { return c < u' ' || QStringView(u"\\/:*?\"<>|").contains(c); }))
        return tl::unexpected(QString("A file name has none of \\ / : * ? \" < > |"));
    if (name.endsWith(formats::regimeExtension, Qt::CaseInsensitive))
        return name;
    const qsizetype point = name.lastIndexOf(u'.');
    const QString ending = name.sliced(point + 1); // that of "Life 0.5C" is none
    const bool hasEnding = point >= 0 && (ending.isEmpty() || ending.front().isLetter());
    return (hasEnding ? name.first(point) : name) + formats::regimeExtension;
}

} // namespace regime
