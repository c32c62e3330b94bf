#pragma once

#include "calibration/core/session.h"
#include "widgets/windows/dialog.h"

class QComboBox;

namespace widgets {
class Chart;
}

namespace calibration {

// How the present slopes or offsets of one range and direction are spread over the channels.
class THistForm : public widgets::Dialog
{
    Q_OBJECT

public:
    THistForm(const Tester &tester, QWidget *parent);

private:
    void showHistogram();

    const Tester &m_tester;
    QComboBox *m_kind, *m_range, *m_mode;
    widgets::Chart *m_chart;
    std::optional<int> m_bars;
};

} // namespace calibration
