/*
 * Loads the shell's settings from its INI stores and saves them again. Each key stands once, in a
 * template that hands it with its field to a visitor; Read and Write are the visitors, so both
 * directions share one list. GetIni() takes the tester's keys first, then the user's store and the
 * settings file, and corrects the values at the end, while SetIni() corrects them before it
 * writes. The functions after these answer single questions about folders, start delay and
 * password.
 */
#include "formation/core/settings.h"

#include "platform/files/files.h"
#include "platform/files/inichange.h"
#include "platform/texts/text.h"

namespace formation {
namespace {

// GetIni() and SetIni() must agree on this name, or what one stores the other doesn't find.
constexpr char userKey[] = "FormationDesk";
// Fixed here and not read from System.ini; readTesterKeys() puts it into the tester record.
constexpr int channelsPerGroup = 128;

// Each key of a file with its field, for reading and writing alike.
void eachUserKey(auto &settings, const auto &visit)
{
    // Already a hash when SetIni() gets here, unless it is empty.
    visit(u"Security", u"ShellPassword", settings.Password);
    visit(u"Misc", u"CurrentProc", settings.CurrentProc);
    auto &start = settings.CurrentStartInfo;
    visit(u"Misc", u"CurrentCellType", start.cellType);
    visit(u"Misc", u"CurrentOper", start.operatorName);
    visit(u"Misc", u"CurrentManuCode", start.manufacturingCode);
    visit(u"Misc", u"CurrentComment", start.comment);
    visit(u"Misc", u"CurrentWeight", start.weight);
    visit(u"Misc", u"CurrentVolume", start.volume);
    visit(u"Misc", u"CurrentDensity", start.density);
    visit(u"Misc", u"CurrentLength", start.length);
    visit(u"Misc", u"CurrentThickNess", start.thickness);
    visit(u"Misc", u"CurrentWidth", start.width);
}

// Section and key are the format of files already on disk. Under a changed name Read finds nothing
// and keeps the default, so the stored value is lost without an error.
void eachSafetyKey(auto &safety, const auto &visit)
{
    visit(u"Safety", u"VSafeHi", safety.VSafeHi);
    visit(u"Safety", u"VSafeLo", safety.VSafeLo);
    visit(u"Safety", u"VSafeAction", safety.VSafeAction);
    visit(u"Safety", u"VEmpty", safety.VEmpty);
    visit(u"Safety", u"VEmptyLarger", safety.VEmptyLarger);
    visit(u"Safety", u"VEmptyAction", safety.VEmptyAction);
    visit(u"Safety", u"VNegDef", safety.VNegDef);
    visit(u"Safety", u"VNegAction", safety.VNegAction);
    visit(u"Safety", u"VHi", safety.VHi);
    visit(u"Safety", u"VL", safety.VL);
    visit(u"Safety", u"VLo", safety.VLo);
    visit(u"Safety", u"VSHiColor", safety.VSHiColor);
    visit(u"Safety", u"VHiColor", safety.VHiColor);
    visit(u"Safety", u"VL1Color", safety.VL1Color);
    visit(u"Safety", u"VL2Color", safety.VL2Color);
    visit(u"Safety", u"VLoColor", safety.VLoColor);
    visit(u"Safety", u"VSLoColor", safety.VSLoColor);
    visit(u"Safety", u"UPSDelay", safety.UPSDelay);
    visit(u"Options", u"ShowDiscontV", safety.ShowDiscontV);
    visit(u"Options", u"CheckNumOfFiles", safety.CheckNumOfFiles);
    visit(u"Options", u"ComplWFaults", safety.ComplWFaults);
    visit(u"Options", u"CellInfoLevel", safety.CellInfoLevel);
    visit(u"Safety", u"ForceVChecksDelay", safety.ForceVChecksDelay);
    visit(u"Safety", u"UseDefProc", safety.UseDefProc);
    visit(u"Safety", u"UseDefStartInfo", safety.UseDefStartInfo);
}

// What goes to ShellSettings.cfg. System ID, paths, channel count, watchdog time and tester record
// are left out on purpose: they come from the installation or System.ini, and SetIni() must not
// store them.
void eachShellKey(auto &settings, const auto &visit)
{
    visit(u"SystemLayout", u"Name", settings.SystemLayoutName);
    visit(u"Options", u"StartDelay", settings.StartDelay);
    eachSafetyKey(settings.SafetySettings, visit);
    visit(u"Options", u"BarcodeType", settings.BarcodeType);
    visit(u"Options", u"BarcodePath", settings.BarcodePath);
    visit(u"Options", u"XMLPushPath", settings.XMLPushPath);
    visit(u"Options", u"ProcMasterFolder", settings.ProcMasterFolder);
    visit(u"Options", u"NoManStart", settings.NoManStart);
    visit(u"Options", u"ForceOper", settings.ForceOper);
    visit(u"Options", u"UseAutoName", settings.UseAutoName);
}

// What is missing or can't be read leaves the field as it is.
struct Read {
    // Only a reference, so the visitor must not outlive the file. GetIni() makes one for a single
    // pass.
    const platform::IniFile &ini;

    void operator()(QStringView section, QStringView key, auto &field) const
    {
        using Field = std::remove_reference_t<decltype(field)>;
        // The field's type picks the conversion, so a new field needs no more than its line in a
        // key list. Enums and whole numbers take the last branch: without a stored value,
        // VSafeAction passes its own number 1 as the default and is cast back to StopChannel.
        if constexpr (std::is_same_v<Field, QString>)
            field = ini.readString(section, key, field);
        else if constexpr (std::is_same_v<Field, bool>)
            field = ini.readBool(section, key, field);
        else if constexpr (std::is_same_v<Field, float>)
            field = float(ini.readFloat(section, key, field));
        else
            field = Field(ini.readInt(section, key, qint32(field)));
    }
};

struct Write {
    platform::IniFile &ini;

    void operator()(QStringView section, QStringView key, const auto &field) const
    {
        using Field = std::remove_cvref_t<decltype(field)>;
        // The field comes as a const reference. Were only the reference removed, the type would
        // still be const and match none of the first three branches.
        if constexpr (std::is_same_v<Field, QString>)
            ini.writeString(section, key, field);
        else if constexpr (std::is_same_v<Field, bool>)
            ini.writeBool(section, key, field);
        else if constexpr (std::is_same_v<Field, float>)
            ini.writeString(section, key, QString::number(field)); // not 4.19999980926514
        else
            ini.writeInt(section, key, qint64(field));
    }
};

// Shared by putWithinBounds() and readStartDelay(), so that both keep the same limits: 0 becomes
// 2, and 60 becomes 20.
int withinBounds(int startDelay)
{
    return std::clamp(startDelay, 2, 20);
}

// Runs after reading and before writing, so neither a file edited by hand nor a dialog brings in
// values out of range. The start delay moves to the nearest bound, the others fall back to their
// default: a BarcodeType of 7 becomes 1, not 4.
void putWithinBounds(TShellSettings &settings)
{
    // Paths are built by adding "\" and a name, so the folders must not end with one. The loop
    // takes off several, but leaves a path that is a single "\".
    for (QString *folder : {&settings.BarcodePath, &settings.XMLPushPath, &settings.ProcMasterFolder}) {
        while (folder->size() > 1 && folder->endsWith(u'\\'))
            folder->chop(1);
    }
    // A fresh object holds the defaults, which therefore stand only in the header.
    const TShellSettings usual;
    settings.StartDelay = withinBounds(settings.StartDelay);
    if (settings.BarcodeType < 1 || settings.BarcodeType > 4)
        settings.BarcodeType = usual.BarcodeType;
    TSafetySettings &safety = settings.SafetySettings;
    if (safety.CellInfoLevel < 1 || safety.CellInfoLevel > 6)
        safety.CellInfoLevel = usual.SafetySettings.CellInfoLevel;
    // Depends on the order of the enumerators: SuspendChannel must stay the first and None the
    // last, or valid numbers would be replaced.
    if (safety.VSafeAction < SafetyAction::SuspendChannel || safety.VSafeAction > SafetyAction::None)
        safety.VSafeAction = usual.SafetySettings.VSafeAction;
}

} // namespace

// Needs SystemPath. If the file fails to load, `settings` stays untouched and the error is
// returned.
Result<void> readTesterKeys(TShellSettings &settings)
{
    return platform::IniFile::load(settings.SystemPath + "\\System.ini")
        .map([&](const platform::IniFile &ini) {
            settings.MaxChannels = std::clamp(
                ini.readInt(u"Hardware_Configuration", u"Max_Channels", settings.MaxChannels), 1, 65535);
            settings.WatchdogTime =
                ini.readInt(u"System_Settings", u"Formation_WD_Timeout", settings.WatchdogTime);
            // Without a key these two become 0, whereas the channel count and the watchdog time
            // keep what `settings` held.
            settings.tester.SystemType = records::i16(ini.readInt(u"System_Settings", u"SystemType", 0));
            settings.tester.ChannelNumberOffset = ini.readInt(u"System_Settings", u"ChannelNumberOffset", 0);
            settings.tester.ChannelsPerGroup = channelsPerGroup;
        });
}

void TShellSettings::takeTester(const TShellSettings &read)
{
    WatchdogTime = read.WatchdogTime;
    tester = read.tester;
}

Result<TShellSettings> GetIni(const formats::RootConfig &installation)
{
    // SystemPath has to be set before anything is read, as the paths of System.ini and of the
    // settings file are made from it.
    TShellSettings settings{.SystemID = installation.systemName.toUpper(),
                            .TrevikPath = installation.rootFolder,
                            .SystemPath = installation.systemFolder()};
    if (const auto read = readTesterKeys(settings); !read)
        return failure(read.error());
    const auto user = platform::IniFile::load(platform::userStorePath(userKey));
    const auto shell = platform::IniFile::load(settings.settingsFile());
    if (!user || !shell)
        return failure(user ? shell.error() : user.error());
    // The fields still hold their defaults here, and Read leaves them there for keys that are
    // missing.
    eachUserKey(settings, Read{*user});
    eachShellKey(settings, Read{*shell});
    putWithinBounds(settings);
    return settings;
}

Result<void> SetIni(TShellSettings &settings)
{
    putWithinBounds(settings);
    // A hash must not be hashed again, or the typed password would no longer match it. An empty
    // password stays empty, which keeps the installation's password in force.
    if (!settings.Password.isEmpty() && !passwords::isHashed(settings.Password))
        settings.Password = passwords::hash(settings.Password);
    const auto shell = platform::changeIni(
        settings.settingsFile(), [&](platform::IniFile &ini) { eachShellKey(settings, Write{ini}); });
    const auto user = platform::changeIni(platform::userStorePath(userKey), [&](platform::IniFile &ini) {
        ini.keepAllLetters();
        eachUserKey(settings, Write{ini});
    });
    // Both stores have been tried by now, even if the first failed. Where both failed, the error
    // of the settings file is returned.
    return shell ? user : shell;
}

// Types 3 and 4 need both folders, type 2 needs neither. Type 1 works without a barcode folder,
// but one that is entered must exist. If both are missing, the barcode folder is reported first.
std::optional<MissingFolder> missingFolder(const TShellSettings &settings)
{
    const bool needsFolders = settings.BarcodeType > 2;
    const auto isMissing = [](const QString &folder) {
        return folder.isEmpty() || !platform::folderExists(folder);
    };
    const bool mayHaveServer = settings.BarcodeType == 1 && !settings.BarcodePath.isEmpty();
    if ((needsFolders || mayHaveServer) && isMissing(settings.BarcodePath))
        return MissingFolder::Barcodes;
    if (needsFolders && isMissing(settings.XMLPushPath))
        return MissingFolder::XmlPush;
    return std::nullopt;
}

int readStartDelay(const TShellSettings &settings)
{
    // Remains the answer if the file can't be opened for the change and the lambda doesn't run.
    int delay = settings.StartDelay;
    (void)platform::changeIni(settings.settingsFile(), [&](platform::IniFile &ini) {
        // A missing key gives the default of 5, not the value in `settings`.
        delay = withinBounds(ini.readInt(u"Options", u"StartDelay", TShellSettings().StartDelay));
        ini.writeInt(u"Options", u"StartDelay", delay);
    });
    return delay;
}

Result<bool> isShellPassword(const TShellSettings &settings, const QString &typed)
{
    // As soon as SetIni() has stored a hash for this user, the password in System.ini no longer
    // counts here.
    if (settings.Password.isEmpty())
        return passwords::matchesSetting(settings.SystemPath + "\\System.ini", passwords::formationShell,
                                         typed);
    return passwords::verify(settings.Password, typed);
}

} // namespace formation
