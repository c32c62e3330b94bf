#pragma once

#include "datamgmt/timechart/reading/filecurves.h"

#include <map>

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
        std::unique_ptr<FileCurves> curves;
        std::vector<Series> series; // as last shown, while the curves are being read
        RecordPlaces places;
    };

    const bool UseTimeStamp;
    std::map<int, KnownFile> m_files; // by TDataFileRec::id
};

} // namespace datamgmt
