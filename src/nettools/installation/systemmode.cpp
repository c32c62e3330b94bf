#include "nettools/installation/systemmode.h"

#include "formats/config/installation.h"
#include "platform/files/files.h"
#include "platform/messages.h"

namespace nettools {
namespace {

bool findLegacyInstallation()
{
    const auto installation = formats::findInstallation(formats::Tester::TG);
    if (!installation || !platform::fileExists(installation->systemFolder + "\\System.ini"))
        return false;
    std::ignore = platform::makeFolders(installation->programFolder + "\\System\\Waveforms");
    return true;
}

} // namespace

SystemMode DetectSystemMode()
{
    using enum SystemMode;
    if (formats::isRunning(formats::Tester::NG))
        return VeruZuv;
    const bool hasLegacy = findLegacyInstallation();
    if (formats::isRunning(formats::Tester::TG))
        return Legacy;
    if (hasLegacy != formats::findInstallation(formats::Tester::NG).has_value())
        return hasLegacy ? Legacy : VeruZuv;

    const QString found = hasLegacy ? "Both TG and NG configurations" : "No system configurations";
    return platform::confirm(found + " are found. Do you want to use the NG configuration?") ? VeruZuv
                                                                                             : Legacy;
}

} // namespace nettools
