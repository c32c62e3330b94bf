/*
 * Reads the files of a cycle chart into a plot, and keeps a reader and the series per file so that
 * a later load can build on them.
 */
#pragma once

#include "datamgmt/core/content/chartkind.h"
#include "datamgmt/cycles/cyclevalues.h"

namespace datamgmt {

class CycleReader : public ChartReader
{
public:
    LoadOutcome load(const ChartContent &content, const ShownRanges &shown, LoadProgress progress) override;

private:
    struct KnownFile {
        explicit KnownFile(const QString &FileName) : reader(FileName) {}

        FileCyclesReader reader;
        std::vector<Series> series; // as last handed out
    };

    PlotPtr withFormer(Plot plot, const ChartContent &content) const;

    std::map<int, std::unique_ptr<KnownFile>> m_files; // by TDataFileRec::id
};

} // namespace datamgmt
