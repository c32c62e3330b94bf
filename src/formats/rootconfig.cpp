#include "formats/rootconfig.h"

#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/texts/text.h"

namespace formats {

namespace {

QString unquoted(const QString &line)
{
    QString text = platform::trim(line);
    if (text.startsWith('"'))
        text.remove(0, 1);
    if (text.endsWith('"'))
        text.chop(1);
    return platform::trim(text);
}

// Two lines, or one with a comma.
Result<QStringList> readItems()
{
    return platform::readLines(rootConfigPath).map([](const QStringList &lines) {
        if (lines.size() != 1)
            return lines;
        return lines.first().split(lines.first().contains("\",") ? "\"," : ",");
    });
}

} // namespace

Result<RootConfig> readRootConfig()
{
    return readItems().and_then([](const QStringList &lines) -> Result<RootConfig> {
        if (lines.size() < 2) {
            return failure(
                QString("%1 must name the root folder in its first line and the system in its second.")
                    .arg(rootConfigPath));
        }
        return RootConfig{unquoted(lines[0]), unquoted(lines[1])};
    });
}

Result<RootConfig> readIncompleteRootConfig()
{
    return readItems().map([](const QStringList &lines) {
        return RootConfig{unquoted(lines.value(0)), unquoted(lines.value(1))};
    });
}

Result<void> writeRootConfig(const RootConfig &config)
{
    return platform::replaceLines(rootConfigPath,
                                  {u'"' + config.rootFolder + u'"', u'"' + config.systemName + u'"'});
}

QString helpFile()
{
    const QString root = readIncompleteRootConfig().value_or(RootConfig()).rootFolder;
    for (const QString &folder : {root, platform::programFolder()}) {
        if (const QString file = folder + "/Trevik.chm"; !folder.isEmpty() && platform::fileExists(file))
            return file;
    }
    return {};
}

} // namespace formats
