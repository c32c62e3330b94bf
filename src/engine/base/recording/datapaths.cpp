#include "engine/base/recording/datapaths.h"

#include "engine/base/state/shared.h"
#include "platform/files.h"
#include "platform/numbers.h"
#include "platform/paths.h"

#include <QSet>

namespace engine::base {

QString FormatChannelNumber(int channel)
{
    if (const qint64 offset = settings().ChannelNumberOffset; offset > 0)
        return QString::asprintf("%06lld", channel + offset + 1);
    const int type = settings().SystemType;
    return QString::asprintf(type == 1 || type == 3 ? "%04d" : "%03d", channel + 1);
}

QString ChannelGroupFolderName(int channel)
{
    const int perGroup = settings().ChannelsPerGroup;
    return QString::asprintf("B%03d", perGroup > 0 ? channel / perGroup : 0);
}

int ChannelFromExtension(const QString &fileName)
{
    const qint64 number = platform::parseInt(platform::extensionOf(fileName).mid(1)).value_or(1);
    return int(number - settings().ChannelNumberOffset - 1);
}

QString activeDataFolder(int channel)
{
    const QString active = systemFile(u"active");
    const int type = settings().SystemType;
    return type >= 1 && type <= 3 ? active + u'\\' + ChannelGroupFolderName(channel) : active;
}

QString ActiveDataFileMask(int channel)
{
    return platform::findFiles(activeDataFolder(channel), "*." + FormatChannelNumber(channel)).value(0);
}

std::vector<bool> channelsWithActiveData()
{
    std::vector<bool> found(channelCount());
    QString listed;
    QSet<QString> extensions;
    for (int channel = 0; channel < channelCount(); ++channel) {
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
