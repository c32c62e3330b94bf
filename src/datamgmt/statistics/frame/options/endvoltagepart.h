#pragma once

#include "datamgmt/statistics/core/endvoltages.h"
#include "datamgmt/statistics/frame/options/statsoptionsform.h"

namespace widgets {
class RadioGroup;
}

namespace datamgmt {

// The options of the windows with end voltages.
class EndVoltagePart : public OptionsPart
{
public:
    enum Extent { WithoutCycle, WithCycle }; // whether one cycle can be chosen
    EndVoltagePart(EndVoltageOptions &options, Extent extent);

    std::vector<FlagOption> flagsBeforeMilli() override;
    std::vector<FlagOption> lastFlags() override;
    bool check() override;
    void store() override;

private:
    EndVoltageOptions &m_options;
    QLineEdit *m_highest, *m_step;
    widgets::RadioGroup *m_timeBase;
    QSpinBox *m_cycle = nullptr;
};

} // namespace datamgmt
