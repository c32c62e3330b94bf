/*
 * Draws the fast samples before records as short lines of their own. readScopeTraces() places the
 * records again, picks those in the visible part, seeks each in the data file and turns its
 * samples into points, with one line for each curve that has any. makeRoomFor() then breaks the
 * plotted curves before the same records, which it knows from ScopeTraces::records, so it needs
 * the finished result of the first.
 */
#include "datamgmt/timechart/reading/scopetraces.h"

#include "formats/datafile/modecodes.h"

namespace datamgmt {
namespace {

using formats::TScopeTrace;

bool hasTraces(TimeCurve curve)
{
    using enum TimeCurve;
    return curve == V || curve == I || curve == P || curve == R;
}

// Those in sight that may have samples. Pulses of two levels show none.
std::vector<PlacedRecord> recordsIn(ShownRange part, const datastore::RecordStore &store,
                                    const StepLog &steps, const RecordOptions &options)
{
    using namespace formats;
    const quint32 count = quint32(store.records.size());
    std::vector<PlacedRecord> found, room(512);
    // Starts at the first record however small the part is, since where a record stands depends on
    // those before it.
    RecordWalk walk(store, steps, options);
    while (walk.position() < count) {
        for (const PlacedRecord &at : walk.next(room, count)) {
            const int EndCode = at.record->EndCode;
            if (EndCode == endcode::pulseFirstLevel || EndCode == endcode::pulseSecondLevel)
                return found;
            if (!at.isLeftOut && at.X >= part.min && at.X <= part.max && EndCode != endcode::endOfTest)
                found.push_back(at);
        }
    }
    return found;
}

// With the sign and the divisor of its record.
double valueOf(TimeCurve curve, const TScopeTrace::Sample &sample, const PlacedRecord &at, double basis)
{
    const double V = sample.Voltage, I = sample.Current;
    switch (curve) {
    case TimeCurve::V:
        return V;
    case TimeCurve::I:
        return I / basis * at.currentSign;
    case TimeCurve::P:
        return V * I * at.currentSign;
    default:
        // Without a current the resistance is plotted as 0 instead of being divided by it.
        return I != 0 ? V / I : 0;
    }
}

// They fill the millisecond before their record, and end with its own point.
void addTrace(PlacedPoints &points, TimeCurve curve, const TScopeTrace &trace, const PlacedRecord &at,
              const RecordOptions &options)
{
    constexpr double duration = 1e-3; // s
    const int count = trace.Samples;
    for (int i = 0; i < count; ++i) {
        // Four samples stand 0.75, 0.5, 0.25 and 0 ms before the record, so the last shares its X
        // with the record's own point. XScale turns the seconds into the unit of the axis.
        const double before = duration * (count - 1 - i) / count / options.XScale;
        points.add(at.X - before, valueOf(curve, trace.Reading.at(size_t(i)), at, options.basis),
                   at.record->RecNum);
    }
    const TScopeTrace::Sample own{float(at.record->Voltage), float(at.record->Current)};
    points.add(at.X, valueOf(curve, own, at, options.basis), at.record->RecNum);
}

} // namespace

ScopeTraces readScopeTraces(const datastore::StoreFiller &filler, const StepLog &steps,
                            const RecordOptions &records,
                            const std::vector<std::pair<LineOptions, CurveScale>> &curves, ShownRange part,
                            const std::function<bool()> &goOn)
{
    ScopeTraces traces;
    std::vector<PlacedPoints> lines(curves.size());
    formats::TReadDataFile reader(filler.plan().FileName);
    std::optional<quint32> position; // of the reader, in the store
    for (const PlacedRecord &at : recordsIn(part, filler.store(), steps, records)) {
        if (!goOn())
            break;
        // Jumps to a stored position only if the reader has none yet or the record lies more than
        // one interval ahead. Otherwise, or if no position is stored, the search goes on from
        // where the reader is.
        if (!position || at.index > *position + datastore::StoreFiller::positionInterval) {
            if (const QByteArray stored = filler.positionBefore(at.index); !stored.isEmpty())
                reader.SeekToStoredPos(stored.constData());
        }
        position = at.index;
        TScopeTrace trace;
        // A record that can't be found or has no samples isn't entered in traces.records, so the
        // curves stay joined there.
        if (reader.SeekToRecNum(at.record->RecNum) != formats::Delivered
            || reader.GetScopeTrace(trace) != formats::Delivered || trace.Samples == 0)
            continue;
        traces.records.insert(at.record->RecNum);
        for (size_t i = 0; i < curves.size(); ++i) {
            if (hasTraces(curves[i].first.type))
                addTrace(lines[i], curves[i].first.type, trace, at, records);
        }
    }
    for (size_t i = 0; i < curves.size(); ++i) {
        // lines[i] belongs to curves[i]; it is still empty for a curve of another type or if no
        // record had samples.
        if (lines[i].x.size() == 0)
            continue;
        traces.lines.push_back(lines[i].soFar(curves[i].second));
        traces.lines.back().curve = curves[i].first.curve;
        traces.lines.back().inLegend = false;
    }
    return traces;
}

void makeRoomFor(const ScopeTraces &traces, std::vector<Series> &curves)
{
    for (Series &curve : curves) {
        const auto isOfIt = [&](const Series &line) {
            return line.file == curve.file && line.curve == curve.curve;
        };
        // Curves without record numbers can't be matched with a trace and stay as they are.
        if (!curve.records || std::ranges::none_of(traces.lines, isOfIt))
            continue;
        PlacedPoints points;
        for (size_t i = 0; i < curve.x->size(); ++i) {
            const quint32 RecNum = (*curve.records)[i];
            // The gap goes in before the point, which itself remains: the trace ends there and the
            // curve continues from it.
            if (traces.records.contains(RecNum))
                points.addGap((*curve.x)[i], RecNum);
            points.add((*curve.x)[i], (*curve.y)[i], RecNum);
        }
        // All three are replaced together, so that one index still means the same point in each.
        std::tie(curve.x, curve.y, curve.records) =
            std::tuple(points.x.soFar(), points.y.soFar({}), points.records.soFar());
    }
}

} // namespace datamgmt
