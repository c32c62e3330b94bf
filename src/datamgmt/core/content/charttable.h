#pragma once

#include "datamgmt/core/content/plot.h"

#include <QStringList>

#include <functional>

namespace datamgmt {

class ChartKind;

// The numbers behind the curves of one data file, as the user reads, saves and prints them.
struct ChartTable {
    QStringList names, units; // of the columns
    int rowCount = 0;
    std::function<QString(int row, int column)> cell; // any thread may ask
    QString selection;                                // which of the file's data these are
};

// The drawn points: number, X, and a column for each curve. A curve with an X of its own brings that too.
ChartTable tableOfPoints(const ChartKind &kind, const ChartContent &content, const PlotPtr &plot,
                         const TDataFileRec &file);

// "Voltage/V" has the name "Voltage" and the unit "[V]".
std::pair<QString, QString> nameAndUnit(const QString &title);

// At most so many digits count; a number with more of them before its point becomes scientific.
QString tableNumber(double value, int decimals, int digits = 6);

} // namespace datamgmt
