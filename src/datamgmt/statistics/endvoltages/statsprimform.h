#pragma once

#include "datamgmt/statistics/endvoltages/endvoltagesettings.h"
#include "datamgmt/statistics/frame/statisticswindow.h"

namespace datamgmt {

// "Primary statistics": what each cell had delivered when its voltage fell to each end voltage.
class TStatsPrimForm : public StatisticsWindow
{
public:
    explicit TStatsPrimForm(Shell &shell);

protected:
    Calculation newCalculation() override;
    void writeSettings(SectionWriter &writer) const override;
    bool readSetting(const QString &key, const QString &value) override;
    OptionsPart *newOptionsPart() override;

private:
    EndVoltageSettings DataSettings;
    // Belongs to the thread while a calculation runs.
    std::shared_ptr<KeptFiles<FileDischargeReader>> m_readers =
        std::make_shared<KeptFiles<FileDischargeReader>>();
};

} // namespace datamgmt
