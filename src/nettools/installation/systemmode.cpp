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
    using platform::Button;
    if (formats::isRunning(formats::Tester::NG))
        return VeruZuv;
    const bool hasLegacy = findLegacyInstallation();
    if (formats::isRunning(formats::Tester::TG))
        return Legacy;
    if (hasLegacy != formats::findInstallation(formats::Tester::NG).has_value())
        return hasLegacy ? Legacy : VeruZuv;

    const QString found = hasLegacy ? "Both TG and NG configurations" : "No system configurations";
    const Button answer =
        platform::ask({.text = found + " are found. Do you want to use the NG configuration?",
                       .severity = platform::Severity::Question,
                       .buttons = {Button::Yes, Button::No}});
    return answer == Button::Yes ? VeruZuv : Legacy;
}

} // namespace nettools
