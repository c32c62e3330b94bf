#pragma once

#include "datamgmt/discharge/delivery.h"
#include "datastore/loadtime.h"
#include "formats/datafile/readdatafile.h"

#include <span>

namespace datamgmt {

// A record under load, and what the cell had delivered by then.
struct TData {
    double Voltage = 0;
    double LoadTime = 0; // s, like the others
    double Cycle = 0;    // the programmed one
    double TestTime = 0, StepTime = 0;
    double Capacity = 0, TotCapacity = 0; // Ah: as recorded, and of all discharges
    double Energy = 0, TotEnergy = 0;     // Wh
    double PCount = 0;                    // pulses: how often the load was switched on
};

struct EndPoint {
    double EndV;
    bool Found = false;
    // The records under load around the end voltage. The first is all zero where the discharge began below
    // it.
    TData before, after;
    double fraction = 0; // of the way between them

    TData PlotData() const; // when the voltage was reached
};

// What the walk needs of a header section.
struct DischargeSection {
    struct Step {
        Step() = default;
        explicit Step(const formats::StepParamStr &step) : load(step), counting(formats::countingOf(step)) {}

        datastore::StepLoad load;
        formats::StepCounting counting;
    };
    DischargeSection() = default;
    explicit DischargeSection(const formats::TReadDataFile &reader);

    const Step &step(size_t StepNum) const;

    double voltageCount = 0; // V: what one count of the board's converter stands for
    std::vector<Step> steps; // the first is of no record
};

// Follows the discharges of a cell and finds the records between which its voltage fell to each end voltage.
// It gets all records of a test in turn.
class DischargeWalk
{
public:
    explicit DischargeWalk(std::span<const double> endVoltages); // in any order

    // `point` is the reader's last. One that isn't wanted adds nothing to load time, totals and pulses, and
    // reaches no end voltage.
    void take(const formats::TReadDataFile &reader, const formats::TTimeData &point, bool isWanted = true);

    // The same without a reader.
    void enterSection(DischargeSection section) { m_section = std::move(section); }
    void take(const formats::TTimeData &point, bool isWanted = true);

    const std::vector<EndPoint> &endPoints() const { return m_endPoints; } // in the order of the list
    const std::optional<TData> &last() const { return m_last; }            // record under load
    bool isUnderLoad() const { return m_load.isUnderLoad(); }              // at the last record taken
    double loadTime() const { return m_loadTime; }

private:
    TData loaded(const formats::TTimeData &point) const;
    void findEndVoltages(const TData &now);

    int m_headerIndex = -1; // of the section
    DischargeSection m_section;
    std::vector<EndPoint> m_endPoints;
    double m_highestLeft; // end voltage that hasn't been reached
    std::optional<TData> m_last;

    datastore::LoadTime m_load;
    double m_loadTime = 0; // of the wanted records
    int m_pulses = 0;
    bool m_wasUnderLoad = false;

    Delivery m_delivery;
    Delivery::Amount m_total; // of the wanted records
};

} // namespace datamgmt
