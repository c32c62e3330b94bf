/*
 * Draws how many channels fall into each bin of their present slopes or offsets. showHistogram()
 * reads the three choices afresh, gathers the constants and puts new bars in place of the old
 * ones. It runs once at the end of the constructor, since the choices are set before their signals
 * are connected, and again whenever a choice changes.
 */
#include "calibration/windows/verification/histform.h"

#include "calibration/core/reports/histogram.h"
#include "calibration/core/reports/slopechecks.h"
#include "widgets/fields/controls.h"
#include "widgets/views/chart.h"

namespace calibration {

using widgets::Chart;

THistForm::THistForm(const Tester &tester, QWidget *parent)
    : Dialog("THistForm", "Cal Histogram", parent),
      m_tester(tester),
      m_kind(widgets::choice("KindCombo", {"Slopes", "Offsets"})),
      m_range(
          widgets::choice("RangeCombo", {"Voltage", "Range 1", "Range 2", "Range 3", "Range 4"}, fullRange)),
      m_mode(widgets::choice("ModeCombo", {ModeName(false), ModeName(true)}, 1)),
      m_chart(new Chart("Histogram"))
{
    add(widgets::row({m_kind, m_range, m_mode, widgets::stretch}));
    add(m_chart, 1);
    m_chart->setAxisTitle(Chart::Left, "Channels");
    m_chart->setHint("No channel has this range.");
    for (QComboBox *choice : {m_kind, m_range, m_mode})
        connect(choice, &QComboBox::currentIndexChanged, this, [this] { showHistogram(); });
    setEscapeButton(addButton(
        "CloseBtn", "Close", [this] { reject(); }, QDialogButtonBox::RejectRole));
    showHistogram();
}

void THistForm::showHistogram()
{
    const bool isSlope = m_kind->currentIndex() == 0;
    const Histogram histogram = histogramOf(
        presentConstants(m_tester, m_mode->currentIndex() == 1, m_range->currentIndex(), isSlope));
    // The exchange empties m_bars as the old curve goes, so the early return below leaves no
    // handle of a removed curve for the next call.
    if (m_bars)
        m_chart->removeCurve(*std::exchange(m_bars, std::nullopt));
    m_chart->setAxisTitle(Chart::Bottom, isSlope ? "Slope" : "Offset");
    if (histogram.counts.empty())
        return;
    m_bars = m_chart->addCurve({.barWidth = histogram.width});
    // With a first value of 0.98 and a width of 0.01, bin 2 is drawn at 0.98 + 2 * 0.01 = 1.00.
    for (std::size_t bin = 0; bin < histogram.counts.size(); ++bin)
        m_chart->append(*m_bars,
                        {histogram.first + double(bin) * histogram.width, double(histogram.counts[bin])});
    m_chart->setAxisRange(Chart::Left, 0, {});
}

} // namespace calibration
