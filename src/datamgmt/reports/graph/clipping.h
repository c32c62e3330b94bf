#pragma once

#include <QRectF>

#include <vector>

namespace datamgmt {

// What of a line lies within the box, in as many parts as it takes.
std::vector<std::vector<QPointF>> partsWithin(const QRectF &box, const std::vector<QPointF> &line);

} // namespace datamgmt
