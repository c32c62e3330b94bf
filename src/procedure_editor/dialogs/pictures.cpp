/*
 * Draws the explanatory pictures for ends on a rate of change and for writing bytes to addresses.
 * Each public function returns a Picture without a parent, so the caller has to place it in a
 * window or delete it. A Picture stores a drawing function and calls it at every repaint, with the
 * painter already moved and set up. For derivatives, slopeOf chooses the curve, the number of
 * windows and the rule text, and drawSlope turns them into a diagram.
 */
#include "procedure_editor/dialogs/pictures.h"

#include <QPainterPath>

namespace editor {
namespace {

class Picture final : public QWidget
{
public:
    // The size is both the minimum of the widget and the area in whose coordinates the function
    // draws.
    Picture(QSize size, std::function<void(QPainter &)> draw) : m_size(size), m_draw(std::move(draw))
    {
        setObjectName("Picture");
        setMinimumSize(size);
    }

protected:
    void paintEvent(QPaintEvent *) override
    {
        QPainter painter(this);
        painter.fillRect(rect(), Qt::white);
        // Centres the drawing in a larger widget: 400 pixels of width for a drawing of 360 move it
        // 20 to the right.
        painter.translate((width() - m_size.width()) / 2, (height() - m_size.height()) / 2);
        painter.setRenderHint(QPainter::Antialiasing);
        QFont fitting = font();
        // The drawings use fixed pixel coordinates, so the text gets a fixed pixel size to fit
        // them.
        fitting.setPixelSize(12);
        painter.setFont(fitting);
        painter.setPen(Qt::black);
        m_draw(painter);
    }

private:
    QSize m_size;
    std::function<void(QPainter &)> m_draw;
};

struct Slope {
    // A plain function pointer, so the lambdas given for it can't capture anything.
    double (*curve)(double); // both from 0 to 1
    int windows;
    QString rule;
};

Slope slopeOf(Oper oper)
{
    // Rises from 0.1 to 0.95, which keeps the curve clear of the edges of the plot.
    const auto steepening = [](double t) { return 0.1 + 0.85 * t * t * t; };
    const auto flattening = [](double t) { return 0.1 + 0.85 * (1 - std::exp(-2.5 * t)); };
    switch (oper) {
    case Oper::PlusD1:
        return {steepening, 1, "Ends when |d1| ≥ Value:\nit changes quickly, up or down."};
    case Oper::MinusD1:
        return {flattening, 1, "Ends when |d1| ≤ Value:\nit hardly changes any more."};
    case Oper::AboveD1:
        return {steepening, 1, "Ends when d1 ≥ |Value|:\nit rises quickly."};
    case Oper::BelowD1:
        return {[](double t) { return 0.95 - 0.85 * t * t * t; }, 1,
                "Ends when d1 ≤ −|Value|:\nit falls quickly."};
    case Oper::PlusD2:
        return {steepening, 2, "Ends when |d1| and |d2| differ by Value or more:\nthe curve bends."};
    // Every operator without a case above ends here. The exponential part has nearly died out
    // where the windows begin, at 0.48, so d1 and d2 come out almost equal, at about 0.113 and
    // 0.110 of the height.
    default:
        return {[](double t) { return 0.1 + 0.5 * t + 0.3 * (1 - std::exp(-9 * t)); }, 2,
                "Ends when |d1| and |d2| differ by Value or less:\nthe curve has become straight."};
    }
}

void drawSlope(QPainter &painter, const Slope &slope)
{
    constexpr QRectF plot(24, 22, 290, 130);
    constexpr double window = 0.22, lastSample = 0.92;
    // Maps time and reading to pixels. The reading is subtracted from the bottom because y grows
    // downwards: 0 lies at y = 152 and 1 at y = 22.
    const auto at = [&](double t) {
        return QPointF(plot.left() + t * plot.width(), plot.bottom() - slope.curve(t) * plot.height());
    };
    painter.drawPolyline(QPolygonF({plot.topLeft(), plot.bottomLeft(), plot.bottomRight()}));
    painter.drawText(plot.topLeft() + QPointF(-16, -6), "Reading");
    painter.drawText(plot.bottomRight() + QPointF(4, 4), "Time");
    painter.drawText(QRectF(0, plot.bottom() + 22, 360, 40), Qt::AlignCenter, slope.rule);

    for (int number = 1; number <= slope.windows; ++number) {
        // The windows adjoin and the last one ends at lastSample. Two of them cover 0.48 to 0.70
        // and 0.70 to 0.92; a single one covers 0.70 to 0.92.
        const double end = lastSample - (slope.windows - number) * window;
        // The corner has the time of the window's end and the reading of its start, so the red
        // line from there to the curve is the change d, whether up or down.
        const QPointF from = at(end - window), to = at(end), corner(to.x(), from.y());
        painter.setPen(QPen(Qt::gray, 1, Qt::DashLine));
        painter.drawLine(from, QPointF(from.x(), plot.bottom()));
        painter.drawLine(to, QPointF(to.x(), plot.bottom()));
        painter.drawLine(from, corner);
        painter.setPen(Qt::black);
        painter.drawText(QRectF(from.x(), plot.bottom(), to.x() - from.x(), 16), Qt::AlignCenter, "dt");
        painter.setPen(QPen(Qt::red, 2));
        painter.drawLine(corner, to);
        painter.drawText((corner + to) / 2 + QPointF(5, 12), QString("d%1").arg(number));
    }
    // Drawn last, so that the curve lies on top of the dashed and red lines.
    QPolygonF curve;
    for (int percent = 0; percent <= 100; ++percent)
        curve << at(percent / 100.0);
    painter.setPen(QPen(Qt::darkBlue, 2));
    painter.drawPolyline(curve);
}

void drawAddressing(QPainter &painter, const QString &title, bool sameAddress)
{
    constexpr int bytes = 3, pitch = 30;
    painter.drawText(QRect(0, 8, 230, 20), Qt::AlignCenter, title);
    for (int index = 0; index < bytes; ++index) {
        const QRect byte(12, 36 + index * pitch, 60, 22);
        const QRect address = byte.translated(110, 0).adjusted(0, 0, 36, 0);
        painter.drawRect(byte);
        painter.drawText(byte, Qt::AlignCenter, QString("Byte %1").arg(index + 1));
        painter.drawRect(address);
        painter.drawText(address, Qt::AlignCenter, index ? QString("Address + %1").arg(index) : "Address");
        // For a single address the target moves back up to the first row: the third byte's centre
        // at y = 106 less 2 * 30 gives 46, the centre of the first.
        const QPoint target(address.left(), address.center().y() - (sameAddress ? index * pitch : 0));
        // QRect::right() is the last pixel inside, so 1 is added to start on the drawn edge.
        painter.drawLine(QPoint(byte.right() + 1, byte.center().y()), target);
        painter.drawEllipse(target, 2, 2);
    }
}

} // namespace

QWidget *derivativePicture(Oper oper)
{
    // The operator is captured by value because the function runs at later repaints, long after
    // this call has returned.
    return new Picture({360, 220}, [oper](QPainter &painter) { drawSlope(painter, slopeOf(oper)); });
}

QWidget *addressingPicture()
{
    return new Picture({470, 180}, [](QPainter &painter) {
        painter.drawText(QRect(0, 132, 470, 40), Qt::AlignCenter,
                         "Of a variable, \"High\" sends bits 8 to 15 and \"Low\" bits 0 to 7.\n"
                         "A constant is sent as it stands.");
        drawAddressing(painter, "Same address write", true);
        // Moves the second diagram to the right half. The text above is drawn before this since it
        // spans the full width.
        painter.translate(240, 0);
        drawAddressing(painter, "One byte per address", false);
    });
}

} // namespace editor
