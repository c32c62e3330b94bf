/*
 * Starts cells by way of files in a folder that the tester watches: one RemStart file per channel,
 * whose disappearance means that the tester has taken it. A RemError file may then hold the reason
 * for a refusal. Callers write the files, ask which of them are gone, and may withdraw those that
 * still wait. The folder is the only state, so nothing here is remembered between calls.
 */
#include "formation/core/files/commandfiles.h"

#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/texts/text.h"

namespace formation {
namespace {

QString nameOf(const char *stem, int channel)
{
    return QString::asprintf("%s.%04d", stem, channel);
}

// "RemStart.0017", and "RemStart.017" as older programs write it.
std::optional<int> channelOf(const QString &name)
{
    const QString digits = platform::extensionOf(name).mid(1);
    bool isNumber = false;
    const int channel = digits.toInt(&isNumber);
    // Other lengths don't count, so "RemStart.17" is left alone.
    return isNumber && (digits.size() == 3 || digits.size() == 4) ? std::optional(channel) : std::nullopt;
}

void removeFiles(const QString &folder, const QString &mask, const std::vector<int> &channels)
{
    for (const QString &name : platform::findFiles(folder, mask)) {
        const std::optional<int> channel = channelOf(name);
        if (channel && std::ranges::find(channels, *channel) != channels.end())
            (void)platform::removeFile(folder + u'\\' + name);
    }
}

} // namespace

QString oneLine(QString text)
{
    // Takes out tabs and line ends too: a command file holds the comment as its third line, and a
    // start list splits its lines at the first tab.
    text.removeIf([](QChar character) { return character < u' '; });
    return text;
}

bool isStartWaiting(const QString &folder, int channel)
{
    return platform::fileExists(folder + u'\\' + nameOf("RemStart", channel));
}

QStringList writeCommandFiles(const TShellSettings &settings, const std::vector<CellStart> &cells,
                              const QString &procedure, const QString &testName)
{
    const QString folder = settings.remoteFolder();
    if (const auto made = platform::makeFolders(folder); !made)
        return {made.error()};
    std::vector<int> channels;
    std::ranges::transform(cells, std::back_inserter(channels), &CellStart::channel);
    // The mask takes in an old RemError as well; left there, servedStarts would report it as the
    // answer to the new start.
    removeFiles(folder, "*", channels);
    QStringList problems;
    for (const CellStart &cell : cells) {
        const auto written = platform::replaceFileUnsynced(
            folder + u'\\' + nameOf("RemStart", cell.channel),
            platform::encodeLines({procedure, testName, oneLine(cell.comment)}));
        if (!written)
            problems << QString("Channel %1 is not started: %2")
                            .arg(settings.shownNumber(cell.channel))
                            .arg(written.error());
    }
    return problems;
}

void removeCommandFiles(const QString &folder, const std::vector<int> &channels)
{
    removeFiles(folder, "RemStart.*", channels);
}

std::vector<ServedStart> servedStarts(const QString &folder, const std::vector<int> &channels)
{
    const QStringList waiting = platform::findFiles(folder, "RemStart.*");
    std::vector<ServedStart> served;
    for (const int channel : channels) {
        // A file that goes after the listing was taken is reported by the next call.
        if (waiting.contains(nameOf("RemStart", channel), Qt::CaseInsensitive))
            continue;
        const auto reason = platform::readLines(folder + u'\\' + nameOf("RemError", channel));
        served.push_back({channel, reason ? platform::trim(reason->join(u' ')) : QString()});
    }
    return served;
}

} // namespace formation
