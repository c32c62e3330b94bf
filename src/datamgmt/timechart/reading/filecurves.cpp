/*
 * Keeps the curves of one data file up to date with the least work. An update runs in a fixed
 * order: openFor makes sure of the stored records, recordOptions and takeOptions settle how they
 * are placed and which lines take them, and a loop reads on and lets advance pass the new records
 * to the lines. collectSeries then gathers what the chart shows. Each stage keeps its result while
 * its options compare equal: the records by the stored series needed, the walk by RecordOptions,
 * and a line by its LineOptions.
 */
#include "datamgmt/timechart/reading/filecurves.h"

#include "datamgmt/timechart/reading/curvevalues.h"
#include "datamgmt/timechart/reading/pulselines.h"
#include "formats/datafile/headerdata.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"

#include <chrono>

namespace datamgmt {
namespace {

// What decides the points of only some curves stays as it is for the others.
LineOptions optionsOf(const TDataFileRec &file, size_t index, const TChartSettings &settings, bool hasPulses)
{
    using enum TimeCurve;
    const TCurveSettings &curve = file.curves[index];
    const TimeCurve type = TimeCurve(curve.CurveType);
    LineOptions line{.curve = index, .type = type, .Number = curve.Number};
    // takeOptions reuses a line whose options are equal, so a new MinStep must touch only the
    // curves that depend on it. These three read an auxiliary input, hence AuxNum in place of
    // Number.
    if (type == DC || type == DV || type == Vref) {
        line.Number = curve.AuxNum;
        line.AuxMType = curve.AuxMType;
        line.MinStep = curve.MinStep;
    }
    // Axis numbers past AddRightAxis share the settings of that axis.
    const TAxisSettings &axis = settings.Y.at(std::min<int>(curve.Yaxis, AddRightAxis));
    if (type == CC && axis.VLevelAct && hasVLevel(axis.Data))
        line.VLevel = axis.VLevel;
    const bool isSplit = type == V || type == I || type == P || type == R || type == S;
    // A list names the steps itself, so it splits the curve even if no pulse has been found in the
    // records.
    if (isSplit && (hasPulses || file.MultiLevelData.Option == splitByList)) {
        line.hasPulses = true;
        line.levels = file.MultiLevelData;
        line.PulseHiLoPlot = file.PulseHiLoPlot;
    }
    return line;
}

// What the user has set for the file, else what its header says.
float basisOf(const TChartSettings &settings, const TDataFileRec &file, const formats::THeaderData &header)
{
    if (!settings.PlotSpecific)
        return 1;
    const auto [own, stored] = settings.PlotSpecificMass     ? std::pair(file.Spec_Cap, header.Mass)
                               : settings.PlotSpecificArea   ? std::pair(file.Area, header.Area)
                               : settings.PlotSpecificVolume ? std::pair(file.Volume, header.Volume)
                                                             : std::pair(1.f, 1.f);
    // Zero or less means not set: 0 in the settings and 2.5 in the header give 2.5, and 0 in both
    // gives 1. The result is thus above 0 in every case.
    return own > 0 ? own : stored > 0 ? stored : 1;
}

// At the end of each charge.
std::vector<double> chargeTotals(const FileCycles &cycles, float formats::THalfCycleData::*counter)
{
    // One total for each charging half cycle, in their order in the file; counter selects capacity
    // or energy.
    std::vector<double> totals;
    for (const formats::THalfCycleData &halfCycle : cycles.halfCycles) {
        if (halfCycle.HCMode == formats::TModeType::C)
            totals.push_back(halfCycle.*counter);
    }
    return totals;
}

// When a file that is being read is shown the next time: seldom, since it takes longer each time.
class Showings
{
public:
    // Answers true at most once for each interval, and the intervals grow. If asked often enough,
    // it does so after about 0.05, 0.125, 0.31 and 0.78 seconds, so that even a long reading is
    // shown only a few times.
    bool takeTurn()
    {
        const double seconds =
            std::chrono::duration<double>(std::chrono::steady_clock::now() - m_start).count();
        if (seconds < m_next)
            return false;
        m_next = 2.5 * seconds;
        return true;
    }

private:
    const std::chrono::steady_clock::time_point m_start = std::chrono::steady_clock::now();
    double m_next = 0.05;
};

} // namespace

// The filler reports each section to steps, which is declared before it and so exists first and is
// destroyed last. The callback holds this, so a Records must not be moved; FileCurves keeps it
// behind a pointer.
FileCurves::Records::Records(datastore::ReadPlan plan)
    : filler(std::move(plan), [this](const datastore::RecordStore &store,
                                     const datastore::SectionFacts &section) { steps.take(store, section); })
{}

std::vector<FileCurves::WantedLine> FileCurves::linesOf(const TDataFileRec &file,
                                                        const TChartSettings &settings, bool hasPulses)
{
    std::vector<WantedLine> lines;
    for (size_t i = 0; i < file.curves.size(); ++i) {
        const TCurveSettings &curve = file.curves[i];
        // A curve that isn't plotted gets no line, and so costs neither time nor memory.
        if (!curve.Plotted)
            continue;
        const TimeYChoice unit = unitOf(curve, settings);
        lines.push_back(
            {.options = optionsOf(file, i, settings, hasPulses),
             .scale = {.YScale = unit.YScale, .YOffset = unit.YOffset, .isNegative = curve.PlotNeg}});
    }
    // The fixed curves come first, each group in the order of the legend. Being stable, the sort
    // leaves curves of equal place as the file lists them.
    std::ranges::stable_sort(lines, {}, [](const WantedLine &line) {
        return std::pair(int(line.options.curve) >= fixedCurves, infoOf(line.options.type).legendPlace);
    });
    return lines;
}

// The records are read again when the store lacks what a curve needs.
void FileCurves::openFor(const std::vector<WantedLine> &wanted)
{
    std::vector<datastore::SeriesKey> needed;
    for (const auto &[line, scale] : wanted) {
        // Curves without a key need nothing stored beside the records.
        if (const std::optional<datastore::SeriesKey> key = storedSeriesOf(line.type, line.Number))
            needed.push_back(*key);
    }
    const auto isKnown = [this](datastore::SeriesKey key) {
        return std::ranges::find(m_records->filler.plan().series, key)
               != m_records->filler.plan().series.end();
    };
    // A header that was still being written is read again too.
    const auto isOutdated = [this] {
        return m_records->filler.isOutdated() || m_records->filler.store().records.isEmpty();
    };
    // The test of m_records must come first, since both lambdas read it. A plan with more series
    // than are needed now is kept, so hiding a curve doesn't cause a new reading.
    if (m_records && std::ranges::all_of(needed, isKnown) && !isOutdated())
        return;
    // The walk and the lines may refer to the store and the steps, so they go before the records
    // do. m_series stays, and the old curves remain on show meanwhile.
    m_walk.reset();
    m_lines.clear();
    m_records.reset();
    m_records =
        std::make_unique<Records>(datastore::ReadPlan{.FileName = m_name, .series = std::move(needed)});
}

Result<RecordOptions> FileCurves::recordOptions(const TDataFileRec &file, const TChartSettings &settings,
                                                const GoOn &goOn)
{
    const TimeXQuantity quantity = timeXChoice(settings.X.Data).quantity;
    // A mode outside the known layouts counts as Continuous.
    const bool isLayout = settings.XCapMode >= 1 && settings.XCapMode <= int(CycleLayout::Charges);
    RecordOptions options{.quantity = quantity,
                          .XScale = quantity == TimeXQuantity::Voltage ? 1 : settings.XScale,
                          .layout = isLayout ? CycleLayout(settings.XCapMode) : CycleLayout::Continuous,
                          .cycles = settings.XCapRangeStr,
                          .byLoadTime = settings.XStepTime,
                          .byDataPointTime = settings.XUseDataPtTime,
                          .TimeOffset = file.TimeOffset,
                          .NegDis = settings.NegDis,
                          .basis = basisOf(settings, file, m_records->filler.store().file.header)};
    const bool byCapacity = quantity == TimeXQuantity::Capacity;
    // Only the centred layout over capacity or energy needs the totals of the charges. The others
    // return here and are spared the reading of the cycles.
    if (options.layout != CycleLayout::IndividualCentred
        || (!byCapacity && quantity != TimeXQuantity::Energy))
        return options;
    // The progress stays at 0 while the cycles are read, but the caller can still cancel.
    const auto ahead = [&](int) { return goOn(0); };
    // A failure to read the cycles passes through transform unchanged and ends the update.
    return m_cycles.readOn(false, ahead).transform([&](bool) {
        options.chargeTotals = chargeTotals(m_cycles.cycles(), byCapacity ? &formats::THalfCycleData::Capacity
                                                                          : &formats::THalfCycleData::Energy);
        return options;
    });
}

// Brings walk and lines in accord with the options, keeping what still fits. It may be called in
// the midst of reading: lines that are new then catch up with the others.
void FileCurves::takeOptions(RecordOptions options, const std::vector<WantedLine> &wanted)
{
    constexpr qint64 usualRecordSize = 264;
    const datastore::RecordStore &store = m_records->filler.store();
    // Only an estimate for reserving memory: 26,400,000 bytes count as 100,000 records and get
    // room for 125,000. An unknown size reserves nothing, and the lines still grow as needed.
    const size_t records = size_t(platform::fileSize(m_name).value_or(0) / usualRecordSize);
    const size_t room = records + records / 4; // a running test needs more
    // Other options move the points of every line, so all of them start again at the first record.
    if (!m_walk || m_walk->options() != options) {
        m_walk.emplace(store, m_records->steps, options);
        m_lines.clear();
        m_common = {};
        m_common.reserve(room);
    }
    std::vector<Line> lines;
    std::vector<CurveLine *> late;
    for (const auto &[each, scale] : wanted) {
        // The scale isn't compared, since it is applied only when the series are collected.
        // Changing it alone recomputes no points.
        const auto known = std::ranges::find(m_lines, each, &Line::options);
        lines.push_back(
            {each, scale, known != m_lines.end() ? std::move(known->line) : makeLine(each, options, store)});
        // makeLine may return null, and such a curve is dropped.
        if (!lines.back().line)
            lines.pop_back();
        else if (known == m_lines.end())
            late.push_back(lines.back().line.get());
    }
    // Lines that are no longer wanted end here, as the old list is replaced.
    m_lines = std::move(lines);
    for (CurveLine *line : late)
        line->reserve(room);
    // Before the first record has been taken, advance will feed new lines along with the rest.
    if (late.empty() || m_walk->position() == 0)
        return;
    // A second walk from the start serves only the late lines and stops where m_walk stands.
    // Feeding the others too would double their points, and going less far would leave a hole.
    RecordWalk again(store, m_records->steps, std::move(options));
    while (again.position() < m_walk->position()) {
        const std::span<const PlacedRecord> placed = again.next(m_room, m_walk->position());
        for (CurveLine *line : late)
            line->take(placed);
    }
}

// Passes on the records that the store has gained since the last call, in portions. It needs the
// walk from takeOptions and the room that update has sized.
void FileCurves::advance()
{
    const quint32 count = quint32(m_records->filler.store().records.size());
    while (m_walk->position() < count) {
        const std::span<const PlacedRecord> placed = m_walk->next(m_room, count);
        m_common.take(placed, m_walk->options().quantity);
        for (const Line &line : m_lines)
            line.line->take(placed);
    }
}

void FileCurves::collectSeries(int file)
{
    m_series.clear();
    // The X values and record numbers are shared by the curves, while the values are filed under
    // the index of their curve.
    m_places = {.x = m_common.x.soFar(), .records = m_common.records.soFar(), .values = {}};
    for (const auto &[options, scale, line] : m_lines) {
        if (ValuesPtr values = line->allValues(scale))
            m_places.values[options.curve] = std::move(values);
        for (Series &series : line->series(m_common, scale)) {
            series.file = file;
            series.curve = options.curve;
            m_series.push_back(std::move(series));
        }
    }
}

Result<bool> FileCurves::update(const TDataFileRec &file, const TChartSettings &settings, const GoOn &goOn,
                                const std::function<void()> &show)
{
    constexpr size_t atOnce = 512;
    constexpr int batch = 4096, mostRestarts = 3; // then the next call must see to it
    m_room.resize(atOnce);
    Showings showings;
    // The first round and up to three restarts make four rounds at most, so a file that is
    // rewritten all the time can't hold the caller forever.
    for (int restarts = 0; restarts <= mostRestarts; ++restarts) {
        // Whether there are pulses isn't known yet and doesn't matter here: openFor looks only at
        // type and number, which don't depend on it.
        openFor(linesOf(file, settings, false));
        Result<RecordOptions> options = recordOptions(file, settings, goOn);
        if (!options)
            return failure(options.error());
        bool hasPulses = m_records->steps.hasPulses();
        takeOptions(*options, linesOf(file, settings, hasPulses));
        // It starts as true so that at least one batch is read, even if the last update had
        // reached the end of the file.
        for (Result<bool> hasMore = true; *hasMore;) {
            hasMore = m_records->filler.readOn(batch);
            if (!hasMore) {
                // After a failure nothing half read is kept, and the next update opens the file
                // anew.
                m_walk.reset();
                m_records.reset();
                return failure(hasMore.error());
            }
            // Pulses come to light only in the course of reading. The lines they affect are then
            // made again and catch up, while the others go on.
            if (hasPulses != m_records->steps.hasPulses()) {
                hasPulses = true;
                takeOptions(*options, linesOf(file, settings, hasPulses));
            }
            advance();
            // What was read stays, so a later update continues from here. m_series isn't collected
            // again in this case.
            if (!goOn(m_records->filler.GetProgress()))
                return false;
            if (!m_wasWhole && showings.takeTurn()) {
                collectSeries(file.id);
                show();
            }
        }
        // The file has changed under the reading; in the next round openFor sees the same and
        // starts over.
        if (!m_records->filler.isOutdated())
            break;
    }
    collectSeries(file.id);
    m_wasWhole = true;
    return true;
}

QString FileCurves::damage() const
{
    constexpr qsizetype most = 5;
    if (!m_records || m_records->filler.store().losses.isEmpty())
        return {};
    const datastore::RecordStore &store = m_records->filler.store();
    QStringList lost;
    for (qsizetype i = 0; i < std::min(store.losses.size(), most); ++i) {
        // A loss is stored as the index of the record after it. If that one has number 15 and the
        // one before it 10, the records 11 to 14 are lost. At index 0 the loss begins with record
        // 1.
        const quint32 next = store.losses[i], first = next == 0 ? 1 : store.records[next - 1].RecNum + 1,
                      last = store.records[next].RecNum - 1;
        lost << QString::number(first) + (last > first ? QString(" to %1").arg(last) : QString());
    }
    if (store.losses.size() > most)
        lost << "others";
    return QString("%1 is damaged: its records %2 can't be read. The curves have a gap there.")
        .arg(platform::fileNameOf(m_name), lost.join(", "));
}

bool FileCurves::hasNewInputs(const TDataFileRec &file) const
{
    if (!m_records)
        return false;
    const datastore::InputNames &inputs = m_records->filler.store().file.inputs;
    return inputs.auxUnits.size() > file.NumOfAux || inputs.smbFields.size() > file.NumOfSMB
           || inputs.canSignals.size() > file.NumOfCAN;
}

ScopeTraces FileCurves::scopeTracesIn(ShownRange part, const std::function<bool()> &goOn) const
{
    // The series must not be empty, since the traces take their file number from the first one
    // below.
    if (!m_records || !m_walk || !m_records->filler.store().file.offersScopeTraces() || m_series.empty())
        return {};
    std::vector<std::pair<LineOptions, CurveScale>> curves;
    for (const Line &line : m_lines)
        curves.emplace_back(line.options, line.scale);
    // The options are those of the walk, so the traces are placed just as the curves are.
    ScopeTraces traces =
        readScopeTraces(m_records->filler, m_records->steps, m_walk->options(), curves, part, goOn);
    for (Series &line : traces.lines)
        line.file = m_series.front().file;
    return traces;
}

} // namespace datamgmt
