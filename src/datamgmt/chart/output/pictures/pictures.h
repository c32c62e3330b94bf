#pragma once

#include "datamgmt/frame/printedpage.h"
#include "platform/result.h"

#include <QStringList>

namespace datamgmt {

// The kinds of picture, in the order in which the file dialog offers them.
QStringList pictureFilters();

// A picture of that kind and of `size` pixels takes the place of the file, or leaves it as it was.
Result<void> savePicture(const QString &path, int kind, const DrawPage &draw, QSize size);

} // namespace datamgmt
