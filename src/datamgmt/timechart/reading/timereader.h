#pragma once

#include "datamgmt/timechart/reading/filecurves.h"

#include <map>

namespace datamgmt {

class TimeReader : public ChartReader
{
public:
    LoadOutcome load(const ChartContent &content, const ShownRanges &shown, LoadProgress progress) override;

private:
    PlotPtr plotOf(const ChartContent &content, ShownRange part) const;
    PlotPtr withScopeTraces(Plot plot, ShownRange part, const GoOn &goOn) const;

    std::map<int, std::unique_ptr<FileCurves>> m_files; // by TDataFileRec::id
};

} // namespace datamgmt
