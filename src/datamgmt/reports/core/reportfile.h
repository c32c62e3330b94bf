#pragma once

#include "datamgmt/cycles/files/growingfile.h"
#include "datamgmt/discharge/dischargewalk.h"
#include "formats/datafile/headerdata.h"
#include "formats/datafile/readdatafile.h"
#include "records/initialdata.h"

namespace datamgmt {

// A data file that a report reads from its first record to its last. One thread uses it.
class ReportFile
{
public:
    static Result<std::unique_ptr<ReportFile>> open(const QString &path, const GoOn &goOn);

    const formats::THeaderData &header() const { return m_header; } // the file's first
    // For what else there is of the header or of the data point in hand.
    formats::TReadDataFile &reader() { return m_reader; }

    // What the cell has delivered since its last charge, up to the data point in hand.
    const Delivery::Amount &delivered() const { return m_delivery.sinceCharge(); }
    bool isCharging() const { return m_delivery.isCharging(); }

    // `take` gets each data point in turn. The capacity and energy of one that isn't of a charge are those
    // that the cell has delivered since the last charge: steps count them anew. `take` may end the reading
    // with false. Fails when the file turns out to be unreadable in the middle: what was taken isn't all.
    template<typename Take>
    Result<void> forEachPoint(Take take)
    {
        constexpr int betweenQuestions = 4096;
        formats::TTimeData point;
        for (int i = 0; m_reader.LoadNextTimeData(point) == formats::Delivered; ++i) {
            countSinceCharge(point);
            if (!goesOn(take, point))
                return {};
            if (i % betweenQuestions == 0 && !m_goOn(m_reader.GetProgress()))
                return {};
        }
        return health();
    }

private:
    ReportFile(const QString &path, const GoOn &goOn) : m_path(path), m_goOn(goOn), m_reader(path) {}

    template<typename Take>
    static bool goesOn(Take &take, const formats::TTimeData &point)
    {
        if constexpr (std::is_void_v<decltype(take(point))>) {
            take(point);
            return true;
        } else {
            return take(point);
        }
    }
    void countSinceCharge(formats::TTimeData &point);
    Result<void> health() const;

    const QString m_path;
    const GoOn m_goOn;
    formats::TReadDataFile m_reader;
    formats::THeaderData m_header;
    int m_headerIndex = -1; // of the section
    DischargeSection m_section;
    Delivery m_delivery;
};

// The number that its name ends in: "Lot7.012" is of channel 12.
Result<int> channelOf(const QString &path);
// Only a file whose name ends so.
Result<std::unique_ptr<ReportFile>> openOfChannel(const QString &path, const GoOn &goOn);

// What the operator entered at the start of the test. Nothing when it is of another kind, whose bytes mean
// something else: `initialDataOf<8>(header)` is a TInitial8Data, or nothing.
template<int kind>
auto initialDataOf(const formats::THeaderData &header)
{
    const records::TInitialDataUnion &data = header.InitialData;
    const auto ofThatKind = [](const auto &found) {
        return found.InitDataType == kind ? std::optional(found) : std::nullopt;
    };
    if constexpr (kind == 2)
        return ofThatKind(data.Initial2Data);
    else if constexpr (kind == 3)
        return ofThatKind(data.Initial3Data);
    else if constexpr (kind == 5)
        return ofThatKind(data.Initial5Data);
    else if constexpr (kind == 6)
        return ofThatKind(data.Initial6Data);
    else if constexpr (kind == 7)
        return ofThatKind(data.Initial7Data);
    else if constexpr (kind == 8)
        return ofThatKind(data.Initial8Data);
    else if constexpr (kind == 11)
        return ofThatKind(data.Initial11Data);
}

} // namespace datamgmt
