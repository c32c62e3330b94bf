#pragma once

#include "nettools/nettest/windows/requestbuttons.h"
#include "records/forward.h"

#include <QGroupBox>

class QComboBox;
class QLineEdit;

namespace nettest {

class DirectModePanel : public QGroupBox
{
public:
    DirectModePanel(RequestButtons &buttons, std::function<int()> channel);

private:
    Asked start() const;
    Asked set() const;
    // Without the resistance.
    std::optional<records::remote::TAsSetOutputDirectMode> output() const;

    std::function<int()> m_channel;
    QLineEdit *m_current, *m_voltage, *m_power, *m_resistance, *m_dataTime, *m_dataVoltage, *m_dataCurrent;
    QComboBox *m_range, *m_mode;
};

} // namespace nettest
