#pragma once

#include "datamgmt/reports/celltest/entries.h"
#include "datamgmt/reports/celltest/scaletable.h"

namespace datamgmt {

// What the operator enters for the test report of one cell.
struct CellSettings {
    enum ScaleColumn { Time = 1, Potential, Current, Temperature, Capacity, Energy, Resistor };

    QString FName; // of the data file
    QString Title1 = "Title Line 1 Input", Title2 = "Title Line 2 Input";
    QString Serial = "00001";
    VCOList VCOs;
    QString Logo;
    ScaleTable scaling = usualScaling();

    static ScaleTable usualScaling();
};

// The lines of a settings file, and back. What a damaged file lacks stays as it is.
QStringList linesOf(const CellSettings &settings);
void takeLines(CellSettings &settings, const QStringList &lines);

} // namespace datamgmt
