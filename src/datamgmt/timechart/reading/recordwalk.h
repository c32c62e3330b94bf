#pragma once

#include "datamgmt/core/content/chartcontent.h"
#include "datamgmt/timechart/catalogue/timecurves.h"
#include "datamgmt/timechart/reading/steplog.h"
#include "formats/cyclerange.h"

#include <span>

namespace datamgmt {

// "Cycle range" in the chart options.
enum class CycleLayout { Continuous = 1, Cyclic, IndividualFrom0, IndividualCentred, Discharges, Charges };

// What decides where a file's records stand on the X axis, and what their values are.
struct RecordOptions {
    TimeXQuantity quantity = TimeXQuantity::Time;
    double XScale = 1;
    CycleLayout layout = CycleLayout::Continuous;
    QString cycles;
    bool byLoadTime = false, byDataPointTime = false;
    float TimeOffset = 0; // s
    bool NegDis = false;
    float basis = 1; // by which specific values are divided
    // At the ends of the charges, for a layout that is centred there.
    std::vector<double> chargeTotals;

    bool operator==(const RecordOptions &) const = default;
};

// A record as the curves take it.
struct PlacedRecord {
    const datastore::Record *record;
    const StepFacts *step;
    quint32 index; // in the store
    double X;
    double Capacity, Energy, Current; // specific ones, if the chart asks for them
    int currentSign;                  // -1 for a discharge that is plotted negative

    // Which points there are. A record that is left out has none, but the first of several leaves a gap.
    bool isLeftOut, beginsGap;
    bool startsLine; // nothing joins it with the record before
    // Against the programmed cycle there is one point for each cycle, when the next one has begun. It stands
    // at the cycle's last record.
    bool followsCycle;
    double lastX;
    quint32 lastRecNum;
};

// Goes through the records of a store and places them. It may wait at their end for more.
class RecordWalk
{
public:
    RecordWalk(const datastore::RecordStore &store, const StepLog &steps, RecordOptions options);

    const RecordOptions &options() const { return m_options; }
    quint32 position() const { return m_next; } // how many records lie behind
    // As many as there are and fit in, but none from `end` on.
    std::span<const PlacedRecord> next(std::span<PlacedRecord> room, quint32 end);

private:
    void place(PlacedRecord &at);
    double timeOf(const datastore::Record &record);
    double counterPlace(double counter, double last);
    void followHalfCycle(double before, bool beginsAnew);
    bool takeLoss();
    void filter() { m_isLeftOut = !m_cycles.holds(m_record->countedCycle()); }

    const datastore::RecordStore &m_store;
    StepLog::Walk m_steps;
    const RecordOptions m_options;
    const formats::CycleRange m_cycles;
    quint32 m_next = 0;
    qsizetype m_nextLoss = 0;

    // Of the record at hand.
    const datastore::Record *m_record = nullptr;
    bool m_isFirstOfStep = false;
    bool m_startsCharge = false, m_startsDischarge = false;
    bool m_rests = false; // also in a step without a current that follows the rest, such as a call

    // Of those before it.
    const datastore::Record *m_last;
    double m_lastTestTime = 0, m_lastEnergy = 0, m_lastX = 0;
    int m_currentSign = 1;
    bool m_isLeftOut = false;  // by its cycle, or as a charge or discharge that isn't asked for
    bool m_wasLeftOut = false; // the record before, whatever the reason
    datastore::LoadTime m_load;
    double m_time = 0;        // s, as the layout counts them
    double m_offset = 0;      // of the counter
    bool m_isCounted = false; // it has begun in this half-cycle
    int m_direction = 1;      // -1 since a discharge began
    size_t m_charges = 0;     // that have ended
};

} // namespace datamgmt
