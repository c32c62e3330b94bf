#pragma once

#include "formats/datafile/readdata.h"

namespace datamgmt {

struct AxisLimits {
    double min = 0, max = 0; // alike: the axis is automatic

    void include(const AxisLimits &other);
};

// What stands above the table: what a data file tells of its cell and its test.
struct CellHeader {
    int kind = 0; // of the initial data that was read
    QString TestUnit, Comment, ProcName, ProcDesc;
    QString TypeCode, IECno, Manufacturer, Storage, Temperature, Humidity;
    QString LotNo, Load, TestCode;
    QString SerialNo, SpecCap;
    formats::DateTime ProdDate = 0, StartDate = 0, EndDate = 0; // 0: not known
    std::array<double, 3> EndV{};                               // V
    double TestEndV = 0;                                        // V
    AxisLimits X, Y, Y2;

    // Of another cell on the same page. Texts that differ become "Not identical".
    void merge(const CellHeader &other);
};

// Reads the initial data only if it is of one of these kinds.
CellHeader cellHeaderOf(const formats::THeaderData &header, std::initializer_list<int> kinds);

QString dayText(formats::DateTime date); // "31.12.26", empty for none

} // namespace datamgmt
