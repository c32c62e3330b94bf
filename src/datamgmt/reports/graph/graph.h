#pragma once

#include "datamgmt/reports/graph/axis.h"
#include "datamgmt/reports/graph/curve.h"

#include <QRectF>

namespace printing {
class TMWPrintObject;
}

namespace datamgmt {

// In millimetres, font sizes in points.
struct GraphLayout {
    QRectF plot;           // between the axes, on the page as it lies in the printer
    bool isTurned = false; // the page is read turned by a quarter: X runs up, and Y from right to left
    QString font = "Arial";
    int titleSize = 10, labelSize = 10, legendSize = 10;
    bool hasBoldTitles = false;
    bool clipsCurves = false; // or else what lies beyond an axis is drawn on the plot's edge
    int lineUnit = 2;         // printer pixels: a grid line; ticks have three, the frame too
    double belowForTitle = 9, leftForTitle = 20; // from the plot to the top of the titles
    double besideForTitle = 14;                  // the same at a Y axis on the right
    std::vector<double> rightAxes = {0, 32}; // how far beside the plot the second Y axis and the third stand
};

// For a chart among texts, on a page that is laid out in inches.
GraphLayout layoutInInches(const QRectF &plot, double leftForTitle = 15);

// Draws on the page of a running job, and leaves measure, font and colours as they were.
//
//     const ReportGraph graph(Prn, {.plot = {47, 147, 136, 109}}, scaledX("Time [h]", 0, 3),
//                             {scaledY("Voltage [V]", 0, 4.1)});
//     graph.drawFrame();
//     graph.drawLevel(2.5);
//     graph.drawCurves(curves);
//     graph.drawLegend(curves, ReportGraph::BottomLeft);
class ReportGraph
{
public:
    enum Corner { TopLeft, TopRight, BottomLeft, BottomRight };

    ReportGraph(printing::TMWPrintObject &Prn, GraphLayout layout, GraphAxis x, std::vector<GraphAxis> y);

    void drawFrame() const;                                        // with grid, ticks, labels and titles
    void drawLevel(double y, const QString &label = "0.00") const; // across the plot. Labelled by that mask.
    void drawCurves(const std::vector<GraphCurve> &curves) const;
    void drawLegend(const std::vector<GraphCurve> &curves, Corner corner) const;

private:
    class Pen;

    double width() const, height() const;       // of the plot, as it is read
    double acrossOf(double x) const;            // from the plot's left edge, as it is read
    double downOf(double y, size_t axis) const; // from its top edge
    void drawXAxis(const Pen &pen) const;
    void drawYAxis(const Pen &pen, size_t axis) const;

    printing::TMWPrintObject &m_Prn;
    const GraphLayout m_layout;
    const GraphAxis m_x;
    const std::vector<GraphAxis> m_y;
};

} // namespace datamgmt
