#pragma once

#include "engine/calibration/channel/maintenance.h"
#include "widgets/fields/choicelist.h"
#include "widgets/windows/busycursor.h"

#include <QGroupBox>

namespace engine::calibration {

// "Combined Channels". It is hidden unless System.ini allows combining.
class CombineBox : public QGroupBox
{
public:
    // `mayChange` may ask the operator. `changed` is called when a change begins to take time, and when it is
    // over.
    CombineBox(std::function<bool()> mayChange, std::function<void()> changed);

    void FillCombineList(int channel);
    bool isBusy() const { return m_hourglass.has_value(); }

private:
    void choose(int followers);

    std::function<bool()> m_mayChange;
    std::function<void()> m_changed;
    std::vector<int> m_boardLimits;
    int m_channel = 0;
    widgets::ChoiceList *m_list;
    std::optional<widgets::BusyCursor> m_hourglass;
    Sequence m_steps;
};

} // namespace engine::calibration
