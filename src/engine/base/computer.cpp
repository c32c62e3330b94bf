#include "engine/base/computer.h"

#include "engine/api/base.h"
#include "engine/base/events/guard.h"
#include "engine/base/neighbours/link.h"
#include "engine/base/state/shared.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/machine.h"
#include "platform/processes/instancelock.h"
#include "platform/texts/text.h"

namespace engine::base {
namespace {

constexpr int systemNamePlace = 30;
constexpr int screenSaverOffPlace = 120;
constexpr int screenSaverOnPlace = 130;
constexpr qsizetype longestSpecialImagesText = 255;

struct Computer {
    QByteArray systemName = platform::toAnsi(platform::systemVersion().description);
};

constinit UnitOf<Computer> state;

// All zero for a drive that isn't there.
platform::DiskSpace spaceOf(qint32 driveLetter)
{
    const QChar letter = QChar::fromLatin1(char(driveLetter)).toUpper();
    if (letter < u'A' || letter > u'Z')
        return {};
    return platform::diskSpace(letter + QString(":\\")).value_or(platform::DiskSpace{});
}

} // namespace

Unit &computerUnit()
{
    return state;
}

extern "C" qint32 NumOfArchiveFiles()
{
    return isBound() ? qint32(platform::findFiles(systemFile(u"Archive"), "*.*").size()) : 0;
}

extern "C" void GetSpecialBINString(char *buffer)
{
    if (!buffer)
        return;
    const QString names = isBound() ? neighbours::link().specialFirmwareNames() : QString();
    qstrcpy(buffer, platform::toAnsi(names, longestSpecialImagesText).constData());
}

extern "C" const char *WinName()
{
    return guarded<const char *>(systemNamePlace, nullptr, [] { return state->systemName.constData(); });
}

extern "C" double DiskRoom(qint32 driveLetter)
{
    return double(spaceOf(driveLetter).available);
}

extern "C" double DiskTotalFree(qint32 driveLetter)
{
    return double(spaceOf(driveLetter).free);
}

extern "C" double DiskTotal(qint32 driveLetter)
{
    return double(spaceOf(driveLetter).total);
}

extern "C" void ScreenSaverOff()
{
    guarded(screenSaverOffPlace, []() -> Result<void> {
        // Our own screen saver shows the tester's state, so it may stay.
        if (platform::baseNameOf(platform::screenSaverProgram()).compare(u"TvkScreen", Qt::CaseInsensitive)
            == 0)
            return {};
        return platform::setScreenSaverActive(false);
    });
}

extern "C" void ScreenSaverOn()
{
    guarded(screenSaverOnPlace, [] { return platform::setScreenSaverActive(true); });
}

extern "C" qint32 IsShellRunning()
{
    return platform::InstanceLock::isHeld("FORMATION_DESK_MUTEX") ? 1 : 0;
}

} // namespace engine::base
