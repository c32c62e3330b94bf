#pragma once

#include <QSize>
#include <QString>

#include <functional>

class QPainter;
class QPicture;

namespace datamgmt {

using DrawPage = std::function<void(QPainter &painter, QSize page)>;

// Prints a page on the program's printer, and tells of a failure. False when it was not printed. A PDF file
// is proposed to be named after the title.
bool printPage(const QString &title, const DrawPage &draw);

// With the picture's units as those of the painter. By itself it grows with the resolution of the device.
void playPicture(QPainter &painter, const QPicture &picture);

} // namespace datamgmt
