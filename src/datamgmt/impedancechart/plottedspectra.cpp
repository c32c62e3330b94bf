/*
 * Turns the spectra of one file into the series of an impedance chart. Selection decides which
 * spectra and which of their points are wanted, and LineBuilder gathers the chosen points, in file
 * order, into runs of one colour. When a colour changes, the run is closed into one series for
 * each plotted curve, joined to the run before by a short link unless a break lies between. The
 * method plot drives both and has to report each spectrum that is left out, as that is what breaks
 * the line. The result is taken once, at the end, because this closes the last run and moves the
 * series out.
 */
#include "datamgmt/impedancechart/plottedspectra.h"

#include "datamgmt/core/content/shownpart.h"
#include "datamgmt/impedancechart/impedancechart.h"
#include "formats/cyclerange.h"

#include <ranges>

namespace datamgmt {
namespace {

// The spectra that the user wants to see, and of each the points.
class Selection
{
public:
    // XAddRangeStr is read in two ways: with a per-point quantity on the X axis it chooses spectra
    // by number, otherwise it chooses points by frequency. Both readings are built, and each
    // overload of holds ignores the one that doesn't apply.
    Selection(const TChartSettings &settings, const ImpedanceXChoice &X)
        : m_X(X.quantity),
          m_cycles(settings.XRangeStr),
          m_numbers(settings.XAddRangeStr),
          m_frequency(settings.XAddRangeStr)
    {}

    // They are asked for in their order, from number 1.
    bool holds(const formats::TImpedData &spectrum, int number)
    {
        // The frequency choice must know the spectrum before its points are asked for, so this
        // overload has to be called before the one for points.
        m_frequency.begin(spectrum);
        return m_cycles.holds(m_X == ImpedanceXQuantity::CycleP
                                  ? spectrum.CycleNumProc
                                  : formats::cycleOfHalfCycle(spectrum.HalfCycleNumCalc))
               && (!isPerPoint(m_X) || m_numbers.holds(number));
    }
    bool holds(const formats::TFRARecord &point) const { return isPerPoint(m_X) || m_frequency.holds(point); }

private:
    const ImpedanceXQuantity m_X;
    const formats::CycleRange m_cycles, m_numbers;
    FrequencyChoice m_frequency;
};

// Entry i of m_curves, m_scales and the y of a run belongs to the same plotted curve. Within a run
// x, records and each y grow together and stay equally long. The file and the X choice are held by
// reference and must outlive the builder.
class LineBuilder
{
public:
    LineBuilder(const TDataFileRec &file, const TChartSettings &settings, const ImpedanceXChoice &X)
        : m_file(file), m_X(X)
    {
        for (size_t i = 0; i < file.curves.size(); ++i) {
            const TCurveSettings &curve = file.curves[i];
            if (!curve.Plotted)
                continue;
            m_curves.push_back(i);
            m_scales.push_back(impedanceYChoices()[settings.Y.at(curve.Yaxis).Data].YScale);
        }
        const bool countsCycles =
            X.quantity == ImpedanceXQuantity::CycleC || X.quantity == ImpedanceXQuantity::CycleP;
        // A cycle number is drawn as it is: cycle 12 stands at 12, whatever factor the settings
        // hold.
        m_XScale = countsCycles ? 1 : settings.XScale;
        // Part -1 means the curve's own colour. This has to follow the loop, as the run gets one y
        // vector for each plotted curve.
        begin(-1);
    }

    // Takes effect at the next point that is added, so several spectra left out in a row make a
    // single break.
    void leaveOut() { m_isApart = true; }

    void add(const formats::TImpedData &spectrum, size_t index, const Selection &selection)
    {
        beginAnew(partOf(index));
        for (const formats::TFRARecord &point : spectrum.FRARec) {
            if (!selection.holds(point))
                continue;
            // The first point taken clears the flag in any case. With a quantity that isn't per
            // point the break is dropped, and the line goes on across spectra.
            const bool isApart = std::exchange(m_isApart, false) && isPerPoint(m_X.quantity);
            // A run without points has nothing to put a gap behind, so it notes the break and end
            // then leaves out the link.
            if (m_run.x.empty())
                m_run.isApart = isApart;
            else if (isApart)
                addGap();
            m_run.x.push_back(valueOf(m_X.quantity, spectrum, point) * m_XScale);
            m_run.records.push_back(spectrum.RecNum);
            for (size_t i = 0; i < m_curves.size(); ++i)
                m_run.y[i].push_back(valueOf(impedanceCurveOf(curve(i)), point) * m_scales[i]);
        }
        // A sweep is a line of its own.
        m_isApart |= spectrum.FRARec.size() > 1;
    }

    // In the order of the legend.
    std::vector<Series> series()
    {
        // Closes the run that is still open; without this the last points would be missing.
        end();
        std::vector<Series> all;
        for (std::vector<Series> &ofCurve : m_series)
            std::ranges::move(ofCurve, std::back_inserter(all));
        return all;
    }

private:
    // Series of one colour.
    struct Run {
        int part;
        Values x;
        RecordNumbers records;
        std::vector<Values> y; // by curve
        bool isApart = false;  // from the run before
    };

    const TCurveSettings &curve(size_t i) const { return m_file.curves[m_curves[i]]; }

    // The first spectrum has the colour of its curve, and so has one whose colour isn't known yet.
    int partOf(size_t index) const
    {
        // parts[0] belongs to the second spectrum. Index 3 is known if a plotted curve has at
        // least 3 parts, and gives part 2; a curve with fewer parts falls back to its own colour
        // in colorOf.
        const bool isKnown = std::ranges::any_of(
            m_curves, [&](size_t i) { return index > 0 && index <= m_file.curves[i].parts.size(); });
        return isKnown ? int(index) - 1 : -1;
    }
    TColor colorOf(size_t i, int part) const
    {
        const TCurveSettings &settings = curve(i);
        return part >= 0 && size_t(part) < settings.parts.size() ? settings.parts[size_t(part)].CurveColor
                                                                 : settings.CurveColor;
    }

    void begin(int part) { m_run = {part, {}, {}, std::vector<Values>(m_curves.size()), false}; }

    void beginAnew(int part)
    {
        // Colours are compared, not part numbers, so neighbours that look alike share a run. One
        // curve that differs splits all of them, which keeps their points the same.
        const auto looksOther = [&](size_t i) { return colorOf(i, part) != colorOf(i, m_run.part); };
        if (std::ranges::none_of(std::views::iota(size_t(0), m_curves.size()), looksOther))
            return;
        end();
        begin(part);
    }

    void addGap()
    {
        // Needs a point in the run. Points at 1, 2 and then 5 become 1, 2, 2, 5, and the NaN at
        // the repeated 2 interrupts each curve.
        m_run.x.push_back(m_run.x.back());
        m_run.records.push_back(m_run.records.back());
        for (Values &y : m_run.y)
            y.push_back(std::numeric_limits<double>::quiet_NaN());
    }

    void end()
    {
        m_series.resize(m_curves.size());
        const bool isLink = !m_run.x.empty() && !m_last.x.empty() && !m_run.isApart;
        const ValuesPtr x = std::make_shared<const Values>(m_run.x),
                        linkX = isLink
                                    ? std::make_shared<const Values>(Values{m_last.x.back(), m_run.x.front()})
                                    : std::make_shared<const Values>();
        const RecordNumbersPtr records = std::make_shared<const RecordNumbers>(m_run.records);
        for (size_t i = 0; i < m_curves.size(); ++i) {
            // Asked before anything is added, so each curve has one legend entry, even if it has
            // no points.
            const bool isFirst = m_series[i].empty();
            // Below the series that it joins, whose marks hide its own.
            if (isLink)
                m_series[i].insert(
                    m_series[i].end() - 1,
                    {.file = m_file.id,
                     .curve = m_curves[i],
                     .part = m_run.part,
                     .inLegend = false,
                     .x = linkX,
                     .y = std::make_shared<const Values>(Values{m_last.y[i].back(), m_run.y[i].front()}),
                     .records = {}});
            m_series[i].push_back({.file = m_file.id,
                                   .curve = m_curves[i],
                                   .part = m_run.part,
                                   .inLegend = isFirst,
                                   .x = x,
                                   .y = std::make_shared<const Values>(m_run.y[i]),
                                   .records = records});
        }
        // A run without points doesn't replace m_last, so the next one can still be linked to the
        // last real point. Afterwards m_run is moved from and needs begin before it is filled
        // again.
        if (!m_run.x.empty())
            m_last = std::move(m_run);
    }

    const TDataFileRec &m_file;
    const ImpedanceXChoice &m_X;
    double m_XScale = 1;
    std::vector<size_t> m_curves; // that are plotted
    std::vector<double> m_scales;
    Run m_run, m_last;
    bool m_isApart = false;                    // the next point begins a new line
    std::vector<std::vector<Series>> m_series; // by curve
};

} // namespace

FilePlot PlottedSpectra::plot(const TDataFileRec &file, const TChartSettings &settings, ShownRange part) const
{
    const ImpedanceXChoice &X = impedanceXChoice(settings.X.Data);
    const std::vector<formats::TImpedData> &spectra = m_reader.spectra();
    Selection selection(settings, X);
    LineBuilder builder(file, settings, X);
    for (size_t i = 0; i < spectra.size(); ++i) {
        if (selection.holds(spectra[i], int(i + 1)))
            builder.add(spectra[i], i, selection);
        else
            builder.leaveOut();
    }
    // The first spectrum uses the curve's colour, so 5 spectra have 4 parts. Zero is handled apart
    // because the unsigned subtraction would wrap around.
    FilePlot plot{.series = builder.series(),
                  .tableRecords = {},
                  .partCount = spectra.empty() ? 0 : spectra.size() - 1};
    keepPart(part, plot.series);
    return plot;
}

} // namespace datamgmt
