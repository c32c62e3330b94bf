/*
 * Turns a drawing into the bytes of an enhanced metafile. metafileOf opens a recording context on
 * a file in a temporary folder, and drawInto then feeds lines, areas and texts to a Metafile,
 * which makes GDI calls of them in that context. Closing the context completes the file, so it is
 * read back only afterwards, and the length stated in it is compared with the bytes found.
 * Failures come back as a Result with a message.
 */
#include "datamgmt/chart/output/pictures/metafile.h"

#include "datamgmt/chart/output/pictures/drawing.h"
#include "platform/files/files.h"
#include "printing/canvas/canvas.h"

#include <QFontMetricsF>
#include <QTemporaryDir>
#include <QtEndian>

#include <libEMF/emf.h>

namespace datamgmt {
namespace {

constexpr char diskIsFull[] = "Cannot make the metafile: the disk for temporary files is full.";

// The file's unit is a pixel: some programs don't scale its pens.
LONG whole(double pixels)
{
    return LONG(std::lround(pixels));
}

// A COLORREF has no alpha, so a half transparent color comes out opaque.
COLORREF colorOf(const QColor &color)
{
    return RGB(color.red(), color.green(), color.blue());
}

// Borrows the context: metafileOf opens and closes it, and this must not draw after that.
class Metafile final : public Drawing
{
public:
    Metafile(HDC context, QSize size) : m_context(context)
    {
        // Goes from pixels over millimetres to the pixels of the context's reference device. At a
        // screenResolution of 96, 960 pixels are 254 mm; on a device of 1024 pixels over 320 mm
        // that makes 813.
        const auto onDevice = [&](int pixels, int resolution, int millimetres) {
            return qRound(pixels * 25.4 / printing::screenResolution * GetDeviceCaps(context, resolution)
                          / GetDeviceCaps(context, millimetres));
        };
        // The mapping mode comes first, because GDI ignores the extents while a fixed mode such as
        // MM_TEXT is set.
        SetMapMode(context, MM_ANISOTROPIC);
        SetWindowExtEx(context, size.width(), size.height(), nullptr);
        SetViewportExtEx(context, onDevice(size.width(), HORZRES, HORZSIZE),
                         onDevice(size.height(), VERTRES, VERTSIZE), nullptr);
        SetBkMode(context, TRANSPARENT);
        // Makes the point passed to ExtTextOutW the left end of the base line, which is what
        // text() promises for `start`.
        SetTextAlign(context, TA_LEFT | TA_BASELINE);
        // ALTERNATE is GDI's name for the even-odd rule that area() has to follow.
        SetPolyFillMode(context, ALTERNATE);
    }

    void line(const QPolygonF &points, const QPen &pen) override
    {
        const std::vector<POINT> places = placesOf(points);
        const LOGBRUSH brush{BS_SOLID, colorOf(pen.color()), 0};
        // Styles other than these four, custom dashes among them, become solid.
        const DWORD style = pen.style() == Qt::DashLine         ? PS_DASH
                            : pen.style() == Qt::DotLine        ? PS_DOT
                            : pen.style() == Qt::DashDotLine    ? PS_DASHDOT
                            : pen.style() == Qt::DashDotDotLine ? PS_DASHDOTDOT
                                                                : PS_SOLID;
        // A geometric pen takes its width in logical units, here pixels, and its color from the
        // brush.
        with(ExtCreatePen(PS_GEOMETRIC | style, DWORD(whole(pen.widthF())), &brush, 0, nullptr),
             [&] { Polyline(m_context, places.data(), INT(places.size())); });
    }
    void area(const QList<QPolygonF> &borders, const QColor &color) override
    {
        // PolyPolygon wants the points of all borders in one row and the length of each beside it:
        // a triangle, a border of two points and a square give seven points and the counts 3 and
        // 4.
        std::vector<POINT> places;
        std::vector<INT> counts;
        for (const QPolygonF &border : borders) {
            if (border.size() < 3)
                continue;
            const std::vector<POINT> own = placesOf(border);
            places.insert(places.end(), own.begin(), own.end());
            counts.push_back(INT(own.size()));
        }
        if (counts.empty())
            return;
        // Without the null pen, PolyPolygon would also draw an outline with the pen selected at
        // the time.
        with(GetStockObject(NULL_PEN), [&] {
            with(CreateSolidBrush(colorOf(color)),
                 [&] { PolyPolygon(m_context, places.data(), counts.data(), UINT(counts.size())); });
        });
    }
    void text(QPointF start, const QString &text, const QFont &font, const QColor &color,
              double degrees) override
    {
        LOGFONTW look{};
        // A negative height means that of the characters without their internal leading, as Qt's
        // pixel size does. The font must have its size in pixels, since pixelSize() is -1 for one
        // set in points.
        look.lfHeight = -whole(font.pixelSize());
        // GDI counts tenths of a degree counterclockwise, so 90 degrees clockwise become -900.
        look.lfEscapement = look.lfOrientation = LONG(std::lround(-degrees * 10));
        look.lfWeight = font.bold() ? FW_BOLD : FW_NORMAL;
        look.lfItalic = font.italic();
        look.lfUnderline = font.underline();
        look.lfStrikeOut = font.strikeOut();
        look.lfCharSet = DEFAULT_CHARSET;
        // One place stays free for the closing zero, which look{} has already put there.
        const QString name = font.family().left(LF_FACESIZE - 1);
        std::ranges::copy(std::span(name.utf16(), size_t(name.size())), look.lfFaceName);

        const QFontMetricsF metrics(font);
        std::vector<INT> advances;
        INT end = 0;
        // Rounds the width of the text up to each character and takes the differences, so that
        // rounding errors don't add up. Three letters of 6.4 pixels end at 6, 13 and 19 and get
        // the advances 6, 7 and 6; rounded singly, they would end at 18.
        for (qsizetype i = 1; i <= text.size(); ++i) {
            const INT next = whole(metrics.horizontalAdvance(text.left(i)));
            advances.push_back(next - std::exchange(end, next));
        }
        SetTextColor(m_context, colorOf(color));
        with(CreateFontIndirectW(&look), [&] {
            ExtTextOutW(m_context, whole(start.x()), whole(start.y()), 0, nullptr,
                        reinterpret_cast<const WCHAR *>(text.utf16()), UINT(text.size()), advances.data());
        });
    }

private:
    static std::vector<POINT> placesOf(const QPolygonF &points)
    {
        std::vector<POINT> places;
        for (const QPointF &point : points)
            places.push_back({whole(point.x()), whole(point.y())});
        return places;
    }
    // Takes over `tool` and deletes it after drawing. The former object is selected again first,
    // as GDI objects must not be deleted while a context uses them.
    template<typename Draw>
    void with(HGDIOBJ tool, Draw draw)
    {
        const HGDIOBJ former = SelectObject(m_context, tool);
        draw();
        SelectObject(m_context, former);
        DeleteObject(tool);
    }

    const HDC m_context;
};

} // namespace

Result<QByteArray> metafileOf(const DrawPage &draw, QSize size)
{
    const QTemporaryDir folder; // the library writes only to a file
    const QString draft = folder.filePath("draft.emf");
    const auto hundredths = [](int pixels) { // of a millimetre
        return LONG(std::lround(pixels * 2540.0 / printing::screenResolution));
    };
    // The frame gives the picture its physical size: at a screenResolution of 96, 96 pixels are
    // 2540 hundredths, or one inch.
    const RECT frame{0, 0, hundredths(size.width()), hundredths(size.height())};
    const HDC context =
        folder.isValid() ? CreateEnhMetaFileA({}, draft.toUtf8().constData(), &frame, "KVEL client\0Chart\0")
                         : HDC();
    if (!context)
        return failure("Cannot write a metafile to the folder of temporary files.");
    Metafile file(context, size);
    drawInto(file, draw, size);
    try {
        // Closing ends the recording and gives a handle; deleting that frees the handle but leaves
        // the file on the disk, to be read below.
        DeleteEnhMetaFile(CloseEnhMetaFile(context));
    } catch (const std::exception &) { // some failures to write, while others show in the size
        return failure(diskIsFull);
    }
    return platform::readFile(draft).and_then([](const QByteArray &bytes) -> Result<QByteArray> {
        // The four bytes here state the length of the whole metafile, so a file that was cut short
        // doesn't match. The size is compared first, to keep the read within the bytes.
        constexpr qsizetype sizeAt = 48;
        if (bytes.size() < sizeAt + 4
            || qFromLittleEndian<quint32>(bytes.constData() + sizeAt) != bytes.size())
            return failure(diskIsFull);
        return bytes;
    });
}

} // namespace datamgmt
