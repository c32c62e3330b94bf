#pragma once

#include "formats/datafile/readdata.h"
#include "viewer/core/checks/finding.h"
#include "viewer/core/grid/record.h"
#include "viewer/core/grid/sharedlist.h"

#include <QStringList>

#include <bit>
#include <map>
#include <optional>

namespace viewer {

// What the first header says, and with it the columns.
struct FileFacts {
    formats::THeaderData header;
    std::optional<quint8> BrdType; // only NG files have one
    QString smbHeader;
    QStringList auxHeadings, smbHeadings, canHeadings;

    bool offersScopeTraces() const;
};

// The values of one column that is not in Record, kept only where they change: most hardly ever do.
class Series
{
public:
    // For each record in turn; nothing is "N/A".
    void take(quint32 record, std::optional<double> value)
    {
        const quint64 bits = value ? std::bit_cast<quint64>(*value) : absent;
        if (m_changes.isEmpty() || m_changes.last().bits != bits)
            m_changes.append({bits, record});
    }
    std::optional<double> at(quint32 record) const;

private:
    static constexpr quint64 absent = ~quint64(0); // a NaN that no computation gives

    struct Change {
        quint64 bits;
        quint32 record;
    };
    SharedList<Change> m_changes;
};

// All records that were read of a file, whatever the filter says. Records are known by their index here.
struct RecordStore {
    struct Section {
        quint32 firstRecord = 0;
        int HeaderIndex = 0;
        QString ProcName;
    };
    struct Trace {
        quint32 record = 0;
        formats::TScopeTrace samples;
    };
    using SeriesKey = std::pair<int, int>; // entry and part

    FileFacts file;
    LongList<Record> records;
    SharedList<QString> texts; // sub-levels and smart-battery values, each once
    std::map<SeriesKey, Series> series;
    SharedList<Section> sections; // those with records
    SharedList<Trace> traces;     // those that were asked for and have samples
    SharedList<Finding> findings;

    const Section &sectionOf(quint32 record) const;
    const formats::TScopeTrace *traceOf(quint32 record) const;
};

} // namespace viewer
