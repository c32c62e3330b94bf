#pragma once

#include "engine/dialogs/boards/relaytiming.h"

#include <QGroupBox>

class QLineEdit;
class QSpinBox;

namespace engine::dialogs {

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

protected:
    void mousePressEvent(QMouseEvent *event) override;

private:
    void showDiagram();

    std::function<int()> m_boardType;
    QLineEdit *ChgDisDelayEdit, *IsoCloseDelayEdit, *DacOnDelayEdit;
    QSpinBox *lost_heartbeat_SE;
};

} // namespace engine::dialogs
