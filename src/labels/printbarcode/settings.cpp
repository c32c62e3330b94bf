/*
 * Finds out what the label printer must know of the tester and which labels it therefore offers.
 * ReadSettings goes from the root configuration to System.ini and on to ShellSettings.cfg, each
 * step using what the one before has stored. offeredLabels then turns the result into flags.
 */
#include "labels/printbarcode/settings.h"

#include "formats/formation/systemlayout.h"
#include "formats/rootconfig.h"
#include "platform/files/files.h"
#include "platform/files/inifile.h"
#include "platform/messages.h"

namespace labels {
namespace {

// An error is shown to the operator and a default-made value returned, so the reading goes on. An
// ini file that can't be loaded thus acts as an empty one.
template<typename T>
T valueOrTold(Result<T> result)
{
    if (result)
        return *std::move(result);
    platform::ask({.text = result.error(), .severity = platform::Severity::Error});
    return {};
}

int trayLocationsOf(const QString &systemFolder, const QString &layoutName)
{
    const QString path = formats::systemLayoutPath(systemFolder, layoutName);
    // No layout name or no such file means 0 locations, without a message.
    if (layoutName.isEmpty() || !platform::fileExists(path))
        return 0;
    return valueOrTold(formats::readTrayLocationCount(path));
}

void readSystem(TSettings &settings)
{
    const auto ini = valueOrTold(platform::IniFile::load(settings.SystemPath + "\\System.ini"));
    settings.MaxChans = ini.readInt(u"Hardware_Configuration", u"Max_Channels", 256);
    settings.ChannelNumberOffset = ini.readInt(u"System_Settings", u"ChannelNumberOffset", 0);
    settings.SystemType = ini.readInt(u"System_Settings", u"SystemType", 0);
    // Exactly 128 cells per tray mark this shell; a missing key counts as 1.
    settings.ShellR210 = ini.readInt(u"J&V_Shell", u"Cells_Per_Tray", 1) == 128;
    settings.ShellR290A = !ini.readString(u"YT_Shell", u"PulseTrainProc").isEmpty();
}

// Must follow readSystem, whose SystemType decides whether the tray layout is looked up. Without
// the file, FormBarcodeType stays 0; with the file but no key, it becomes 1.
void readShell(TSettings &settings)
{
    const QString path = settings.SystemPath + "\\ShellSettings.cfg";
    if (!platform::fileExists(path))
        return;
    const auto ini = valueOrTold(platform::IniFile::load(path));
    settings.FormBarcodeType = ini.readInt(u"Options", u"BarcodeType", 1);
    if (settings.SystemType == 1)
        settings.MaxTrays = trayLocationsOf(settings.SystemPath, ini.readString(u"SystemLayout", u"Name"));
}

} // namespace

// The comparison minds upper and lower case, and an unknown argument counts as no shell.
Shell shellNamed(const QString &argument)
{
    if (argument == "LIMNAR_SHELL")
        return Shell::Limnar;
    return argument == "ZELMO_SHELL" ? Shell::Zelmo : Shell::None;
}

TSettings ReadSettings(Shell shell)
{
    constexpr int channelsOfLocation = 6;
    TSettings settings;
    // A missing configuration is normal on a computer without a tester and passes silently. One
    // that exists but can't be read is reported below.
    if (platform::isMissing(formats::rootConfigPath))
        return settings;
    const formats::RootConfig root = valueOrTold(formats::readIncompleteRootConfig());
    settings.TrevikPath = root.rootFolder;
    settings.SystemPath = root.systemFolder();
    readSystem(settings);
    readShell(settings);
    // Replaces what readShell may have found. Whole locations only: 256 channels give 256 / 6 =
    // 42.
    if (shell == Shell::Limnar)
        settings.MaxTrays = settings.MaxChans / channelsOfLocation;
    else if (settings.ShellR210)
        settings.MaxTrays = 1;
    return settings;
}

// The order of the tests is a ranking: SystemType 1 goes before the shell, and Limnar before
// ShellR210 and ShellR290A.
LabelKinds offeredLabels(const TSettings &settings, Shell shell)
{
    constexpr LabelKinds general = CommandLabels | ProcedureLabels | OperatorLabels | CustomLabels;
    // Despite its name it lacks LotLabels, which only the ShellR290A case offers.
    constexpr LabelKinds all = general | ChannelLabels | LocationLabels | TrayLabels | CarrierLabels;
    if (settings.SystemType == 1) {
        // Type 1 goes without channel labels, type 2 without channel and carrier labels, and other
        // values get the full set.
        if (settings.FormBarcodeType == 1)
            return all & ~ChannelLabels;
        return settings.FormBarcodeType == 2 ? all & ~(ChannelLabels | CarrierLabels) : all;
    }
    if (shell == Shell::Limnar)
        return all & ~CarrierLabels;
    if (settings.ShellR210)
        return TrayLabels | ProcedureLabels;
    if (settings.ShellR290A)
        return ChannelLabels | CommandLabels | LotLabels;
    return general | ChannelLabels;
}

} // namespace labels
