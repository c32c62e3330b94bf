#pragma once

#include "datamgmt/statistics/core/grid.h"

class QWidget;

namespace datamgmt {

struct GridReport {
    QString title;
    QString name; // of the test
    std::vector<HeaderText> header;
    GridPtr grid;
    int firstRow, lastRow; // from 1
};

// Shows its pages in the preview, from which they are printed. The first columns stand on the first pages, as
// many more on others; what is further to the right isn't printed.
void printGrid(const GridReport &report, QWidget *parent);

} // namespace datamgmt
