#pragma once

#include "datamgmt/cycles/files/filecycles.h"
#include "datamgmt/statistics/cyclestats/cyclesettings.h"
#include "datamgmt/statistics/frame/statisticswindow.h"

namespace datamgmt {

// "Secondary statistics": the values of rechargeable cells, cycle by cycle.
class TStatsForm : public StatisticsWindow
{
public:
    explicit TStatsForm(Shell &shell);

protected:
    Calculation newCalculation() override;
    void writeSettings(SectionWriter &writer) const override;
    bool readSetting(const QString &key, const QString &value) override;
    OptionsPart *newOptionsPart() override;

private:
    CycleStatisticsSettings DataSettings;
    // Belongs to the thread while a calculation runs.
    std::shared_ptr<KeptFiles<FileCyclesReader>> m_readers = std::make_shared<KeptFiles<FileCyclesReader>>();
};

} // namespace datamgmt
