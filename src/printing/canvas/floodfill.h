#pragma once

#include "printing/canvas/style.h"

#include <QImage>

#include <vector>

namespace printing {

// The pieces of rows that a flood from `start` reaches in an image of 32 bits a pixel.
std::vector<QRect> floodedRuns(const QImage &image, QPoint start, QRgb color, TFillStyle style);

} // namespace printing
