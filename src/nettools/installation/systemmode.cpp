#include "nettools/installation/systemmode.h"

#include "formats/rootconfig.h"
#include "platform/files.h"
#include "platform/folders.h"
#include "platform/messages.h"
#include "platform/processes/instancelock.h"
#include "platform/processes/programs.h"

namespace nettools {
namespace {

bool findLegacyInstallation()
{
    const Result<formats::RootConfig> root = formats::readIncompleteRootConfig();
    if (!root || !platform::fileExists(root->systemFolder() + "\\System.ini"))
        return false;
    std::ignore = platform::makeFolders(root->rootFolder + "\\System\\Waveforms");
    return true;
}

bool hasVeruZuvProfile()
{
    return platform::fileExists(QString(platform::localAppDataFolder) + "\\Trevik\\ActiveProfile.ini");
}

} // namespace

SystemMode DetectSystemMode()
{
    using enum SystemMode;
    using platform::Button;
    if (platform::InstanceLock::isHeld("TvkTest_MUTEX"))
        return VeruZuv;
    const bool hasLegacy = findLegacyInstallation();
    if (platform::isProgramRunning("TvkTest32"))
        return Legacy;
    if (hasLegacy != hasVeruZuvProfile())
        return hasLegacy ? Legacy : VeruZuv;

    const QString found = hasLegacy ? "Both TG and NG configurations" : "No system configurations";
    const Button answer =
        platform::ask({.text = found + " are found. Do you want to use the NG configuration?",
                       .severity = platform::Severity::Question,
                       .buttons = {Button::Yes, Button::No}});
    return answer == Button::Yes ? VeruZuv : Legacy;
}

} // namespace nettools
