/*
 * Answers where a channel's data file lies and which channel a file name belongs to. Each answer
 * goes through a folder object made anew from the shared path and the settings, so nothing here
 * needs setting up or resetting. The file's name comes from the channel's position where there is
 * one, and its folder from the channel number alone.
 */
#include "engine/base/recording/datapaths.h"

#include "engine/base/state/shared.h"
#include "formats/config/activefolder.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/texts/text.h"
#include "records/position.h"
#include "records/system.h"

#include <QSet>

namespace engine::base {
namespace {

formats::ActiveFolder activeFolder()
{
    return {shared().paths.SysPath, settings()};
}

} // namespace

QString FormatChannelNumber(int channel)
{
    return activeFolder().extensionOf(channel);
}

QString ChannelGroupFolderName(int channel)
{
    return activeFolder().groupFolderName(channel);
}

int ChannelFromExtension(const QString &fileName)
{
    // Where the name yields no channel, the result is the negated offset: -1000 with an offset of
    // 1000, and 0 without one.
    return activeFolder().channelOf(fileName).value_or(-settings().ChannelNumberOffset);
}

QString withoutLineNumber(const QString &testName)
{
    // Without an underscore lastIndexOf gives -1, for which left returns the whole name.
    return testName.left(testName.lastIndexOf(u'_'));
}

QString activeDataFolder(int channel)
{
    return activeFolder().folderOf(channel);
}

bool ownsDataFile(int channel)
{
    return !platform::trimmedText(shared().positions[channel].DataFileName).isEmpty();
}

QString ActiveDataFileMask(int channel)
{
    const auto &positions = shared().positions;
    return activeFolder().findFile(
        channel, positions.has(channel) ? platform::trimmedText(positions[channel].DataFileName) : QString());
}

std::vector<bool> channelsWithActiveData()
{
    std::vector<bool> found(channelCount());
    QString listed;
    QSet<QString> extensions;
    for (int channel = 0; channel < channelCount(); ++channel) {
        // A folder is listed again only when it differs from that of the channel before, so
        // channels that share one cost a single listing.
        if (const QString folder = activeDataFolder(channel); std::exchange(listed, folder) != folder) {
            extensions.clear();
            for (const QString &name : platform::findFiles(folder, "*"))
                extensions << platform::extensionOf(name);
        }
        found[channel] = extensions.contains(u'.' + FormatChannelNumber(channel));
    }
    return found;
}

QString ActiveDataFilePath(const QString &fileName)
{
    return activeDataFolder(ChannelFromExtension(fileName)) + u'\\' + fileName;
}

QString findActiveDataFile(int channel)
{
    const QString name = ActiveDataFileMask(channel);
    return name.isEmpty() ? name : activeDataFolder(channel) + u'\\' + name;
}

} // namespace engine::base
