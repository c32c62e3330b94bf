#include "procedure_editor/core/config/installation.h"

#include "formats/config/installation.h"
#include "platform/files/files.h"
#include "platform/files/folders.h"
#include "platform/files/paths.h"
#include "platform/messages.h"
#include "platform/processes/programs.h"
#include "procedure_editor/core/config/chambers.h"
#include "procedure_editor/core/config/gridsettings.h"
#include "procedure_editor/core/config/systemsettings.h"
#include "records/devices/chambermode.h"

using platform::IniFile;

namespace editor {
namespace {

constexpr QStringView hardware = u"Hardware_Configuration";

// A folder that can't be made shows when something is to be saved there.
QString madeFolder(const QString &path)
{
    (void)platform::makeFolders(path);
    return path;
}

QString systemFile(const QString &name)
{
    return systemSettings().SystemPath + u'\\' + name;
}

void take(const formats::Installation &found)
{
    TSystemSettings &system = systemSettings();
    system.SystemID = found.systemID;
    system.SystemPath = found.systemFolder;
    system.TrevikPath = found.userFolder;
    system.ProcPath = found.procedureFolder;
}

std::optional<formats::Installation> find(formats::Tester tester)
{
    auto found = formats::findInstallation(tester);
    if (found && !found->problem.isEmpty())
        platform::tell(found->problem);
    return found;
}

// The tester that runs decides; the user does when it is neither or both.
bool chooseNG()
{
    const bool ngRuns = formats::isRunning(formats::Tester::NG);
    if (ngRuns != formats::isRunning(formats::Tester::TG))
        return ngRuns;
    systemSettings().NG_Mode = platform::confirm(
        "Both TG and NG configurations are found.\r\nDo you want to use the NG configuration?");
    return systemSettings().NG_Mode;
}

int readFRAType(const IniFile &ini)
{
    constexpr int eda = 1, fra = 2, mixed = -1, mostAnalysers = 1000;
    if (!ini.hasSection(u"FRA_Settings"))
        return ini.readInt(hardware, u"Use_FRA", 0) == 1      ? fra
               : ini.readInt(hardware, u"EDA_Boards", 0) >= 1 ? eda
                                                              : 0;

    const auto typeOf = [&](int unit) {
        return ini.readInt(QString::asprintf("FRA_%03d", unit), u"FRA_Type", 0);
    };
    const int count = std::min(ini.readInt(u"FRA_Settings", u"MaxFRA", 0), mostAnalysers);
    for (int unit = 1; unit < count; ++unit) {
        if (typeOf(unit) != typeOf(0))
            return mixed;
    }
    return count > 0 ? typeOf(0) : 0;
}

Result<void> readChamberMaster()
{
    if (systemSettings().EVtype != records::SeveralChamberTypes)
        return {};
    const QString path = systemFile("ChamberMaster.ini");
    if (!platform::fileExists(path)) {
        return failure("Environmental Chamber type is set to 1000, but no ChamberMaster.ini was found. "
                       "Some E-chamber End Types may be unavailable.");
    }
    return IniFile::load(path).map(
        [&](const IniFile &ini) { systemSettings().ChamberEndTypes = endsOfListedChambers(ini); });
}

Result<void> ReadSystemIni(const IniFile &ini)
{
    constexpr QStringView general = u"System_Settings", options = u"Misc_Options";
    TSystemSettings &system = systemSettings();
    system.SystemType = ini.readInt(general, u"SystemType", systems::standard);
    system.SystemR560 = ini.readBool(general, u"SystemR560", false);
    system.EVtype = ini.readInt(general, u"Environmental_Chamber", 0);
    system.Special_GUI = ini.readString(general, u"Special_GUI", "Trevik");
    system.ChanContBrd = ini.readInt(hardware, u"Channel_Controller_Boards", 1);
    system.AddInputBrd = ini.readInt(hardware, u"Auxiliary_Input_Boards", 0);
    system.SmartBatBrd = ini.readInt(hardware, u"Smart_Battery_Boards", 0);
    system.UseEVC = ini.readInt(options, u"UseEVC", 0);
    system.AllowSMBChargeStep = ini.readInt(options, u"AllowSMBChargeStep", 0) == 1;
    system.AllowFuncSetDifStep = ini.readInt(options, u"AllowFuncSetDifStep", 0) == 1;
    system.UseCAN = ini.readInt(u"CAN", u"Channels", 0);
    system.ParSTAT_AUTO = ini.readBool(u"FRA_Settings", u"ParSTAT_AUTO_I", false);
    system.FRAType = readFRAType(ini);
    system.FRAProcPath = madeFolder(system.TrevikPath + "\\FRA");
    return readChamberMaster();
}

Result<void> ReadSystemSettingsIni(const IniFile &ini)
{
    TSystemSettings &system = systemSettings();
    system.ChanContBrd = ini.readInt(hardware, u"CtrlBoards", 1);
    system.AddInputBrd = ini.readInt(hardware, u"AuxBoards", 0);
    system.SmartBatBrd = ini.readInt(hardware, u"SmbBoards", 0);
    system.AllowFuncSetDifStep = ini.readBool(u"Special_Options", u"AllowFuncSetDifStep", false);
    system.FRAInUse = ini.readBool(u"External_Devices", u"FRAinUse", false);
    system.FRAType = system.FRAInUse ? ini.readInt(u"External_Devices", u"FRAType", 0) : 0;
    system.EVtype = ini.readInt(u"Environmental_Chamber", u"Chamber_Type", 0);
    system.FRAProcPath = system.FRAType != 0 ? madeFolder(system.TrevikPath + "\\FRA") : QString();
    system.AllowSMBChargeStep = true;
    return readChamberMaster();
}

Result<void> ReadCtrlBoardSettings()
{
    const QString path = systemFile("CtrlBoardSettings.cfg");
    if (!platform::fileExists(path))
        return {};
    return IniFile::load(path).map([](const IniFile &ini) {
        systemSettings().CtrlBoardType = ini.readInt(u"Board_000", u"BoardType", R821);
    });
}

void useProgramFolder()
{
    TSystemSettings &system = systemSettings();
    system.TrevikPath = system.ProcPath = system.SystemPath = platform::programFolder();
    system.SystemID = "Trevik Test Editor";
}

} // namespace

Result<Installation> ChooseConfiguration()
{
    if (platform::isProgramRunning("ShellR210Project.exe")) {
        return failure("Do not use Procedure Workbench while R210 Shell program is running. "
                       "Exiting Procedure Workbench...");
    }
    const auto NG = find(formats::Tester::NG), TG = find(formats::Tester::TG);
    if (TG && !TG->programFolder.isEmpty() && !(NG && chooseNG())) {
        take(*TG);
        for (const QString &folder : {TG->userFolder, TG->systemFolder, TG->procedureFolder})
            std::ignore = platform::makeFolders(folder);
        return Installation::TG;
    }
    if (NG)
        take(*NG);
    return NG ? Installation::NG : Installation::None;
}

Result<void> LoadTGSystemConfig()
{
    if (const QString path = systemFile("System.ini"); platform::fileExists(path))
        return IniFile::load(path).and_then(ReadSystemIni);
    TSystemSettings &system = systemSettings();
    system.AddInputBrd = system.SmartBatBrd = system.EVtype = 1;
    return {};
}

Result<void> LoadNGSystemConfig()
{
    TSystemSettings &system = systemSettings();
    system.SystemType = systems::nextGeneration;
    const Result<void> boards = ReadCtrlBoardSettings();
    if (const QString path = systemFile("SystemSettings.ini"); platform::fileExists(path))
        return IniFile::load(path).and_then(ReadSystemSettingsIni).and_then([&] { return boards; });
    system.AddInputBrd = system.SmartBatBrd = 1;
    return boards;
}

Result<void> loadConfiguration()
{
    systemSettings() = {};
    return ChooseConfiguration().map([](Installation installation) {
        const auto tell = [](const QString &sentence) { platform::tell(sentence); };
        if (installation == Installation::None)
            useProgramFolder();
        else
            (installation == Installation::TG ? LoadTGSystemConfig() : LoadNGSystemConfig()).or_else(tell);
        LoadEditorSettings().or_else(tell);
        if (systemSettings().EVtype == 0)
            systemSettings().EVtype = gridSettings().DefaultChamberType;
    });
}

} // namespace editor
