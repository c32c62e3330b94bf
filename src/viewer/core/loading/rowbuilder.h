#pragma once

#include "viewer/core/grid/grid.h"
#include "viewer/core/loading/request.h"

namespace viewer {

// Chooses the rows for the records of a store: markers for missing records, the filter, scope trace samples.
class RowBuilder
{
public:
    RowBuilder(const LoadRequest &request, const GridColumns &columns, const FileFacts &file);

    // Whether its rows are those that the other would build of the same store.
    bool buildsLike(const RowBuilder &other) const;
    // For the records that have come since the last call.
    void catchUp(const RecordStore &store);

    LongList<Row> rows;
    qint64 missingTotal = 0;
    TraceRefusals traceRefusals;

private:
    void addMarkers(qint64 missing);
    void addSamples(const RecordStore &store);

    RecordFilter m_filter;
    bool m_marksMissing;
    std::optional<RecordRange> m_scopeTraces;
    bool m_canShowTraces;
    quint32 m_next = 0;
};

} // namespace viewer
