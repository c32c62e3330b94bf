#include "viewer/core/settings/settingsfile.h"

#include "platform/files/files.h"
#include "platform/files/inichange.h"
#include "viewer/core/settings/columnkeys.h"

namespace viewer {

using platform::IniFile;

namespace {

constexpr QStringView options = u"Options", sorting = u"Sorting", filters = u"Filters";
constexpr QStringView sortKeys[] = {u"Active_Directory", u"All_Directories"};
constexpr std::pair<QStringView, bool TFilters::*> joinKeys[] = {
    {u"FilterOr12", &TFilters::Or12},       {u"FilterAnd12", &TFilters::And12},
    {u"FilterOr23", &TFilters::Or23},       {u"FilterAnd23", &TFilters::And23},
    {u"FilterLogic12", &TFilters::Logic12}, {u"FilterLogic23", &TFilters::Logic23}};

QString pathOf(const TSystemSettings &system)
{
    return system.settingsFolder() + "\\DataScope2.ini";
}

QString sectionOf(const TOptionalDataSettings &column)
{
    return "Options: Column " + column.Name;
}

QString numbered(const char *key, int number)
{
    return key + QString::number(number);
}

void readColumns(const IniFile &ini, Catalogue &catalogue)
{
    for (TOptionalDataSettings &column : catalogue) {
        const QString section = sectionOf(column);
        column.Name = ini.readString(section, u"Name", column.Name);
        readLook(ini, section, column);
        column.Visible = ini.readBool(section, u"Visible", column.Visible);
        column.ColOrder = ini.readInt(section, u"ColOrder", column.ColOrder);
    }
    if (catalogue[entry::DPT].Units == -1)
        catalogue[entry::DPT].Units = 0;
}

TFilters readFilters(const IniFile &ini)
{
    TFilters read;
    read.FilterOn = read.Saved = ini.readBool(filters, u"FiltersSaved", false);
    if (!read.Saved)
        return read;
    for (int number = 1; TFilterSettings & condition : read.FilterSettings) {
        condition = {ini.readInt(filters, numbered("FilterField", number), field::None),
                     ini.readInt(filters, numbered("FilterOp", number), op::None),
                     ini.readString(filters, numbered("FilterValue", number))};
        ++number;
    }
    for (const auto &[key, join] : joinKeys)
        read.*join = ini.readBool(filters, key, read.*join);
    read.FName = ini.readString(filters, u"FilterFName");
    return read;
}

void writeOptions(IniFile &ini, const Settings &settings)
{
    ini.writeBool(options, u"OptionsSaved", settings.SaveOptions);
    if (!settings.SaveOptions)
        return;
    ini.writeBool(options, u"CurrSigned", settings.CurrSigned);
    for (const TOptionalDataSettings &column : settings.OptionalDataSettings) {
        writeNameAndLook(ini, sectionOf(column), column);
        ini.writeBool(sectionOf(column), u"Visible", column.Visible);
        ini.writeInt(sectionOf(column), u"ColOrder", column.ColOrder);
    }
}

void writeSorting(IniFile &ini, const Settings &settings)
{
    for (const FolderKind kind : {ActiveDirectory, OtherDirectories})
        ini.writeInt(sorting, sortKeys[kind], settings.FolderSortBy[kind]);
}

void writeFilters(IniFile &ini, const Settings &settings)
{
    const TFilters &written = settings.Filters;
    if (!written.Saved)
        return ini.writeBool(filters, u"FiltersSaved", false);
    for (int number = 0; const TFilterSettings &condition : written.FilterSettings)
        ini.writeInt(filters, numbered("FilterOp", ++number), condition.FilterOp);
    for (int number = 0; const TFilterSettings &condition : written.FilterSettings)
        ini.writeInt(filters, numbered("FilterField", ++number), condition.FilterField);
    for (int number = 0; const TFilterSettings &condition : written.FilterSettings)
        ini.writeString(filters, numbered("FilterValue", ++number), condition.FilterValue);
    for (const auto &[key, join] : joinKeys)
        ini.writeBool(filters, key, written.*join);
    ini.writeBool(filters, u"FiltersSaved", true);
    ini.writeString(filters, u"FilterFName", written.FName);
}

QByteArray written(const Settings &settings, void (*write)(IniFile &, const Settings &))
{
    IniFile ini;
    ini.keepAllLetters();
    write(ini, settings);
    return ini.toBytes();
}

} // namespace

Settings GetIni(const TSystemSettings &system)
{
    const IniFile ini = IniFile::load(pathOf(system)).value_or(IniFile());
    Settings settings;
    for (const FolderKind kind : {ActiveDirectory, OtherDirectories})
        settings.FolderSortBy[kind] =
            quint8(ini.readInt(sorting, sortKeys[kind], settings.FolderSortBy[kind]));
    settings.SaveOptions = ini.readBool(options, u"OptionsSaved", true);
    settings.CurrSigned = ini.readBool(options, u"CurrSigned", false);
    readColumns(ini, settings.OptionalDataSettings);
    settings.Filters = readFilters(ini);
    return settings;
}

Result<void> SetIni(const TSystemSettings &system, const Settings &settings, const Settings &known)
{
    return platform::makeFolders(system.settingsFolder()).and_then([&] {
        return platform::changeIni(pathOf(system), [&](IniFile &ini) {
            const bool isNew = !ini.hasSection(options);
            ini.keepAllLetters();
            for (const auto write : {writeOptions, writeSorting, writeFilters}) {
                if (isNew || written(settings, write) != written(known, write))
                    write(ini, settings);
            }
        });
    });
}

} // namespace viewer
