#pragma once

#include "engine/base/timing/sequence.h"
#include "engine/instruments/mux/multiplexer.h"
#include "widgets/windows/dialog.h"

class QButtonGroup;
class QLabel;

namespace engine::instruments {

// Switches the channels of one multiplexer controller by hand. All are off when it opens and when it closes.
// A test that is started from outside meanwhile has the unit to itself.
class TManualMuxForm : public widgets::Dialog
{
public:
    // For the controller that has `MuxChan`. `mayOperate` is asked before a cell is connected.
    TManualMuxForm(int FRANum, int MuxChan, std::function<bool()> mayOperate, QWidget *parent);

protected:
    void hideEvent(QHideEvent *event) override;
    void mouseDoubleClickEvent(QMouseEvent *event) override;

private:
    QWidget *channelButtons(int firstChannel, int count);
    void choose(int id);
    void switchOff();
    void clearLast();
    void showVoltage();

    int m_unit;
    std::function<bool()> m_mayOperate;
    bool m_isWide;
    Multiplexer m_mux;
    QButtonGroup *m_buttons; // by mux channel
    QLabel *m_voltage;
    QTimer m_timer;
    base::Sequence m_question;
};

} // namespace engine::instruments
