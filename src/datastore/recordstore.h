#pragma once

#include "datastore/record.h"
#include "datastore/sharedlist.h"
#include "formats/datafile/headerdata.h"
#include "formats/datafile/readdata.h"

#include <QStringList>

#include <bit>
#include <map>
#include <optional>

namespace datastore {

// What a data file holds beside the content of Record. It is kept only for a reader that asks for it.
enum class Quantity : quint8 {
    ACImpedance,
    DCIR,
    DigitalIO,
    ChamberTemperature,
    ChamberHumidity,
    AuxInput,
    BatteryField, // its values are among the store's texts
    CANSignal,
    WaveformTotal, // charged and discharged capacity, then energy
    Loop,
    ESR,
    HCAHr,
    HCWHr,
    Variable,
    GlobalFlag,
    BatteryNumber, // a battery's field as a number
    FiringPulse,   // voltage, current and width in s, of a test that fires one
};

// What a header calls the test's inputs. A restart may have given them other units, fields or signals.
struct InputNames {
    QStringList auxUnits, smbFields, canSignals;

    const QStringList &of(Quantity quantity) const; // none for what is no input
    bool operator==(const InputNames &) const = default;
};

// What the first header says, and with it the columns. Later headers only add inputs.
struct FileFacts {
    formats::THeaderData header;
    std::optional<quint8> BrdType; // only NG files have one
    QString smbHeader;
    InputNames inputs;

    bool offersScopeTraces() const;
};

inline constexpr int variableCount = 50, flagCount = 64;

struct SeriesKey {
    Quantity quantity;
    int part = 0; // from 0: which input, field, variable or the like

    auto operator<=>(const SeriesKey &) const = default;
};

// The values of one such quantity, kept only where they change: most hardly ever do.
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

    // Of records in ascending order, without a search for each.
    class Walk
    {
    public:
        explicit Walk(const Series &series) : m_series(&series) {}
        std::optional<double> at(quint32 record);

    private:
        const Series *m_series;
        qsizetype m_change = 0;
    };

private:
    static constexpr quint64 absent = ~quint64(0); // a NaN that no computation gives
    static std::optional<double> valueOf(quint64 bits)
    {
        return bits == absent ? std::nullopt : std::optional(std::bit_cast<double>(bits));
    }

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
        InputNames inputs; // only beside values of theirs
    };
    struct Trace {
        quint32 record = 0;
        formats::TScopeTrace samples;
    };
    FileFacts file;
    LongList<Record> records;
    SharedList<QString> texts; // sub-levels and smart-battery values, each once
    std::map<SeriesKey, Series> series;
    SharedList<Section> sections; // those with records
    SharedList<Trace> traces;     // those that were asked for and have samples
    SharedList<quint32> losses;   // the records before which others can't be read

    const Section &sectionOf(quint32 record) const;
    const formats::TScopeTrace *traceOf(quint32 record) const;
};

} // namespace datastore
