#include "procedure_editor/core/config/gridsettings.h"

#include "platform/files/files.h"
#include "platform/files/inichange.h"
#include "procedure_editor/core/config/systemsettings.h"
#include "procedure_editor/core/values/numbertexts.h"

using platform::IniFile;

namespace editor {
namespace {

constexpr QStringView recentFiles = u"Recent Open Files";

constexpr std::pair<const char *, bool FontStyle::*> styleWords[] = {{"Bold", &FontStyle::bold},
                                                                     {"Italic", &FontStyle::italic},
                                                                     {"Underline", &FontStyle::underline},
                                                                     {"StrikeOut", &FontStyle::strikeOut}};

QString settingsPath()
{
    return systemSettings().SystemPath + "\\ProcedureWorkbench.Ini";
}

// A key that the file lacks leaves the setting as it is.
struct Reader {
    const IniFile &ini;

    void operator()(QStringView section, QStringView key, QString &value) const
    {
        value = ini.readString(section, key, value);
    }
    void operator()(QStringView section, QStringView key, int &value) const
    {
        value = ini.readInt(section, key, value);
    }
    void operator()(QStringView section, QStringView key, bool &value) const
    {
        value = ini.readBool(section, key, value);
    }
    void operator()(QStringView section, QStringView key, float &value) const
    {
        value = float(ini.readFloat(section, key, value));
    }
    void operator()(QStringView section, QStringView key, char &value) const
    {
        const QString text = ini.readString(section, key, QChar::fromLatin1(value));
        value = text.isEmpty() ? '\0' : text.front().toLatin1();
    }
    void operator()(QStringView section, QStringView key, FontStyle &value) const
    {
        value = StrToFontStyle(ini.readString(section, key, FontStyleToStr(value)));
    }
};

struct Writer {
    IniFile &ini;

    void operator()(QStringView section, QStringView key, const QString &value) const
    {
        ini.writeString(section, key, value);
    }
    void operator()(QStringView section, QStringView key, int value) const
    {
        ini.writeInt(section, key, value);
    }
    void operator()(QStringView section, QStringView key, bool value) const
    {
        ini.writeBool(section, key, value);
    }
    void operator()(QStringView section, QStringView key, float value) const
    {
        ini.writeFloat(section, key, asTyped(value));
    }
    void operator()(QStringView section, QStringView key, char value) const
    {
        ini.writeString(section, key, value ? QString(QChar::fromLatin1(value)) : QString());
    }
    void operator()(QStringView section, QStringView key, FontStyle value) const
    {
        ini.writeString(section, key, FontStyleToStr(value));
    }
};

void forEachFontKey(TGridSettings &settings, const auto &visit)
{
    const std::pair<QString, FontSetting &> fonts[] = {
        {"Cell", settings.CellFont},     {"Header", settings.HeaderFont}, {"Do1-Loop1", settings.Do1Font},
        {"Do2-Loop2", settings.Do2Font}, {"Do3-Loop3", settings.Do3Font}, {"Do4-Loop4", settings.Do4Font},
        {"Error", settings.ErrorFont}};
    for (const auto &[name, font] : fonts) {
        visit(u"Grid Settings", QString(name + " Font Name"), font.Name);
        visit(u"Grid Settings", QString(name + " Font Color"), font.Color);
        visit(u"Grid Section", QString(name + " Font Size"), font.Size); // a section of its own in all files
        visit(u"Grid Settings", QString(name + " Font Style"), font.Style);
    }
}

void forEachKey(TGridSettings &settings, const auto &visit)
{
    constexpr QStringView steps = u"Default Step Settings", editor = u"Editor Settings";
    forEachFontKey(settings, visit);
    visit(steps, u"Range", settings.Options.StepRange);
    visit(steps, u"Inhibit Step Time Reset", settings.Options.Option1);
    visit(steps, u"Inhibit AHr and WHr Reset", settings.Options.Option2);
    visit(steps, u"Countdown AHr and WHr", settings.Options.Option3);
    visit(steps, u"Show Scope Trace", settings.Options.Option4);
    visit(u"Pulse Settings", u"Default Period", settings.DefaultPulsePeriod);
    visit(u"Default Procedure Settings", u"Start with Rest", settings.StartWithRest);
    visit(editor, u"Default System Type", settings.DefaultSystemType);
    visit(editor, u"Default Chamber Type", settings.DefaultChamberType);
    visit(editor, u"Use Windows Open Dialog", settings.UseWindowsOpenDialog);
    visit(editor, u"Input Procedure Path", settings.OpenProcPath);
    visit(editor, u"Output Procedure Path", settings.SaveProcPath);
    for (int index = 0; QString & file : settings.LastUsedFile)
        visit(recentFiles, QString("File_%1").arg(index++), file);
    visit(u"Synchronization", u"Procedure Master", settings.ProcMasterPath);
    visit(u"Synchronization", u"Auto Sync", settings.AutoSync);
}

// As they were last read or written here.
TGridSettings &knownSettings()
{
    static TGridSettings settings;
    return settings;
}

IniFile iniOf(TGridSettings settings)
{
    IniFile ini;
    forEachKey(settings, Writer{ini});
    return ini;
}

// Another editor may have saved its own changes since.
void writeChanges(IniFile &ini)
{
    if (gridSettings().LastUsedFile != knownSettings().LastUsedFile)
        ini.removeSection(recentFiles); // a list is written as a whole
    const IniFile before = iniOf(knownSettings()), after = iniOf(gridSettings());
    for (const QString &section : after.sections()) {
        for (const QString &key : after.keys(section)) {
            const QString value = after.readString(section, key);
            if (!ini.hasKey(section, key) || value != before.readString(section, key))
                ini.writeString(section, key, value);
        }
    }
}

} // namespace

FontStyle StrToFontStyle(const QString &text)
{
    FontStyle style;
    for (const auto &[word, member] : styleWords)
        style.*member = text.contains(word);
    return style;
}

QString FontStyleToStr(FontStyle style)
{
    QString text;
    for (const auto &[word, member] : styleWords) {
        if (style.*member)
            text.append(word).append(u' ');
    }
    return text;
}

TGridSettings &gridSettings()
{
    static TGridSettings settings;
    return settings;
}

Result<void> LoadEditorSettings()
{
    const QString &ProcPath = systemSettings().ProcPath;
    TGridSettings &settings = gridSettings() = {};
    settings.Options.Option4 = 'N';
    settings.OpenProcPath = settings.SaveProcPath = ProcPath;
    const auto loaded =
        IniFile::load(settingsPath()).map([&](const IniFile &ini) { forEachKey(settings, Reader{ini}); });

    if (!isNextGeneration())
        settings.Options.Option4 = '\0';
    for (QString *path : {&settings.OpenProcPath, &settings.SaveProcPath}) {
        if (path->isEmpty())
            *path = platform::folderExists(ProcPath) ? ProcPath : "c:\\";
    }
    knownSettings() = settings;
    return loaded;
}

Result<void> SaveEditorSettings()
{
    (void)platform::makeFolders(systemSettings().SystemPath); // a failure shows in saving
    return platform::changeIni(settingsPath(), writeChanges).map([] { knownSettings() = gridSettings(); });
}

void AddRecentFile(const QString &FileName)
{
    const auto shown = std::span(gridSettings().LastUsedFile).first<shownRecentFiles>();
    QStringList files{FileName};
    for (const QString &file : shown) {
        if (!file.isEmpty() && file != FileName && platform::fileExists(file))
            files.append(file);
    }
    for (qsizetype index = 0; QString & file : shown)
        file = files.value(index++);
}

} // namespace editor
