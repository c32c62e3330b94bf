#pragma once

#include "datamgmt/statistics/core/grid.h"

#include <QRect>

class QPainter;

namespace datamgmt {

// The header lines and as much of the grid as fits into `target`, with texts and columns that follow the size
// of the page. The column of the legends takes the room of `titleWidth` columns of numbers.
void drawOnPage(QPainter &painter, QRect target, QSize page, const std::vector<HeaderText> &header,
                const StatisticsGrid &grid, int titleWidth);

} // namespace datamgmt
