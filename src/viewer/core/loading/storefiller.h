#pragma once

#include "viewer/core/checks/recordchecks.h"
#include "viewer/core/loading/request.h"

#include <QHash>

namespace viewer {

// What of a request decides the content of the store. Any other change needs no reading.
struct ReadPlan {
    QString FileName;
    Entries seriesEntries; // the shown ones whose values are not in Record
    bool countsDown = false;
    std::optional<RecordRange> scopeTraces;
    bool ShowLostRec = false;
    ToleranceChoice tolerances;

    explicit ReadPlan(const LoadRequest &request);
    bool operator==(const ReadPlan &) const = default;
};

FileFacts factsOf(const formats::TReadDataFile &reader);
// Why the reader delivers nothing, or no longer all.
Result<void> healthOf(const formats::TReadDataFile &reader, const QString &FileName);

// Reads a data file into a store, and later what the tester has added to it.
class StoreFiller
{
public:
    explicit StoreFiller(ReadPlan plan);

    const ReadPlan &plan() const { return m_plan; }
    const RecordStore &store() const { return m_store; }
    // Only a new filler gives what a fresh load gives.
    bool isOutdated() const { return m_reader.isOutdated(); }

    // Up to so many records; false at the end of what the file holds now.
    Result<bool> readOn(int count);

private:
    void takePoint();
    void enterSection();
    void nameMode(Record &record);
    quint32 numberOfText(const QString &text);
    void updateEsr(const Record &record);
    std::optional<double> valueOf(int entry, int part);
    std::optional<double> valueOfInput(int entry, int part);
    void takeTrace();

    const ReadPlan m_plan;
    formats::TReadDataFile m_reader;
    RecordStore m_store;
    SectionFacts m_section;
    RecordChecks m_checks;
    QHash<QString, quint32> m_textNumbers;

    formats::TTimeData m_point;
    Record m_previous{};
    qint32 HalfCycleNum = 1;
    double m_esr = 0;
    // Of the record before: what hasn't changed isn't looked up again.
    std::optional<std::tuple<quint8, quint8, quint16>> m_modeKey;
    std::optional<QString> m_subLevel;
};

} // namespace viewer
