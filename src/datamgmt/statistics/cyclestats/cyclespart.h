#pragma once

#include "datamgmt/statistics/cyclestats/cyclesettings.h"
#include "datamgmt/statistics/frame/options/statsoptionsform.h"

namespace datamgmt {

// The options of the window with values by cycle.
class CyclesPart : public OptionsPart
{
public:
    explicit CyclesPart(CycleStatisticsSettings &settings);

    std::vector<FlagOption> lastFlags() override;
    bool check() override;
    void store() override;

private:
    CycleStatisticsSettings &m_settings;
    QLineEdit *m_range;
    QSpinBox *m_fadeReference, *m_resistanceStep;
};

} // namespace datamgmt
