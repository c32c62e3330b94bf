#pragma once

#include "datastore/headertexts.h"

#include <functional>

namespace datamgmt {

// The numbers behind a chart, as the user reads, saves and prints them. Cells are made when they are needed;
// any thread may ask for them.
struct DataTable {
    QString DFName; // the data file
    datastore::HeaderTexts header;
    QStringList names, units; // of the columns
    int rowCount = 0;
    std::function<QString(int row, int column)> cell; // a number with a point, or nothing
    // Of an impedance spectrum, whose columns 0, 2 and 3 are the frequency, Z' and Z''.
    std::optional<platform::DateTime> PlotDateTime;

    QString title(int column) const { return QString("%1 %2").arg(names[column], units[column]).trimmed(); }
    QString text(int row, int column) const; // of the cell, in the user's locale
    QString line(int row) const;             // of these texts, separated by tabs
};

// Of the data file at `path`.
datastore::HeaderTexts tableHeaderOf(const QString &path, const formats::THeaderData &header,
                                     const datastore::CellSize &size);

// Below its header. `goOn` hears the share that is done; when it says no, a file of that name stays as it
// was.
Result<void> saveAsText(const DataTable &table, const std::vector<int> &rows, const QString &path,
                        const std::function<bool(double)> &goOn);
Result<void> saveAsZPlot(const DataTable &spectrum, const std::vector<int> &rows, const QString &path);
Result<void> printTable(const DataTable &table, const std::vector<int> &rows);

} // namespace datamgmt
