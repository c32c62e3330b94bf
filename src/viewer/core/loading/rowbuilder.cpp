/*
 * Turns the records of a growing store into grid rows, going on at m_next where the last call
 * stopped. A record first adds markers for the numbers skipped before it, then, if the filter lets
 * it pass, its trace samples and last its own row. Rows hold a record's index in the store, so
 * between calls records may be appended but not moved.
 */
#include "viewer/core/loading/rowbuilder.h"

#include "formats/datafile/modecodes.h"
#include "formats/datafile/ng/ngrecords.h"

namespace viewer {
namespace {

constexpr qint64 mostMarkers = 20;
constexpr quint8 boardR821 = 1;

bool showsEither(const GridColumns &columns, int one, int other)
{
    return columnOf(columns, one) >= 0 || columnOf(columns, other) >= 0;
}

} // namespace

RowBuilder::RowBuilder(const LoadRequest &request, const GridColumns &columns, const FileFacts &file)
    : m_filter(request.Filters, columns),
      m_marksMissing(request.ShowLostRec),
      m_scopeTraces(file.header.FileType == formats::NGFile ? request.scopeTraces : std::nullopt),
      m_canShowTraces(m_scopeTraces && showsEither(columns, entry::TestTime, entry::StepTime)
                      && showsEither(columns, entry::Current, entry::Voltage))
{}

bool RowBuilder::buildsLike(const RowBuilder &other) const
{
    return m_filter.passesLike(other.m_filter) && m_canShowTraces == other.m_canShowTraces;
}

void RowBuilder::catchUp(const RecordStore &store)
{
    for (; m_next < store.records.size(); ++m_next) {
        const Record &record = store.records[m_next];
        // Numbers 5 and then 9 give 9 - 5 - 1 = 3 missing. The first record is measured from 0, so
        // a store that begins at 4 also lacks 3. This comes before the filter, so a gap is marked
        // even where the record after it is hidden.
        if (m_marksMissing)
            addMarkers(qint64(record.RecNum) - (m_next > 0 ? store.records[m_next - 1].RecNum : 0) - 1);
        if (!m_filter.RecordPassesFilter(record, store.texts))
            continue;
        if (m_scopeTraces && m_scopeTraces->InPrintRange(record.RecNum))
            addSamples(store);
        rows.append({m_next, Row::Own});
    }
}

void RowBuilder::addMarkers(qint64 missing)
{
    for (qint64 count = 0; count < std::min(missing, mostMarkers); ++count)
        rows.append({m_next, Row::Missing});
    // With 25 missing there are 20 markers and this one row for the rest, while the total still
    // grows by 25. A number that repeats or goes back gives a negative count, which adds nothing.
    if (missing > mostMarkers)
        rows.append({m_next, Row::MoreMissing});
    missingTotal += std::max<qint64>(missing, 0);
}

void RowBuilder::addSamples(const RecordStore &store)
{
    using namespace formats;
    const Record &record = store.records[m_next];
    const TScopeTrace *trace = store.traceOf(m_next);
    if (store.file.BrdType == boardR821
        && (record.Mode == ng::waveformCharge || record.Mode == ng::waveformDischarge)) {
        traceRefusals.waveform = true;
    } else if (!trace) {
        traceRefusals.noSamples |= record.EndCode != endcode::endOfTest;
    } else if (!m_canShowTraces) {
        traceRefusals.noColumns = true;
    } else {
        for (quint8 sample = 0; sample < trace->Samples; ++sample)
            rows.append({m_next, sample});
    }
}

} // namespace viewer
