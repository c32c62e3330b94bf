#pragma once

#include "datamgmt/core/content/chartkind.h"
#include "datamgmt/cycles/files/filecycles.h"
#include "datamgmt/timechart/reading/scopetraces.h"
#include "datastore/storefiller.h"

namespace datamgmt {

// The records of one data file and its curves. It reads no record twice, and computes only what it must for
// the next chart.
class FileCurves
{
public:
    // `former` are the curves that stand for it meanwhile, if it was read at another place before.
    explicit FileCurves(const QString &FileName, std::vector<Series> former = {})
        : m_name(FileName), m_cycles(FileName), m_series(std::move(former)), m_wasWhole(!m_series.empty())
    {}

    const QString &name() const { return m_name; }
    // Up to the end of what the file holds now; false when cancelled. `show` is called now and then until
    // the whole file was read once.
    Result<bool> update(const TDataFileRec &file, const TChartSettings &settings, const GoOn &goOn,
                        const std::function<void()> &show);
    const std::vector<Series> &series() const { return m_series; }
    const RecordPlaces &places() const { return m_places; }
    bool hasNewInputs(const TDataFileRec &file) const; // more than the chart offers
    QString damage() const; // a sentence on what can't be read; empty for a whole file
    ScopeTraces scopeTracesIn(ShownRange part, const std::function<bool()> &goOn) const;

private:
    // What was read of the file.
    struct Records {
        explicit Records(datastore::ReadPlan plan);

        StepLog steps;
        datastore::StoreFiller filler;
    };
    struct WantedLine {
        LineOptions options;
        CurveScale scale;
    };
    struct Line {
        LineOptions options;
        CurveScale scale;
        std::unique_ptr<CurveLine> line;
    };

    static std::vector<WantedLine> linesOf(const TDataFileRec &file, const TChartSettings &settings,
                                           bool hasPulses);
    void openFor(const std::vector<WantedLine> &wanted);
    Result<RecordOptions> recordOptions(const TDataFileRec &file, const TChartSettings &settings,
                                        const GoOn &goOn);
    void takeOptions(RecordOptions options, const std::vector<WantedLine> &wanted);
    void advance();
    void collectSeries(int file);

    const QString m_name;
    std::unique_ptr<Records> m_records;
    FileCyclesReader m_cycles;
    std::optional<RecordWalk> m_walk;
    CommonPoints m_common;
    std::vector<Line> m_lines; // in the order of the legend
    std::vector<Series> m_series;
    RecordPlaces m_places;
    bool m_wasWhole; // what is shown needs no part of what is being read
    std::vector<PlacedRecord> m_room;
};

} // namespace datamgmt
