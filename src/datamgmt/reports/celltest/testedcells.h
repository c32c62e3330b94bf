#pragma once

#include "datamgmt/reports/core/reportreading.h"

namespace datamgmt {

// What the head of a cell's data file tells. A file that can't be read has only its names.
struct TestedCell {
    QString FName, Name;            // the whole path, and the file's name without its extension
    int Chan = 0;                   // its extension
    std::optional<double> Resistor; // ohms
    bool isReadable = false;
    double Mass = 0; // g, of the positive active material
};

struct TestedCells {
    std::vector<TestedCell> cells; // by file
    QString SystemID, Channels;    // of all
};

TestedCells readTestedCells(ReportReading &reading);

} // namespace datamgmt
