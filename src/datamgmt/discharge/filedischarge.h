#pragma once

#include "datamgmt/cycles/files/growingfile.h"
#include "datamgmt/discharge/dischargewalk.h"
#include "formats/datafile/headerdata.h"

namespace datamgmt {

struct DischargeOptions {
    std::vector<double> endVoltages;
    int ShowCycle = 0;         // above 0 only the discharges of that cycle count,
    bool ShowPCycle = false;   // which is the programmed one
    bool UseTimeStamp = false; // in place of the recorded test time

    bool operator==(const DischargeOptions &) const = default;
};

// How the cell of a data file was discharged.
struct FileDischarge {
    formats::THeaderData header;     // the file's first
    std::optional<double> OCV, CCV;  // V: of the first rest, and of the first load
    std::optional<double> steadyCCV; // behind the record that is taken as the load is switched on
    struct Times {
        platform::DateTime first, last;
    };
    std::optional<Times> times; // of the records that count
    DischargeWalk walk{{}};
};

// Follows the discharges of one file and reads no record twice, unless the options change. One thread uses
// it.
class FileDischargeReader
{
public:
    explicit FileDischargeReader(const QString &FileName) : m_file(FileName) {}

    const QString &name() const { return m_file.name(); }
    const FileDischarge &discharge() const { return m_discharge; }

    // Up to the end of what the file holds now; false when cancelled.
    Result<bool> readOn(const DischargeOptions &options, const GoOn &goOn);

private:
    void begin(const formats::TReadDataFile &reader);
    bool takePoints(formats::TReadDataFile &reader);
    bool isWanted(const formats::TTimeData &point) const;
    void takePoint(const formats::TReadDataFile &reader, formats::TTimeData &point);

    DischargeOptions m_options;
    FileDischarge m_discharge;
    GrowingFile m_file;
    qint32 m_halfCycle = 1;
};

} // namespace datamgmt
