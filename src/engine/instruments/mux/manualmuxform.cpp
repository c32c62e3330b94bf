/*
 * Switches the channels of one mux controller by hand and shows the voltage of the test channel
 * behind the chosen one. Each radio button's id is its mux channel, which choose() passes to the
 * mux and showVoltage() uses to find the test channel. Permission is asked for again at each
 * choice of a channel, and hiding the window switches the mux off unless the unit is measuring.
 */
#include "engine/instruments/mux/manualmuxform.h"

#include "engine/base/events/safemessage.h"
#include "engine/base/state/channelnumbers.h"
#include "engine/base/state/shared.h"
#include "engine/instruments/scheduler/scheduler.h"
#include "engine/link/readings/conversions.h"
#include "widgets/fields/controls.h"

#include <QButtonGroup>
#include <QGridLayout>
#include <QHideEvent>

namespace engine::instruments {
namespace {

using namespace std::chrono_literals;

// Mux channels count from 0 and Qt uses -1 for no button, so this id meets neither.
constexpr int offId = std::numeric_limits<int>::max();
constexpr int buttonsPerColumn = 8;

} // namespace

TManualMuxForm::TManualMuxForm(int FRANum, int MuxChan, std::function<bool()> mayOperate, QWidget *parent)
    : Dialog("ManualMuxForm", "Manual Mux", parent),
      m_unit(FRANum),
      m_mayOperate(std::move(mayOperate)),
      m_isWide(scheduler().settings().MuxType == TMuxType::CH32MUX),
      m_mux(scheduler().settings(), FRANum, scheduler().settings().MuxType),
      m_buttons(new QButtonGroup(this))
{
    // The division finds the controller: with 16 channels each, mux channel 20 is on board 1,
    // shown as 2, and the buttons start at channel 16.
    const int width = channelsPerController(scheduler().settings().MuxType), BoardPos = MuxChan / width;
    setWindowFlag(Qt::WindowStaysOnTopHint);
    add(widgets::label("BoardPosLabel", QString("Board Position %1").arg(BoardPos + 1)));
    add(widgets::group(m_isWide ? "MUX(1-32)" : "MUX", channelButtons(BoardPos * width, width)));
    m_voltage = add(widgets::label("VoltageLabel"));
    m_voltage->setMinimumWidth(fontMetrics().horizontalAdvance("CH: 0000, V: -000.000000"));
    if (m_isWide) {
        addButton("ResetBtn", "Clear Last ", [this] { clearLast(); });
        addButton(
            "RstArduinoBtn", "Close", [this] { close(); }, QDialogButtonBox::RejectRole);
    }
    // Connected only after the buttons are made, so the preset "Off" doesn't call choose(); the
    // constructor switches off itself at its end. A change of button reports the old one as well,
    // which is passed over.
    connect(m_buttons, &QButtonGroup::idToggled, this, [this](int id, bool checked) {
        if (checked)
            choose(id);
    });
    m_timer.callOnTimeout([this] { showVoltage(); });
    m_timer.start(base::paced(1s));
    switchOff();
}

QWidget *TManualMuxForm::channelButtons(int firstChannel, int count)
{
    auto *buttons = new QWidget;
    auto *grid = new QGridLayout(buttons);
    // The wide mux has no "Off" button; there clearLast() does its work.
    if (!m_isWide) {
        m_buttons->addButton(widgets::radioButton("Off", "OFF", true), offId);
        grid->addWidget(m_buttons->button(offId));
    }
    for (int index = 0; index < count; ++index) {
        const int MuxChan = firstChannel + index;
        QRadioButton *button = widgets::radioButton(QString("Channel%1").arg(MuxChan + 1),
                                                    QString("Channel %1").arg(MuxChan + 1));
        m_buttons->addButton(button, MuxChan);
        // Row 0 is kept for "Off": index 10 goes to row 1 + 10 % 8 = 3 of column 1.
        grid->addWidget(button, 1 + index % buttonsPerColumn, index / buttonsPerColumn);
    }
    return buttons;
}

void TManualMuxForm::choose(int id)
{
    // Switching off needs no permission, so it works even after a test has begun.
    if (id != offId && !m_mayOperate()) {
        base::ShowSafeMessage("To access \"Manual-Mux\", all channels must be available.");
        close();
        return;
    }
    // On the wide mux the channel chosen before is switched off first; otherwise SetMux() follows
    // directly.
    if (id == offId || m_isWide)
        switchOff();
    if (id != offId)
        m_mux.SetMux(id);
}

void TManualMuxForm::switchOff()
{
    // A reset during a measurement would disturb the channel that the unit is working on.
    if (!scheduler().unit(m_unit).isMeasuring())
        m_mux.ResetMux();
}

void TManualMuxForm::clearLast()
{
    switchOff();
    // An exclusive group doesn't let its checked button be unchecked, so the rule is lifted for a
    // moment.
    m_buttons->setExclusive(false);
    if (QAbstractButton *chosen = m_buttons->checkedButton())
        chosen->setChecked(false);
    m_buttons->setExclusive(true);
}

void TManualMuxForm::showVoltage()
{
    const std::vector<TFRAQueue> &queue = scheduler().unit(m_unit).queue();
    const int MuxChan = m_buttons->checkedId();
    // Without a choice the id is -1, and "Off" lies beyond the queue, so both leave the label
    // empty.
    const int channel = MuxChan >= 0 && MuxChan < std::ssize(queue) ? queue[MuxChan].TestChan : notAssigned;
    if (channel == notAssigned)
        return m_voltage->clear();
    m_voltage->setText(QString::asprintf("CH: %lld, V: %.6f", base::shownNumber(channel),
                                         link::ChannelVoltage(channel, base::shared().status[channel])));
}

void TManualMuxForm::hideEvent(QHideEvent *event)
{
    // A minimised window keeps its channel switched on and its timer running.
    if (!event->spontaneous()) {
        m_timer.stop();
        switchOff();
    }
    Dialog::hideEvent(event);
}

void TManualMuxForm::mouseDoubleClickEvent(QMouseEvent *)
{
    const auto address = askNetwork([](IpLink &link) { return link.lastControllerAddress; });
    // The answer is fetched only once it is ready, so the window doesn't block meanwhile.
    m_question.until([address] { return isReady(address); }).then([address] {
        base::ShowSafeMessage("Mux Address: " + platform::addressText(address.get()));
    });
}

} // namespace engine::instruments
