#pragma once

#include "datamgmt/core/content/chartkind.h"

namespace datamgmt {

class TimeReader : public ChartReader
{
public:
    LoadOutcome load(const ChartContent &content, const ShownRanges &shown, LoadProgress progress) override;

private:
    // What one file gave, and for what it was asked.
    struct FileValues {
        QString name;
        qint64 size = 0;
        int XData = 0;
        double XScale = 1;
        std::shared_ptr<Values> x, voltage, current;
        std::shared_ptr<RecordNumbers> records;
    };

    Result<FileValues> read(const TDataFileRec &file, const TChartSettings &settings,
                            const LoadProgress &progress) const;

    std::map<int, FileValues> m_files; // by TDataFileRec::id
};

} // namespace datamgmt
