/*
 * Prints a page by recording it into a picture first and handing that to the printer's canvas.
 */
#include "datamgmt/frame/printedpage.h"

#include "datamgmt/frame/boxes.h"
#include "printing/printer/printer.h"

#include <QPainter>
#include <QPicture>

namespace datamgmt {

bool printPage(const QString &title, const DrawPage &draw)
{
    printing::TPrinter &printer = printing::Printer();
    printer.Title = title;
    const Result<bool> begun = printer.BeginDoc();
    // Two ways to stop: an error is shown to the user, while a plain false from BeginDoc ends
    // quietly.
    if (!orComplain(begun) || !*begun)
        return false;
    // The canvas draws later than we hand it the page, when the windows may have changed.
    QPicture picture;
    {
        // The painter must be gone before the picture is copied below, since its end completes the
        // recording.
        QPainter painter(&picture);
        draw(painter, {printer.PageWidth(), printer.PageHeight()});
    }
    printer.Canvas().paint([picture](QPainter &painter) { playPicture(painter, picture); });
    return orComplain(printer.EndDoc());
}

void playPicture(QPainter &painter, const QPicture &picture)
{
    const QPaintDevice &device = *painter.device();
    painter.save();
    // Cancels the scaling that drawPicture applies. A 96 dpi picture on a 600 dpi device would
    // grow by 6.25; the factor 96 / 600 = 0.16 brings it back to 1.
    painter.scale(double(picture.logicalDpiX()) / device.logicalDpiX(),
                  double(picture.logicalDpiY()) / device.logicalDpiY());
    painter.drawPicture(0, 0, picture);
    painter.restore();
}

} // namespace datamgmt
