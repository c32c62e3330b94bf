#pragma once

#include "datamgmt/core/content/chartkind.h"

#include <QWidget>

class QCustomPlot;

namespace datamgmt {

class Axis;
class Headings;
class Legend;
class Overlay;
class PlacedItems;
class SeriesItem;

// The chart of a window: five axes, titles, a legend, the curves, and the texts and lines that the user
// placed. It draws the window's content and changes it only where the mouse drags or places something.
class ChartView : public QWidget
{
    Q_OBJECT

public:
    ChartView(ChartContent &content, const ChartKind &kind, QWidget *parent = nullptr);

    void contentChanged();      // settings, looks, annotations, lines, removed files
    void setPlot(PlotPtr plot); // keeps the zoom
    const PlotPtr &plot() const { return m_plot; }
    ShownRanges shownRanges() const;
    void undoZoom();                             // all axes go back to the settings
    void fixLimits(int axis, ShownRange limits); // in the settings too; the other axes stay as they are
    QSize plotSize() const;                      // in pixels, between the axes
    QString titleOf(int axis) const;             // as it is shown

    // The user's next click puts it on the chart, and so into the content; that of `index` then gives way.
    void place(TAnnotation annotation, std::optional<size_t> index = {});
    void place(TLine line); // the same from the press of the button to its release
    bool isBusy() const;    // a placing or drag is under way

    // In the shape of `target`, with as many pixels as on the screen, which stays as it is.
    void paint(QPainter &painter, const QRect &target);

Q_SIGNALS:
    void pointerMoved(const QString &readOut);
    void zoomed();      // or scrolled, or the zoom undone: the shown ranges are others
    void zoomRefused(); // nothing has changed
    void edited();      // what counts as an unsaved change

    // Clicks that ask for a dialog, which the window shows.
    void axisClicked(int axis, QPoint globalPos, Qt::MouseButton button);
    void legendClicked(QPoint globalPos, Qt::MouseButton button);
    void seriesClicked(size_t series, qsizetype point, Qt::MouseButton button);
    // With the right button.
    void annotationClicked(size_t index);
    void linesClicked(const std::vector<size_t> &indexes);
    void menuAsked(QPoint globalPos); // where nothing else is

private:
    // axes.cpp
    void makeAxes();
    void ApplySettingsToChart();
    void applySettingsTo(int axis);
    void UpdateAxesInUse();
    void fitLabelsTo(QSize plot);
    void fitAxes();

    // layout.cpp
    void layOut();
    void takeStandardPlaces();
    double placeOf(int axis) const; // in per cent, as the settings keep it

    // mouse.cpp
    void followMouse();
    void press(const QMouseEvent &event);
    void move(const QMouseEvent &event);
    void release(const QMouseEvent &event);
    void clicked(QPointF position, QPoint globalPos, Qt::MouseButton button);
    std::optional<int> axisAt(QPointF position) const;
    bool isInPlot(QPointF position) const;
    void highlight(const SeriesItem *item);
    void showReadOut(QPointF position);

    // drags.cpp
    void drag(QPointF position);
    void dragAxis(QPointF distance);
    void dropLine(QPointF position);
    void dropAnnotation(QPointF position);
    void zoomTo(const QRectF &ground);
    void scroll(QPointF from, QPointF to);

    bool eventFilter(QObject *canvas, QEvent *event) override;

    void updateSeries(const std::vector<SeriesItem *> &former = {});
    void redraw();

    ChartContent &m_content;
    const ChartKind &m_kind;
    QCustomPlot *m_canvas;
    std::array<Axis *, YAxisCount + 1> m_axes{};
    PlacedItems *m_placed;
    Headings *m_headings;
    Legend *m_legend;
    Overlay *m_overlay;
    PlotPtr m_plot = std::make_shared<Plot>();
    std::vector<SeriesItem *> m_items; // of the plot's series; null for one that isn't shown

    bool m_isZoomed = false;
    std::array<TAxisSettings, YAxisCount + 1> m_applied; // the axes' settings when they were last applied
    static constexpr int mostNearZooms = 5;
    int m_nearZoomsLeft = mostNearZooms;

    // What the held button does.
    struct Grip {
        enum Kind { Nothing, Click, Zoom, Scroll, Legend, Axis, Line, Annotation } kind = Click;
        Qt::MouseButton button = Qt::LeftButton;
        QPointF from, last;
        int axis = 0;
        double start = 0;           // the axis's place in per cent
        QPoint legend;              // its place
        std::optional<size_t> line; // one that stands already
        bool isLineStart = false;   // that end moves, and the other is at `anchor`
        QPointF anchor;
    };
    std::optional<Grip> m_grip;
    struct Placing {
        TAnnotation annotation;
        std::optional<size_t> index;
    };
    std::optional<Placing> m_annotation; // wait to be placed
    std::optional<TLine> m_line;
};

} // namespace datamgmt
