#pragma once

#include "datastore/recordrange.h"
#include "datastore/recordstore.h"
#include "datastore/sectionfacts.h"

#include <QHash>

namespace datastore {

// What decides the content of a store. Two stores of one plan hold the same.
struct ReadPlan {
    static constexpr int everyPart = -1;

    QString FileName;
    std::vector<SeriesKey> series; // those that the file has
    bool countsDown = false;       // the loops
    std::optional<RecordRange> scopeTraces;

    bool operator==(const ReadPlan &) const = default;
};

FileFacts factsOf(const formats::TReadDataFile &reader);
// With those that restarts have added to the test. Reads on to the last header.
InputNames allInputsOf(formats::TReadDataFile &reader);
// Why the reader delivers nothing, or no longer all.
Result<void> healthOf(const formats::TReadDataFile &reader, const QString &FileName);

// Reads a data file into a store, and later what the tester has added to it. One thread uses it; copies of
// its store may be read on any other meanwhile.
class StoreFiller
{
public:
    // Called after each record, which is the store's last.
    using Observer = std::function<void(const RecordStore &, const SectionFacts &)>;

    explicit StoreFiller(ReadPlan plan, Observer observer = {});
    StoreFiller(const StoreFiller &) = delete;

    const ReadPlan &plan() const { return m_plan; }
    const RecordStore &store() const { return m_store; }
    // Only a new filler gives what a fresh load gives.
    bool isOutdated() const { return m_reader.isOutdated(); }
    int GetProgress() const { return m_reader.GetProgress(); }

    // Where another reader of the file finds this record soon: at most so many further on. Empty for its
    // start.
    static constexpr quint32 positionInterval = 4096;
    QByteArray positionBefore(quint32 record) const;

    // Up to so many records; false at the end of what the file holds now.
    Result<bool> readOn(int count);

private:
    struct Source;
    static const Source sources[];
    struct OpenSeries {
        const Source &source;
        int part;
        Series &series;
    };

    void openSeries(SeriesKey key);
    void takePoint();
    void enterSection();
    void addInputs(const InputNames &inputs);
    void nameMode(Record &record);
    quint32 numberOfText(const QString &text);
    struct BatteryValue {
        float number = 0;
        QString text;
    };
    std::optional<BatteryValue> batteryValue(int part) const;
    void updateEsr(const Record &record);
    void takeTrace();
    void notePosition();

    const ReadPlan m_plan;
    const Observer m_observer;
    formats::TReadDataFile m_reader;
    RecordStore m_store;
    std::vector<OpenSeries> m_series;
    std::vector<QByteArray> m_positions; // one for each interval; only of files with scope traces
    SectionFacts m_section;
    QHash<QString, quint32> m_textNumbers;

    formats::TTimeData m_point;
    Record m_previous{};
    qint32 HalfCycleNum = 1;
    double m_esr = 0;
    // Of the record before: what hasn't changed isn't looked up again.
    std::optional<std::tuple<quint8, quint8, quint16>> m_modeKey;
    std::optional<QString> m_subLevel;
};

} // namespace datastore
