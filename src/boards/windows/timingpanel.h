#pragma once

#include "boards/setup/relaytiming.h"

#include <QGroupBox>

class QLineEdit;
class QSpinBox;

namespace boards {

// The delays of the relay cycle and the lost heartbeat. A click on it opens the board's timing diagram.
class TimingPanel : public QGroupBox
{
public:
    // `boardType` is asked at that click.
    explicit TimingPanel(std::function<int()> boardType);

    UserTiming timing() const;
    void setTiming(const UserTiming &timing);
    void setDefaults(int brdType);
    void focusOn(DelayField field);
    // Tells the operator when a delay is left that is no number, or shorter than this.
    void checkDelays(const std::function<double()> &shortestMs);

protected:
    void mousePressEvent(QMouseEvent *event) override;

private:
    void showDiagram();

    std::function<int()> m_boardType;
    QLineEdit *ChgDisDelayEdit, *IsoCloseDelayEdit, *DacOnDelayEdit;
    QSpinBox *lost_heartbeat_SE;
};

} // namespace boards
