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

    const bool UseTimeStamp;
    std::map<int, std::unique_ptr<FileCurves>> m_files; // by TDataFileRec::id
};

} // namespace datamgmt
