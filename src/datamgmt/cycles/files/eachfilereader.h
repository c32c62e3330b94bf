#pragma once

#include "datamgmt/core/content/chartkind.h"
#include "datamgmt/core/content/knownfiles.h"
#include "datamgmt/cycles/files/growingfile.h"

namespace datamgmt {

// What a chart shows of one data file.
struct FilePlot {
    std::vector<Series> series;
    std::vector<TableRecord> tableRecords;
    size_t partCount = 0;      // of each curve
    bool hasNewInputs = false; // more than the chart offers
};

// Keeps what it has read of one data file, and makes series of it.
class PlottedFile
{
public:
    virtual ~PlottedFile() = default;
    virtual const QString &name() const = 0;
    // Up to the end of what the file holds now; false when cancelled.
    virtual Result<bool> readOn(const TDataFileRec &file, const GoOn &goOn) = 0;
    // Beyond `part` of the X axis no points are needed.
    virtual FilePlot plot(const TDataFileRec &file, const TChartSettings &settings,
                          ShownRange part) const = 0;
};

// Reads the files of a chart side by side, and shows each as soon as it is there.
class EachFileReader : public ChartReader
{
public:
    using Open = std::function<std::unique_ptr<PlottedFile>(const QString &path)>;
    explicit EachFileReader(Open open) : m_open(std::move(open)) {}

    LoadOutcome load(const ChartContent &content, const ShownRanges &shown, LoadProgress progress) override;

private:
    struct KnownFile {
        std::unique_ptr<PlottedFile> file;
        std::vector<Series> series; // as last handed out, like the table
        std::shared_ptr<const std::vector<TableRecord>> tableRecords;
        size_t partCount = 0;
        bool hasNewInputs = false;
    };

    PlotPtr plotOf(const ChartContent &content) const;

    const Open m_open;
    KnownFiles<KnownFile> m_files;
};

} // namespace datamgmt
