#pragma once

#include "viewer/core/checks/finding.h"
#include "viewer/core/columns/gridcolumns.h"

namespace viewer {

#pragma pack(push, 1)
// A record's own row, or one of those that stand before it.
struct Row {
    enum : quint8 { Missing = 253, MoreMissing, Own }; // below these: the number of a scope trace sample

    quint32 record;
    quint8 kind;

    bool isMarker() const { return kind == Missing || kind == MoreMissing; }
};
#pragma pack(pop)

// Why a record that was chosen for its scope trace has no rows of it.
struct TraceRefusals {
    bool waveform = false, noSamples = false, noColumns = false;
};

// The outcome of a load, or what there is of it so far. Once handed out it never changes, so any thread may
// read it. Rows count from 0 here, and from 1 for the user.
struct Grid {
    RecordStore store;
    GridColumns columns;
    LongList<Row> rows;
    int edition = 0; // a later grid of the same edition only has more rows
    bool complete = false;
    qint64 missingTotal = 0;
    TraceRefusals traceRefusals;
    Findings findings;
    std::optional<Finding> abnormalEnd;
    bool anyFlagged = false;     // only under ShowLostRec
    bool checkCompleted = false; // a tolerance check has come to the end of the test

    const Record &recordAt(qsizetype row) const { return store.records[rows[row].record]; }
    std::optional<qsizetype> rowOf(quint32 record) const;

    qsizetype findingCount() const { return findings.size() + abnormalEnd.has_value(); }
    const Finding &finding(qsizetype line) const;
    QString findingText(qsizetype line) const;
    std::optional<qsizetype> flaggedRow(qsizetype line) const;
    bool isFlagged(qsizetype row) const;

    QString statusLine() const;
    QString hintAt(qsizetype row, int column) const;
};
using GridPtr = std::shared_ptr<const Grid>;

} // namespace viewer
