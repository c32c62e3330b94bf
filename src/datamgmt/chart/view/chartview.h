#pragma once

#include "datamgmt/core/content/chartkind.h"

#include <QWidget>

class QCPAxis;
class QCustomPlot;

namespace datamgmt {

class SeriesItem;

// The chart of a window: five axes, titles, a legend, the curves, and the texts and lines that the user
// placed. It draws the window's content and changes it only where the mouse drags or places something.
class ChartView : public QWidget
{
    Q_OBJECT

public:
    static constexpr int XAxis = YAxisCount; // behind the Y axes, wherever an axis is named by its number

    ChartView(ChartContent &content, const ChartKind &kind, QWidget *parent = nullptr);

    void contentChanged();      // settings, looks, annotations, lines, removed files
    void setPlot(PlotPtr plot); // keeps the zoom
    const PlotPtr &plot() const { return m_plot; }
    ShownRanges shownRanges() const;
    void undoZoom(); // all axes go back to the settings

    bool isBusy() const; // a placing or drag is under way

    // As it looks on the screen, stretched into `target`.
    void paint(QPainter &painter, const QRect &target);

Q_SIGNALS:
    void pointerMoved(const QString &readOut);
    void zoomed(); // or scrolled, or the zoom undone: the shown ranges are others
    void edited(); // what is saved with the chart has changed

    // Clicks that ask for a dialog, which the window shows.
    void axisClicked(int axis, QPoint globalPos, Qt::MouseButton button);
    void legendClicked(QPoint globalPos, Qt::MouseButton button);
    void seriesClicked(size_t series, qsizetype point, Qt::MouseButton button); // point -1: its legend entry
    void annotationClicked(size_t index);
    void lineClicked(size_t index);
    void menuAsked(QPoint globalPos); // on free ground

private:
    // axes.cpp
    void makeAxes();
    void ApplySettingsToChart();
    void applyAxis(int number);
    void UpdateAxesInUse();
    void fitAxes();
    QString titleOf(int number) const;

    // mouse.cpp
    void followMouse();
    void showReadOut(QPointF position);

    // items.cpp: annotations and lines
    void updateItems();

    void updateSeries();
    void redraw();

    ChartContent &m_content;
    const ChartKind &m_kind;
    QCustomPlot *m_canvas;
    std::array<QCPAxis *, YAxisCount + 1> m_axes{};
    PlotPtr m_plot = std::make_shared<Plot>();
    std::vector<SeriesItem *> m_items; // of the plot's series; null for one that isn't shown
    bool m_isZoomed = false;
};

} // namespace datamgmt
