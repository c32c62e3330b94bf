/*
 * Answers clicks on a chart's axes, legend and curves. followClicks() connects the view's signals
 * to handlers, which pick a dialog or message by mouse button, modifier key and kind of chart.
 * Changes made here go straight into the window's content, and contentChanged() then tells the
 * view. Clicks on a curve are resolved through the drawn plot, whose series lead back to the file
 * and curve in the content.
 */
#include "datamgmt/chart/dialogs/clicks.h"

#include "datamgmt/chart/chartwindow.h"
#include "datamgmt/chart/dialogs/styleforms.h"
#include "datamgmt/frame/boxes.h"
#include "platform/texts/numbers.h"
#include "widgets/fields/colorbutton.h"

#include <QGuiApplication>

namespace datamgmt {
namespace {

// Offers the alternative caption, or the quantity's own title if there is none. Entering an empty
// text clears the alternative caption, so the quantity's title is offered again next time.
void rename(ChartWindow &window, int axis)
{
    constexpr const char *captions[] = {"Left Y-Axis Label", "Right Y-Axis Label",
                                        "Additional Left Y-Axis Label", "Additional Right Y-Axis Label",
                                        "X-Axis Label"};
    constexpr const char *names[] = {"Left Axis", "Right Axis", "Additional Left Axis",
                                     "Additional Right Axis", "X-Axis"};
    TChartSettings &settings = window.content().settings;
    QString &caption = settings.axis(axis).AltCaption;
    const QString title =
        caption.isEmpty() ? window.chartKind().quantityTitle(window.content(), axis) : caption;
    const auto text =
        platform::askText(captions[axis], QString("Enter a new label for the %1.").arg(names[axis]), title);
    // Accepting the offered title unchanged must not store it: otherwise "Voltage/V" would become
    // a fixed caption and stay after the axis gets another quantity.
    if (!text || *text == title)
        return;
    caption = *text;
    window.view().contentChanged();
}

void editPosition(ChartWindow &window, int axis, QPoint pointer)
{
    TAxisPosForm form(axis, window.content().settings.axis(axis).AxisPos, &window);
    form.move(pointer);
    if (runModal(form))
        window.view().contentChanged();
}

// The right button ignores which axis was hit and any modifier. With the left one, Ctrl is tested
// first, so Ctrl+Shift renames. Shift does nothing while custom positions are in use, and a plain
// left click does nothing either.
void axisClicked(ChartWindow &window, int axis, QPoint pointer, Qt::MouseButton button)
{
    const Qt::KeyboardModifiers keys = QGuiApplication::keyboardModifiers();
    if (button == Qt::RightButton)
        Yaxis1Click(window);
    else if (button == Qt::LeftButton && keys & Qt::ControlModifier)
        rename(window, axis);
    else if (button == Qt::LeftButton && keys & Qt::ShiftModifier && !window.content().settings.AxisUseCusPos)
        editPosition(window, axis, pointer);
}

// "Voltage: 3.7 V" on an axis with the title "Voltage/V".
QString valueLine(const QString &title, double value)
{
    constexpr int digits = 6;
    // The first slash separates name and unit: in "Voltage/V" it is at 7, so the name is the first
    // 7 characters and the unit starts at 8.
    const qsizetype slash = title.indexOf(u'/');
    return QString("%1: %2 %3")
        .arg(title.left(slash), platform::localized(platform::formatGeneral(value, digits)),
             title.mid(slash + 1));
}

// `series` is a copy, because inLegend is changed just for this lookup. The caller must have ruled
// out a negative `point`. The record line appears only if the series has records and the kind of
// chart wants it.
void showPoint(ChartWindow &window, Series series, qsizetype point)
{
    series.inLegend = true; // what continues another series bears its name
    const std::optional<SeriesLook> look = lookOf(window.content(), series);
    if (!look)
        return;
    QStringList lines{look->legend};
    if (series.records && window.chartKind().clickTellsRecord)
        lines << QString("Record: %1").arg(series.records->at(point));
    lines << valueLine(window.view().titleOf(XAxis), series.x->at(point))
          << valueLine(window.view().titleOf(look->axis), series.y->at(point));
    tell(lines.join(u'\n'));
}

void changeColor(ChartWindow &window, const Series &series)
{
    // The series comes from the drawn plot and the files from the current content, so the file or
    // curve may no longer be found; then nothing happens.
    const auto file = std::ranges::find(window.content().files, series.file, &TDataFileRec::id);
    if (file == window.content().files.end() || series.curve >= file->curves.size())
        return;
    TCurveSettings &curve = file->curves[series.curve];
    // A part of -1 means the curve as a whole. With three parts, part 1 colours that part alone,
    // and part 3 falls back to the curve's own colour. The sign is tested before the cast, which
    // would turn -1 into a huge number.
    const bool isPart = series.part >= 0 && size_t(series.part) < curve.parts.size();
    TColor &color = isPart ? curve.parts[series.part].CurveColor : curve.CurveColor;
    if (const auto chosen = widgets::chooseColor(printing::toQColor(color), &window)) {
        color = printing::toColor(*chosen);
        window.view().contentChanged();
    }
}

void seriesClicked(ChartWindow &window, size_t index, qsizetype point, Qt::MouseButton button)
{
    const PlotPtr plot = window.view().plot(); // a refresh may bring another while a box is open
    if (index >= plot->series.size() || point < 0)
        return;
    if (button == Qt::LeftButton)
        showPoint(window, plot->series[index], point);
    else if (button == Qt::RightButton && window.chartKind().rightClickColors)
        changeColor(window, plot->series[index]);
}

} // namespace

// Call it once for a window: a second call would connect everything again and answer each click
// twice. The window is the context object of the connections, so they end with it and the captured
// reference can't outlast it.
void followClicks(ChartWindow &window)
{
    const ChartView &view = window.view();
    QObject::connect(&view, &ChartView::axisClicked, &window,
                     [&window](int axis, QPoint pointer, Qt::MouseButton button) {
                         axisClicked(window, axis, pointer, button);
                     });
    QObject::connect(&view, &ChartView::legendClicked, &window, [&window](QPoint, Qt::MouseButton button) {
        if (button == Qt::RightButton && runForm<TLegendSetForm>(window.content().settings, &window))
            window.view().contentChanged();
    });
    QObject::connect(&view, &ChartView::seriesClicked, &window,
                     [&window](size_t series, qsizetype point, Qt::MouseButton button) {
                         seriesClicked(window, series, point, button);
                     });
}

} // namespace datamgmt
