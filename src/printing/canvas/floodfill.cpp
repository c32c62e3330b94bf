/*
 * Finds the area of a flood row by row: a seed is widened to a full run, which then seeds the rows
 * above and below. Pixels touching only at a corner aren't connected, and a start outside the
 * image gives no runs.
 */
#include "printing/canvas/floodfill.h"

namespace printing {

std::vector<QRect> floodedRuns(const QImage &image, QPoint start, QRgb color, TFillStyle style)
{
    const int width = image.width();
    const int height = image.height();
    std::vector<bool> reached(size_t(width) * height);
    const auto isOpen = [&](int x, int y) {
        if (x < 0 || y < 0 || x >= width || y >= height || reached[size_t(y) * width + x])
            return false;
        // fsSurface accepts pixels of the colour, fsBorder all others.
        return (reinterpret_cast<const QRgb *>(image.constScanLine(y))[x] == color) == (style == fsSurface);
    };

    std::vector<QRect> runs;
    for (std::vector seeds{start}; !seeds.empty();) {
        const int y = seeds.back().y();
        int left = seeds.back().x();
        int right = left;
        seeds.pop_back();
        // An earlier run may have covered this seed.
        if (!isOpen(left, y))
            continue;
        while (isOpen(left - 1, y))
            --left;
        while (isOpen(right + 1, y))
            ++right;
        runs.emplace_back(QPoint(left, y), QPoint(right, y));
        std::fill_n(reached.begin() + qsizetype(y) * width + left, right - left + 1, true);
        for (const int row : {y - 1, y + 1}) {
            for (int x = left; x <= right; ++x) {
                // One seed for each open stretch: below a run from 2 to 6 with 4 closed, these are
                // 2 and 5.
                if (isOpen(x, row) && (x == left || !isOpen(x - 1, row)))
                    seeds.emplace_back(x, row);
            }
        }
    }
    return runs;
}

} // namespace printing
