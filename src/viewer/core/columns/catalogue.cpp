/*
 * Builds the table of columns a viewer can show and changes it: defaults, units, order and what a
 * file type allows. The fixed facts come from kindOf(), while a Catalogue holds the settings that
 * can change. An entry's Data is used both to look up its kind and as its index in the array, so
 * entries must stay at their own places.
 */
#include "viewer/core/columns/catalogue.h"

#include "formats/datafile/readdata.h"

namespace viewer {
namespace {

TOptionalDataSettings firstStartEntry(int index)
{
    const ColumnKind &kind = kindOf(index);
    const bool shown = kind.has(ShownAtFirst);
    // Kinds with several entries are numbered from 1: if a kind begins at entry 20, index 22 gets
    // the number 3.
    const QString number = kind.entries > 1 ? QString::number(index - kind.entry + 1) : QString();
    return {kind.name + number,
            quint8(index),
            kind.heading + number,
            qint8(kind.units.empty() ? -1 : 0),
            kind.format,
            kind.width,
            shown,
            shown ? index : -1};
}

} // namespace

Catalogue firstStartCatalogue()
{
    Catalogue catalogue;
    for (int index = 0; index < entry::Count; ++index)
        catalogue[index] = firstStartEntry(index);
    return catalogue;
}

void restoreDefaults(Catalogue &catalogue)
{
    for (TOptionalDataSettings &each : catalogue) {
        const TOptionalDataSettings first = firstStartEntry(each.Data);
        // A default that is null or 0 means that the value of the first start applies.
        const auto &[heading, format, width] = kindOf(each.Data).defaults;
        each.Heading = heading ? heading : first.Heading;
        each.Units = first.Units;
        each.Format = format ? format : first.Format;
        each.Width = width ? width : first.Width;
        // Only adds columns: those that are already visible stay so, and ColOrder isn't touched.
        each.Visible |= first.Visible;
    }
}

bool hasChosenWidth(const TOptionalDataSettings &column)
{
    const ColumnKind &kind = kindOf(column.Data);
    // Both widths count as the catalogue's own, the one of the first start and the one of
    // restoreDefaults().
    return column.Width != kind.width && column.Width != kind.defaults.width;
}

// Of a time in this unit, with decimals for hundredths of a second.
const char *timeFormat(const Unit &unit)
{
    constexpr double minute = 60, hour = 60 * minute;
    return unit.divisor == hour ? "#,##0.#####" : unit.divisor == minute ? "#,##0.####" : "#,##0.##";
}

Look withUnit(Look look, int index, int unit)
{
    const ColumnKind &kind = kindOf(index);
    // Cutting back to the first word drops an earlier suffix, so repeated changes of unit don't
    // pile up in the heading.
    look.heading = look.heading.section(u' ', 0, 0) + (kind.isTime() ? " Time" : "");
    if (unit < 0 || unit >= std::ssize(kind.units))
        return look;
    if (unit > 0 || !kind.has(HeadingTellsUnit))
        look.heading += kind.units[unit].suffix;
    if (kind.isTime())
        look.format = unit == StandardUnit ? standardTimeFormat : timeFormat(kind.units[unit]);
    return look;
}

Entries shownEntries(const Catalogue &catalogue)
{
    Entries shown;
    for (const TOptionalDataSettings &each : catalogue) {
        if (each.Visible)
            shown.push_back(each.Data);
    }
    // As unsigned, a ColOrder of -1 is the largest value and sorts last; the stable sort keeps
    // such entries in catalogue order.
    std::ranges::stable_sort(shown, {}, [&](int index) { return unsigned(catalogue[index].ColOrder); });
    return shown;
}

void MarkDisplayedColumns(Catalogue &catalogue, const Entries &displayed)
{
    if (displayed.empty())
        return;
    for (TOptionalDataSettings &each : catalogue) {
        const auto place = std::ranges::find(displayed, each.Data);
        each.Visible = place != displayed.end();
        // With 7 and 3 displayed, entry 7 gets 0, entry 3 gets 1 and the others get -1.
        each.ColOrder = each.Visible ? int(place - displayed.begin()) : -1;
    }
}

bool isOffered(int index, int FileType)
{
    if (FileType != formats::LegacyFile && FileType != formats::IndexedFile)
        return FileType == formats::NGFile;
    const ColumnKind &kind = kindOf(index);
    // Older files have just the first few entries of a kind: a count of 2 admits its first and
    // second.
    return index - kind.entry < kind.entriesInOlderFiles;
}

bool isCarried(int index, int FileType)
{
    return isOffered(index, FileType)
           && (FileType != formats::IndexedFile || !kindOf(index).has(NotInIndexedFiles));
}

void HideColumnsForFileType(Catalogue &catalogue, int FileType)
{
    // Leaves the columns alone for unknown types too, where isCarried() would refuse them all.
    if (FileType != formats::LegacyFile && FileType != formats::IndexedFile)
        return;
    for (TOptionalDataSettings &each : catalogue)
        each.Visible &= isCarried(each.Data, FileType);
}

} // namespace viewer
