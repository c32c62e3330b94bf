#pragma once

#include "datamgmt/core/files/keytable.h"

#include <span>

namespace datamgmt {

// A kind of value, in its place among those of its window.
struct ColumnKind {
    const char *code;   // in chart files
    const char *legend; // heads its rows, behind three blanks
    const char *name;   // in the options
    bool isPlotted;     // in a new window
};

// "Column" because chart files call it so; in the grid it is a row for each data file.
struct TColumnSettings {
    int CurveType = 0; // an index into the kinds; a chart file may give any kind to any column
    QString Legend;
    bool Plotted = false;
    double YScale = 1, YOffset = 0;
};

// What all statistics windows let the user choose. Each derives its own from it.
struct StatisticsSettings {
    explicit StatisticsSettings(std::span<const ColumnKind> kinds);

    void resetColumns();         // to their first legends, unscaled
    QStringList legends() const; // of the plotted columns

    std::span<const ColumnKind> kinds;
    std::vector<TColumnSettings> ColumnSettings; // one for each kind
    bool ShowAverage = true, ShowPStdDev = true, ShowSStdDev = true;
    bool ShowMax = true, ShowMin = true, ShowRange = true;
    bool ShowMilli = false, ShowMicro = false;
    bool hidesNegativeMax = false; // some windows leave it out of the summary
};

// "ShowAverage" to "ShowMicro", with which the keys of every window begin.
template<typename Settings>
KeyTable<Settings> firstStatisticsKeys()
{
    KeyTable<Settings> keys;
    const auto add = [&keys](const char *name, bool StatisticsSettings::*flag) {
        keys.add(
            name, [flag](auto &settings) -> auto & { return settings.*flag; });
    };
    add("ShowAverage", &StatisticsSettings::ShowAverage);
    add("ShowPStdDev", &StatisticsSettings::ShowPStdDev);
    add("ShowSStdDev", &StatisticsSettings::ShowSStdDev);
    add("ShowMax", &StatisticsSettings::ShowMax);
    add("ShowMin", &StatisticsSettings::ShowMin);
    add("ShowRange", &StatisticsSettings::ShowRange);
    add("ShowMilli", &StatisticsSettings::ShowMilli);
    add("ShowMicro", &StatisticsSettings::ShowMicro);
    return keys;
}

// "DataType" to "YOffset". A template has no legends.
KeyTable<TColumnSettings> columnKeys(std::span<const ColumnKind> kinds, SaveMode mode);

} // namespace datamgmt
