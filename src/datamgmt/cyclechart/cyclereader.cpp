/*
 * Turns the cycles of a chart's data files into plot series and keeps, per file, a reader and the
 * series last handed out. load() takes the files in order: it reads one on, has seriesOf() run its
 * half-cycles through a LineBuilder, adds the result to the plot and shows that as progress,
 * filled up by withFormer(). LineBuilder extends one Line per plotted curve and remembers, for
 * charges and discharges apart, whether the last half-cycle was left out, so half-cycles must
 * reach it in order.
 */
#include "datamgmt/cyclechart/cyclereader.h"

#include "datamgmt/core/content/shownpart.h"
#include "datamgmt/cyclechart/cyclechart.h"
#include "formats/cyclerange.h"

#include <cstring>

namespace datamgmt {
namespace {

bool isResistance(const TCurveSettings &curve)
{
    return curve.Plotted && typeOf(curve) == CycleCurve::DCRES;
}

// What the user has set for the file, else what its header says.
float basisOf(const TChartSettings &settings, const TDataFileRec &file, const formats::THeaderData &header)
{
    if (!settings.PlotSpecific)
        return 1;
    // Mass goes before area and area before volume, and mass is also taken if none of the three is
    // set. With Spec_Cap 0 and a header mass of 2.5 the basis is 2.5.
    const bool byMass =
        settings.PlotSpecificMass || !(settings.PlotSpecificArea || settings.PlotSpecificVolume);
    const auto [own, stored] = byMass                      ? std::pair(file.Spec_Cap, header.Mass)
                               : settings.PlotSpecificArea ? std::pair(file.Area, header.Area)
                                                           : std::pair(file.Volume, header.Volume);
    return own > 0 ? own : stored > 0 ? stored : 1;
}

struct Line {
    size_t curve; // of the file
    CycleCurve type;
    int number;
    CycleYChoice unit;
    Values x, y;
    RecordNumbers records;

    void add(double X, double Y, quint32 RecNum)
    {
        x.push_back(X);
        y.push_back(Y);
        records.push_back(RecNum);
    }
};

// Puts the points of one file together, half-cycle by half-cycle.
class LineBuilder
{
public:
    LineBuilder(const TChartSettings &settings, const TDataFileRec &file) : m_range(settings.XCapRangeStr)
    {
        for (size_t i = 0; i < file.curves.size(); ++i) {
            const TCurveSettings &curve = file.curves[i];
            if (curve.Plotted)
                lines.push_back({.curve = i,
                                 .type = typeOf(curve),
                                 .number = curve.Number,
                                 .unit = cycleYChoices()[settings.Y.at(curve.Yaxis).Data]});
        }
    }

    void add(const CycleValues &at, double X)
    {
        // Charges and discharges have a flag each, so that one kind doesn't hide the change for
        // the other. If the range leaves out cycles 4 to 6, the charge of 4 finds its flag false
        // and may add a gap; that of 5 finds it true and returns below.
        bool &isLeftOut = m_isLeftOut[at.isCharge()];
        const bool wasLeftOut = std::exchange(isLeftOut, !m_range.holds(at.cycle()));
        // Half-cycles without values put both kinds in the left-out state; isLeftOut refers into
        // the array and is true from here on too.
        if (!at.hasValues())
            m_isLeftOut.fill(true);
        if (isLeftOut && wasLeftOut)
            return;
        for (Line &line : lines) {
            if (infoOf(line.type).ofCharge != at.isCharge())
                continue;
            const std::optional<double> value = valueOf(line, at);
            if (isLeftOut)
                addGap(line, at, X, value.has_value());
            else if (value)
                line.add(X, *value * line.unit.YScale + line.unit.YOffset, at.halfCycle().RecNum);
        }
    }

    std::vector<Line> lines;

private:
    // The capacities run on across what the range leaves out between its first and its last cycle.
    void addGap(Line &line, const CycleValues &at, double X, bool hasValue) const
    {
        // A gap is a point with NaN as its y, and a line without points needs none. With cycles 1
        // to 3 and 7 to 9 in the range, cycle 4 cuts a line of CE but not one of CC, while cycle
        // 10 cuts both. The second test relies on FDCIR to LACIMP being neighbours in CycleCurve.
        const bool isCapacity = line.type == CycleCurve::CC || line.type == CycleCurve::DC;
        const bool isMeasuredAtTimes = line.type >= CycleCurve::FDCIR && line.type <= CycleCurve::LACIMP;
        if (!line.x.empty() && (hasValue || isMeasuredAtTimes) && !(isCapacity && m_range.spans(at.cycle())))
            line.add(X, std::numeric_limits<double>::quiet_NaN(), at.halfCycle().RecNum);
    }

    static std::optional<double> valueOf(const Line &line, const CycleValues &at)
    {
        const std::optional<double> value = at.valueOf(line.type, line.number);
        // A discharge without a DCRES value still gets a point, at 0; other curves skip the
        // half-cycle.
        return line.type == CycleCurve::DCRES ? value.value_or(0) : value;
    }

    const formats::CycleRange m_range;
    std::array<bool, 2> m_isLeftOut{}; // of discharges and of charges: the last half-cycle
};

template<typename T>
bool areSame(const NumberList<T> &one, const std::vector<T> &other)
{
    // Compared as bytes, since the NaN of a gap is unequal even to itself and would make a line
    // with gaps look changed.
    return one.size() == other.size() && std::memcmp(one.data(), other.data(), one.size() * sizeof(T)) == 0;
}

// What hasn't changed is handed out again, so that the chart needn't look at it.
Series seriesOf(Line &line, int file, const std::vector<Series> &former)
{
    const auto known = std::ranges::find(former, line.curve, &Series::curve);
    if (known != former.end() && areSame(*known->x, line.x) && areSame(*known->y, line.y)
        && areSame(*known->records, line.records))
        return *known;
    return {.file = file,
            .curve = line.curve,
            .x = std::make_shared<const Values>(std::move(line.x)),
            .y = std::make_shared<const Values>(std::move(line.y)),
            .records = std::make_shared<const RecordNumbers>(std::move(line.records))};
}

std::vector<Series> seriesOf(const FileCycles &cycles, const TDataFileRec &file,
                             const TChartSettings &settings, ShownRange part,
                             const std::vector<Series> &former)
{
    const CycleXChoice &X = cycleXChoices()[settings.X.Data < cycleXChoices().size() ? settings.X.Data : 0];
    const double scale = X.quantity == CycleXQuantity::CycleNumber ? 1 : settings.XScale;
    LineBuilder builder(settings, file);
    for (CycleValues at(cycles, {.UsePCycle = settings.UsePCycle,
                                .Accumulated = settings.Accumulated,
                                .basis = basisOf(settings, file, cycles.header),
                                .FadeRateInitCyc = file.FadeRateInitCyc,
                                .DCResStep = file.DCResStep});
         at.next();)
        builder.add(at, at.valueOf(X.quantity) * scale);
    std::vector<Series> series;
    for (Line &line : builder.lines) {
        keepPart(part, line.x, line.y, line.records);
        series.push_back(seriesOf(line, file.id, former));
    }
    return series;
}

} // namespace

// What there is so far. The files that are still to come keep their curves meanwhile.
PlotPtr CycleReader::withFormer(Plot plot, const ChartContent &content) const
{
    const int last = plot.series.empty() ? 0 : plot.series.back().file;
    // The last series tells how far the plot has come. Adding the comparison steps behind its
    // file, or stays at the end if no file has that id, and then nothing is appended.
    auto file = std::ranges::find(content.files, last, &TDataFileRec::id);
    for (file += file != content.files.end(); file != content.files.end(); ++file) {
        if (const auto known = m_files.find(file->id); known != m_files.end())
            plot.series.insert(plot.series.end(), known->second->series.begin(), known->second->series.end());
    }
    return std::make_shared<Plot>(std::move(plot));
}

LoadOutcome CycleReader::load(const ChartContent &content, const ShownRanges &shown, LoadProgress progress)
{
    std::erase_if(m_files, [&](const auto &known) { return !content.file(known.first); });
    const ShownRange part = neededPart(content.settings.X, shown);
    Plot plot;
    LoadOutcome outcome;
    for (const TDataFileRec &file : content.files) {
        if (file.isMissing)
            continue;
        std::unique_ptr<KnownFile> &known = m_files[file.id];
        // Another name under the same id means another data file, so reader and former series
        // start afresh.
        if (!known || known->reader.name() != file.DataFileName)
            known = std::make_unique<KnownFile>(file.DataFileName);
        const Result<bool> isWhole =
            known->reader.readOn(std::ranges::any_of(file.curves, isResistance), progress.goOn);
        // An error costs one file: it is noted, and the rest are still loaded. A file left
        // unfinished without an error ends the load, and the outcome holds the files done before
        // it.
        if (!isWhole) {
            outcome.problems.push_back({file.id, isWhole.error()});
            continue;
        }
        if (!*isWhole)
            break;
        known->series = seriesOf(known->reader.cycles(), file, content.settings, part, known->series);
        plot.series.insert(plot.series.end(), known->series.begin(), known->series.end());
        progress.show(withFormer(plot, content));
    }
    outcome.plot = std::make_shared<Plot>(std::move(plot));
    return outcome;
}

} // namespace datamgmt
