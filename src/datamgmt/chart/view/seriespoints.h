#pragma once

#include "datamgmt/chart/view/plotlibrary.h"
#include "datamgmt/core/content/plot.h"

namespace datamgmt {

// The points of a series, and what a picture of them takes: no more than it has room for.
class SeriesPoints
{
public:
    // Where `beginning` holds the first of the same points, only the others are looked at.
    SeriesPoints(ValuesPtr x, ValuesPtr y, const SeriesPoints *beginning = nullptr);
    bool isBeginningOf(const Series &series) const;

    struct Extent {
        double min = std::numeric_limits<double>::infinity(), max = -min, smallestPositive = min;
        void add(double value);
        void add(const Extent &other);
        std::optional<QCPRange> range(bool onlyPositive) const;
    };
    // Of those points that can be drawn.
    const Extent &extentOfX() const { return m_x; }
    const Extent &extentOfY() const { return m_y; }

    // Where they are drawn. All results are in pixels.
    struct Ground {
        const QCPAxis &x, &y;
        QRect clip;
    };
    std::vector<QPolygonF> lines(const Ground &ground) const; // a new one behind each gap
    QPolygonF marks(const Ground &ground) const;
    std::optional<size_t> nearest(QPointF position, const Ground &ground) const;

private:
    std::pair<size_t, size_t> shownPoints(const Ground &ground) const; // the first, and that behind the last
    void lookAtPoints(size_t first);
    std::pair<double, double> lowestAndHighest(size_t first, size_t end) const;
    bool isOneLine(const Ground &ground) const;
    void addOneLine(std::vector<QPolygonF> &lines, const Ground &ground) const;
    void addLines(std::vector<QPolygonF> &lines, const Ground &ground) const;

    ValuesPtr m_xs, m_ys;
    Extent m_x, m_y;
    bool m_isAscending = true; // along X
    bool m_hasGaps = false;
    struct Block {
        double low, high, left, right;
        bool hasGaps;
    };
    std::vector<Block> m_blocks; // of so many points each; the last may not be full
    static constexpr size_t blockSize = 256;
};

} // namespace datamgmt
