/*
 * Turns a drawing into an HTML page whose script repeats it on a canvas. drawInto() feeds the
 * lines, areas and texts to a CanvasPage, which adds one script call for each to the head;
 * canvasPageOf() then closes the page.
 */
#include "datamgmt/chart/output/pictures/canvaspage.h"

#include "datamgmt/chart/output/pictures/drawing.h"

#include <QFontMetricsF>
#include <QJsonArray>
#include <QJsonDocument>
#include <QTransform>

namespace datamgmt {
namespace {

// Ends inside the open script, where the calls are added. The size goes in through arg(), so a
// percent sign followed by a digit has a meaning here and can't be used for anything else.
constexpr char head[] = R"(<!DOCTYPE html>
<html>
<head>
<meta charset="utf-8">
<title>Chart</title>
</head>
<body>
<canvas id="chart" width="%1" height="%2"></canvas>
<script>
const chart = document.getElementById("chart").getContext("2d");
chart.lineJoin = "round";
function trace(points) {
    chart.moveTo(points[0], points[1]);
    for (let i = 2; i < points.length; i += 2)
        chart.lineTo(points[i], points[i + 1]);
}
function line(color, width, dashes, points) {
    chart.strokeStyle = color;
    chart.lineWidth = width;
    chart.setLineDash(dashes);
    chart.beginPath();
    trace(points);
    chart.stroke();
}
function area(color, borders) {
    chart.fillStyle = color;
    chart.beginPath();
    borders.forEach(trace);
    chart.fill("evenodd");
}
function text(color, font, x, y, degrees, words) {
    chart.save();
    chart.translate(x, y);
    chart.rotate(degrees * Math.PI / 180);
    chart.fillStyle = color;
    chart.font = font;
    chart.fillText(words, 0, 0);
    chart.restore();
}
)";

class CanvasPage final : public Drawing
{
public:
    explicit CanvasPage(QSize size) : script(QString(head).arg(size.width()).arg(size.height()).toUtf8()) {}

    void line(const QPolygonF &points, const QPen &pen) override
    {
        // Qt measures dashes in pen widths, the canvas in pixels: a pattern of 4 and 2 with a pen
        // of 1.5 becomes 6 and 3.
        QJsonArray dashes;
        for (const double dash : pen.dashPattern())
            dashes << rounded(dash * pen.widthF());
        call("line", {pen.color().name(), rounded(pen.widthF()), dashes, coordinates(points)});
    }
    void area(const QList<QPolygonF> &borders, const QColor &color) override
    {
        // All borders go into one call, because the even-odd rule leaves a hole only where they
        // are filled together. Empty ones are left out, as trace() reads the first point unasked.
        QJsonArray all;
        for (const QPolygonF &border : borders) {
            if (!border.isEmpty())
                all << coordinates(border);
        }
        call("area", {color.name(), all});
    }
    void text(QPointF start, const QString &text, const QFont &font, const QColor &color,
              double degrees) override
    {
        // Makes a font text such as: italic bold 12px "Serif", sans-serif. The font must have its
        // size in pixels, as the drawing engine sets it; with a size in points pixelSize() would
        // give -1.
        const QString look = QString("%1%2%3px \"%4\", sans-serif")
                                 .arg(font.italic() ? "italic " : "", font.bold() ? "bold " : "")
                                 .arg(font.pixelSize())
                                 .arg(font.family());
        call("text", {color.name(), look, rounded(start.x()), rounded(start.y()), rounded(degrees), text});
        // Text on a canvas has no underline or strikeout, so they are drawn as lines. Their places
        // count from the baseline with down as positive, hence the minus for the strikeout, and
        // they turn about the start together with the text.
        const QFontMetricsF metrics(font);
        const QTransform turned = QTransform().translate(start.x(), start.y()).rotate(degrees);
        const auto lineAt = [&](double down) {
            const QPolygonF points({QPointF(0, down), QPointF(metrics.horizontalAdvance(text), down)});
            line(turned.map(points), QPen(color, metrics.lineWidth()));
        };
        if (font.underline())
            lineAt(metrics.underlinePos());
        if (font.strikeOut())
            lineAt(-metrics.strikeOutPos());
    }

    QByteArray script;

private:
    // Two decimals are finer than the eye can tell and keep the script short: 12.3456 becomes
    // 12.35.
    static double rounded(double value) { return std::round(value * 100) / 100; }
    static QJsonArray coordinates(const QPolygonF &points)
    {
        QJsonArray all;
        for (const QPointF &point : points)
            all << rounded(point.x()) << rounded(point.y());
        return all;
    }
    void call(const char *function, const QJsonArray &arguments)
    {
        // The arguments are written as one JSON array that the script spreads, so quotes and line
        // breaks in a text come out escaped. A "<" can only occur inside a string here, where its
        // escaped form means the same.
        QByteArray list = QJsonDocument(arguments).toJson(QJsonDocument::Compact);
        list.replace('<', "\\u003c"); // a text must not end the script
        script += QByteArray(function) + "(..." + list + ");\n";
    }
};

} // namespace

QByteArray canvasPageOf(const DrawPage &draw, QSize size)
{
    CanvasPage page(size);
    drawInto(page, draw, size);
    return page.script + "</script>\n</body>\n</html>\n";
}

} // namespace datamgmt
