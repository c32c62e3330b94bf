/*
 * Translates between channels, file extensions and the folders of active data files. The rules lie
 * in formats::ActiveFolder, which is built anew for each call and so follows the present path and
 * settings.
 */
#include "frontend/startup/files/activefiles.h"

#include "formats/config/activefolder.h"
#include "frontend/startup/state/state.h"
#include "platform/texts/text.h"
#include "records/position.h"

namespace frontend {
namespace {

formats::ActiveFolder activeFolder()
{
    return {paths().SysPath, settings()};
}

} // namespace

QString ChannelBlockFolder(int channel)
{
    return activeFolder().groupFolderName(channel);
}

QString ChannelFileExtension(int channel)
{
    return activeFolder().extensionOf(channel);
}

std::optional<int> ChannelFromExtension(const QString &text)
{
    // The prefix makes a bare "001" look like a file name with an extension.
    return activeFolder().channelOf("name." + platform::trim(text));
}

QString FindActiveFile(int channel)
{
    return activeFolder().findFile(channel, platform::trimmedText(state().positions[channel].DataFileName));
}

QString LocateActiveFile(const QString &name)
{
    // A name without a channel number is looked for in the folder of channel 0.
    return activeFolder().folderOf(ChannelFromExtension(name).value_or(0)) + u'\\' + name;
}

} // namespace frontend
