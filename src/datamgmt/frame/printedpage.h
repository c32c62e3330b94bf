#pragma once

#include <QSize>

#include <functional>

class QPainter;

namespace datamgmt {

using DrawPage = std::function<void(QPainter &painter, QSize page)>;

// Prints a page on the program's printer, and tells of a failure. False when it was not printed.
bool printPage(const DrawPage &draw);

} // namespace datamgmt
