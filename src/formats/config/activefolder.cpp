/*
 * Maps between a channel, counted from zero, and the names and folders of its data files. The
 * extension is the link: extensionOf makes it, channelOf reads it back, and the two must change
 * together. findFile and filesOf search the folder that folderOf gives.
 */
#include "formats/config/activefolder.h"

#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/texts/numbers.h"
#include "records/channelnumbers.h"
#include "records/system.h"

namespace formats {

QString ActiveFolder::extensionOf(int channel) const
{
    if (const qint64 offset = settings.ChannelNumberOffset; offset > 0)
        return QString::asprintf("%06lld", records::shownNumber(channel, offset));
    const int type = settings.SystemType;
    // Extensions count from 1: channel 0 is "001", or "0001" on types 1 and 3.
    return QString::asprintf(type == 1 || type == 3 ? "%04d" : "%03d", channel + 1);
}

QString ActiveFolder::groupFolderName(int channel) const
{
    const int perGroup = settings.ChannelsPerGroup;
    // With 16 channels per group, channel 35 is in B002. A group size of 0 would divide by zero,
    // so it puts all channels in B000.
    return QString::asprintf("B%03d", perGroup > 0 ? channel / perGroup : 0);
}

std::optional<int> ActiveFolder::channelOf(const QString &fileName) const
{
    const auto number = platform::parseInt(platform::extensionOf(fileName).mid(1));
    if (!number)
        return std::nullopt;
    return int(records::channelOfShown(*number, settings.ChannelNumberOffset));
}

QString ActiveFolder::folderOf(int channel) const
{
    const QString active = systemFolder + "\\active";
    const int type = settings.SystemType;
    return type >= 1 && type <= 3 ? active + u'\\' + groupFolderName(channel) : active;
}

QString ActiveFolder::findFile(int channel, const QString &storedName) const
{
    // The stored name counts only if it carries this channel's extension and the file is still
    // there.
    const bool isOfChannel = storedName.endsWith(u'.' + extensionOf(channel), Qt::CaseInsensitive);
    if (isOfChannel && platform::fileExists(folderOf(channel) + u'\\' + storedName))
        return storedName;
    // value(0) gives an empty name when the list is empty.
    return filesOf(channel).value(0);
}

QStringList ActiveFolder::filesOf(int channel) const
{
    return platform::findFiles(folderOf(channel), "*." + extensionOf(channel));
}

} // namespace formats
