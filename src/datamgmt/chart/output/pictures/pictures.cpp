/*
 * Makes a chart picture in the format the user chose and puts it into a file. The table of kinds
 * joins the filter text of each format to the function that draws it, and its order gives the
 * numbers that savePicture takes. Each function builds the whole picture in memory, so the target
 * file is touched only after that has succeeded.
 */
#include "datamgmt/chart/output/pictures/pictures.h"

#include "datamgmt/chart/output/pictures/canvaspage.h"
#include "datamgmt/chart/output/pictures/metafile.h"
#include "platform/files/files.h"
#include "printing/canvas/canvas.h"

#include <QBuffer>
#include <QImageWriter>
#include <QPainter>
#include <QPdfWriter>

namespace datamgmt {
namespace {

// `quality` is that of QImageWriter: 0 compresses a PNG as far as it goes.
template<int quality>
Result<QByteArray> imageOf(const char *format, const DrawPage &draw, QSize size)
{
    QImage image(size, QImage::Format_RGB32);
    // A new QImage holds undefined pixels, and the drawing need not cover them all.
    image.fill(Qt::white);
    {
        // The painter must end before the image is written, hence the block.
        QPainter painter(&image);
        draw(painter, size);
    }
    QBuffer buffer;
    QImageWriter writer(&buffer, format);
    writer.setQuality(quality);
    if (!writer.write(image))
        return failure("Cannot make the picture: " + writer.errorString());
    return buffer.data();
}

Result<QByteArray> pdfOf(const DrawPage &draw, QSize size)
{
    constexpr double pointsPerInch = 72;
    QBuffer buffer;
    buffer.open(QIODevice::WriteOnly);
    {
        QPdfWriter writer(&buffer);
        writer.setPageMargins({});
        // The page is as large as the picture on the screen: 640 pixels at a screenResolution of
        // 96 give 480 points. ExactMatch keeps Qt from replacing that with a similar standard
        // size.
        writer.setPageSize(QPageSize(QSizeF(size) * pointsPerInch / printing::screenResolution,
                                     QPageSize::Point, {}, QPageSize::ExactMatch));
        QPainter painter(&writer);
        // The PDF has its own resolution, so the drawing gets the viewport's size instead of
        // `size`.
        draw(painter, painter.viewport().size());
    }
    return buffer.data();
}

struct Kind {
    const char *filter;
    Result<QByteArray> (*make)(const DrawPage &draw, QSize size);
};

const Kind kinds[] = {
    {"Metafiles (*.wmf)", metafileOf},
    {"Bitmap files (*.bmp)", [](const DrawPage &draw, QSize size) { return imageOf<-1>("bmp", draw, size); }},
    {"JPEG files (*.jpg)", [](const DrawPage &draw, QSize size) { return imageOf<100>("jpg", draw, size); }},
    {"PDF files (*.pdf)", pdfOf},
    {"PNG files (*.png)", [](const DrawPage &draw, QSize size) { return imageOf<0>("png", draw, size); }},
    {"HTML files (*.html)",
     [](const DrawPage &draw, QSize size) -> Result<QByteArray> { return canvasPageOf(draw, size); }},
};

} // namespace

QStringList pictureFilters()
{
    QStringList filters;
    for (const Kind &kind : kinds)
        filters << kind.filter;
    return filters;
}

// `kind` must be an index into the list from pictureFilters(); it isn't checked here.
Result<void> savePicture(const QString &path, int kind, const DrawPage &draw, QSize size)
{
    return kinds[kind].make(draw, size).and_then([&](const QByteArray &bytes) {
        return platform::replaceFile(path, bytes);
    });
}

} // namespace datamgmt
