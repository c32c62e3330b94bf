#pragma once

#include <QString>

namespace datamgmt {

// What the name of a data file tells of its cell: "Lot7.012" has channel 12, and "Lot7.3.8.12.dat" stands in
// rack 3, block 8, at place 12.
struct CellName {
    explicit CellName(const QString &path);

    QString name;
    int rack = 0, block = 0, place = 0; // 0: none
    int channel = 0;
};

} // namespace datamgmt
