#pragma once

#include "datamgmt/frame/printedpage.h"

namespace datamgmt {

// An HTML page that draws the picture on a canvas.
QByteArray canvasPageOf(const DrawPage &draw, QSize size);

} // namespace datamgmt
