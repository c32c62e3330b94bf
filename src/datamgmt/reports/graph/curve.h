#pragma once

#include "printing/canvas/style.h"

#include <QPointF>

#include <vector>

namespace datamgmt {

// The points of a curve, however many a data file has: of those that lie closely together along X, the
// first, the lowest, the highest and the last are kept, so that the line looks like that of all points.
class CurvePoints
{
public:
    void add(double x, double y); // in the order of the file; what is no number is left out

    const std::vector<QPointF> &points() const { return m_points; }
    bool isEmpty() const { return m_points.empty(); }

private:
    static constexpr size_t mostPoints = 16384;

    void openColumn(QPointF point);

    std::vector<QPointF> m_points;
    double m_width = 0; // within which points lie closely together

    // What is being added to, once there is a width: the last four points are its first, its lowest and
    // highest in their order, and its last.
    struct {
        double left = 0, right = 0;
        double lowest = 0, highest = 0;
        bool endsLow = false; // the lowest came behind the highest
    } m_column;
};

// The same for a list, and a width in the units of X.
std::vector<QPointF> thinned(const std::vector<QPointF> &points, double width);

struct GraphCurve {
    QString legend; // with markup
    printing::TColor color = printing::clBlack;
    int width = 4;   // printer pixels
    size_t axis = 0; // of the graph's Y axes
    CurvePoints points;
};

} // namespace datamgmt
