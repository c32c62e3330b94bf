/*
 * Sets up the columns of a statistics window and describes how they are stored in files. The
 * constructor makes a column for each kind, and resetColumns gives these their first legends and
 * scales. columnKeys maps a column to named texts, where its kind appears as a code instead of an
 * index. The kinds are held as a span, so their array must outlive the settings and the key table.
 */
#include "datamgmt/statistics/core/settings.h"

namespace datamgmt {

StatisticsSettings::StatisticsSettings(std::span<const ColumnKind> kinds) : kinds(kinds)
{
    for (int i = 0; i < std::ssize(kinds); ++i)
        ColumnSettings.push_back({.CurveType = i, .Plotted = kinds[size_t(i)].isPlotted});
    // Needs the columns made above, since it walks ColumnSettings.
    resetColumns();
}

void StatisticsSettings::resetColumns()
{
    // Goes by the column's place, not by its CurveType; CurveType and Plotted stay as they are.
    for (size_t i = 0; i < ColumnSettings.size(); ++i) {
        ColumnSettings[i].Legend = QString("   ") + kinds[i].legend;
        ColumnSettings[i].YScale = 1;
        ColumnSettings[i].YOffset = 0;
    }
}

QStringList StatisticsSettings::legends() const
{
    QStringList legends;
    for (const TColumnSettings &column : ColumnSettings) {
        if (column.Plotted)
            legends << column.Legend;
    }
    return legends;
}

KeyTable<TColumnSettings> columnKeys(std::span<const ColumnKind> kinds, SaveMode mode)
{
    KeyTable<TColumnSettings> keys;
    keys.add(
        "DataType",
        [kinds](const TColumnSettings &column) { return QString(kinds[size_t(column.CurveType)].code); },
        [kinds](TColumnSettings &column, const QString &text) {
            // An unknown code becomes the first kind and still returns true, so CurveType remains
            // a valid index.
            const auto kind = std::ranges::find(kinds, text, &ColumnKind::code);
            column.CurveType = kind == kinds.end() ? 0 : int(kind - kinds.begin());
            return true;
        });
    keys.add(
        "Plotted", [](auto &column) -> auto & { return column.Plotted; });
    if (mode == SaveMode::Chart) {
        keys.add(
            "Legend", [](auto &column) -> auto & { return column.Legend; });
    }
    keys.add(
        "YScale", [](auto &column) -> auto & { return column.YScale; });
    keys.add(
        "YOffset", [](auto &column) -> auto & { return column.YOffset; });
    return keys;
}

} // namespace datamgmt
