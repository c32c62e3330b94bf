/*
 * Declares a chart reader that keeps the curves of its files from one load to the next.
 */
#pragma once

#include "datamgmt/core/content/knownfiles.h"
#include "datamgmt/timechart/reading/filecurves.h"

namespace datamgmt {

class TimeReader : public ChartReader
{
public:
    explicit TimeReader(bool UseTimeStamp) : UseTimeStamp(UseTimeStamp) {}

    LoadOutcome load(const ChartContent &content, const ShownRanges &shown, LoadProgress progress) override;

private:
    PlotPtr plotOf(const ChartContent &content, ShownRange part) const;
    PlotPtr withScopeTraces(Plot plot, ShownRange part, const GoOn &goOn) const;

    struct KnownFile {
        // Does the reading. The members below are copies, from which a plot can be built while
        // this one is being updated.
        std::unique_ptr<FileCurves> file;
        std::vector<Series> series; // as last shown, while the curves are being read
        RecordPlaces places;
    };

    const bool UseTimeStamp;
    KnownFiles<KnownFile> m_files;
};

} // namespace datamgmt
