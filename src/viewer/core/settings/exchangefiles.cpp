#include "viewer/core/settings/exchangefiles.h"

#include "viewer/core/settings/columnkeys.h"

namespace viewer {

using platform::IniFile;

namespace {

struct JoinKey {
    QStringView section, key;
    bool TFilters::*member;
};
constexpr JoinKey joinKeys[] = {
    {u"Or And", u"Or12", &TFilters::Or12},      {u"Or And", u"And12", &TFilters::And12},
    {u"Or And", u"Or23", &TFilters::Or23},      {u"Or And", u"And23", &TFilters::And23},
    {u"Logic", u"Logic12", &TFilters::Logic12}, {u"Logic", u"Logic23", &TFilters::Logic23}};

QString columnSection(int place)
{
    return QString("Displayed Column: %1").arg(place);
}

// By its name, since entries move when others come before them. A name that nobody has any more leaves the
// number.
int entryIn(const IniFile &ini, int place, const Catalogue &catalogue)
{
    const QString name = ini.readString(columnSection(place), u"Name");
    const auto named = std::ranges::find(catalogue, name, &TOptionalDataSettings::Name);
    return named != catalogue.end() ? named->Data : ini.readInt(columnSection(place), u"Data", place);
}

QString conditionSection(int number)
{
    return QString("Filter Settings %1").arg(number);
}

} // namespace

Result<void> exportOptions(const QString &path, const Catalogue &catalogue, const Entries &displayed)
{
    IniFile ini;
    ini.keepAllLetters();
    ini.writeInt(u"Displayed", u"Number", std::ssize(displayed));
    for (int place = 0; place < std::ssize(displayed); ++place) {
        ini.writeInt(columnSection(place), u"Data", displayed[place]);
        writeNameAndLook(ini, columnSection(place), catalogue[displayed[place]]);
    }
    return ini.save(path);
}

Result<Entries> importOptions(const QString &path, Catalogue &catalogue)
{
    return IniFile::load(path).map([&](const IniFile &ini) {
        Entries displayed;
        const auto usual = int(shownEntries(firstStartCatalogue()).size());
        const int count = std::min<int>(ini.readInt(u"Displayed", u"Number", usual), entry::Count);
        for (int place = 0; place < count; ++place) {
            const int index = entryIn(ini, place, catalogue);
            if (index < 0 || index >= entry::Count || std::ranges::count(displayed, index) != 0)
                continue;
            displayed.push_back(index);
            readLook(ini, columnSection(place), catalogue[index]);
        }
        MarkDisplayedColumns(catalogue, displayed);
        return displayed;
    });
}

Result<void> exportFilter(const QString &path, const TFilters &filters)
{
    IniFile ini;
    for (int number = 0; const TFilterSettings &condition : filters.FilterSettings) {
        const QString section = conditionSection(++number);
        ini.writeString(section, u"Filter Field", fieldNames().value(condition.FilterField));
        ini.writeInt(section, u"Filter Op", condition.FilterOp);
        ini.writeString(section, u"Filter Value", condition.FilterValue);
    }
    for (const auto &[section, key, member] : joinKeys)
        ini.writeBool(section, key, filters.*member);
    return ini.save(path);
}

Result<TFilters> importFilter(const QString &path)
{
    return IniFile::load(path).map([](const IniFile &ini) {
        TFilters filters;
        for (int number = 0; TFilterSettings & condition : filters.FilterSettings) {
            const QString section = conditionSection(++number);
            const QString name = ini.readString(section, u"Filter Field");
            for (int which = 0; which < field::Count; ++which) {
                if (fieldNames()[which].compare(name, Qt::CaseInsensitive) == 0)
                    condition.FilterField = which;
            }
            condition.FilterOp = ini.readInt(section, u"Filter Op", op::None);
            condition.FilterValue = ini.readString(section, u"Filter Value");
        }
        for (const auto &[section, key, member] : joinKeys)
            filters.*member = ini.readBool(section, key, filters.*member);
        return filters;
    });
}

} // namespace viewer
