#pragma once

#include "printing/canvas/style.h"

#include <QString>

#include <vector>

namespace datamgmt {

// An axis of a printed graph, and how it is divided.
struct GraphAxis {
    QString title; // with the markup of WriteMarkup
    double min = 0, max = 1;
    double div = 0.2;  // between two labels
    int minorDiv = 4;  // small steps in each
    int decimals = 1;  // of the labels
    QString mask = {}; // in place of `decimals`: "#,##0"
    printing::TColor titleColor = printing::clBlack;

    QString label(double value) const;
    std::vector<double> majorTicks() const, minorTicks() const;
};

// From `min` to the first label above `max`. An axis without a span goes from 0 to 1.
GraphAxis scaledX(const QString &title, double min, double max);
GraphAxis scaledY(const QString &title, double min, double max);
// With limits and a division of its own, unless there is no span, or more than a thousand ticks.
GraphAxis fixedAxis(const QString &title, double min, double max, double div, const QString &mask);

// What the operator typed in place of the automatic scale. "Auto" leaves it as it is, and so does what would
// divide the axis by nothing, or into more than a thousand ticks.
struct AxisCells {
    QString minimum, maximum, majorDiv, minorDiv, decimals;
};
GraphAxis withCells(GraphAxis axis, const AxisCells &cells);

} // namespace datamgmt
