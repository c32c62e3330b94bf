/*
 * Shows the readings of one cell in a window that stays on top, with buttons to step through the
 * channels of its location. showChannel() sets number and title and emits channelChanged(); the
 * texts come separately through showReadings().
 */
#include "formation/windows/common/celldetailform.h"

#include "widgets/fields/controls.h"
#include "widgets/fields/form.h"

namespace formation {

TCellDetailForm::TCellDetailForm(const TrayData &tray, QWidget *parent)
    : Dialog("CellDetailForm", "Cell", parent), m_tray(tray)
{
    setWindowFlag(Qt::Tool);
    setWindowFlag(Qt::WindowStaysOnTopHint);
    auto *form = add(new widgets::Form);
    // The order is binding: showReadings() fills these fields by index, not by name.
    for (const auto &[name, caption] : {std::pair("VoltageEdit", "Voltage [V]"),
                                        {"CurrentEdit", "Current [A]"},
                                        {"CapacityEdit", "Capacity [Ah]"},
                                        {"EnergyEdit", "Energy [Wh]"},
                                        {"StepEdit", "Step"},
                                        {"ModeEdit", "Mode"},
                                        {"StepTimeEdit", "Step time"},
                                        {"TestTimeEdit", "Test time"},
                                        {"StateEdit", "State"},
                                        {"CycleEdit", "Cycle"},
                                        {"FaultStateEdit", "Fault state"}}) {
        m_edits.push_back(form->add(caption, widgets::readOnlyField(name)));
    }
    FaultClearCheckBox = form->add("", widgets::checkBox("FaultClearCheckBox", "Prbl/fault cleared"));
    FaultClearCheckBox->setEnabled(false);

    // Stepping wraps around: with 8 channels, Prior leads from 1 to 8 and Next from 8 to 1.
    const int channels = m_tray.place.Channels;
    addButton("PriorBtn", "Prior channel",
              [=, this] { showChannel(m_channel < 2 ? channels : m_channel - 1); });
    addButton("NextBtn", "Next channel",
              [=, this] { showChannel(m_channel >= channels ? 1 : m_channel + 1); });
    setEscapeButton(addButton(
        "CloseBtn", "Close", [this] { close(); }, QDialogButtonBox::RejectRole));
}

void TCellDetailForm::showChannel(int relative)
{
    m_channel = relative;
    const int printed = m_tray.printedNumber(relative);
    // Channel 3 of a tray whose first number is 9 gives "Ch. 3/11"; the printed number is added
    // only where it differs from 3.
    setWindowTitle(QString("Ch. %1/%2").arg(relative).arg(m_tray.shownNumber(relative))
                   + (printed == relative ? QString() : QString(", printed %1").arg(printed)));
    // Sent last, so that a receiver which asks Channel() gets the new number.
    Q_EMIT channelChanged(relative);
}

void TCellDetailForm::showReadings(const CellReadings &readings)
{
    // The binding names the members by position and must list them all. The 11 texts match the 11
    // fields made in the constructor; a text without a field would be written past the end of the
    // list.
    const auto &[voltage, current, capacity, energy, step, mode, stepTime, testTime, state, cycle, fault,
                 isCleared] = readings;
    const std::array texts{voltage,  current,  capacity, energy, step, mode,
                           stepTime, testTime, state,    cycle,  fault};
    for (size_t index = 0; index < texts.size(); ++index)
        m_edits[index]->setText(texts[index]);
    FaultClearCheckBox->setChecked(isCleared);
}

} // namespace formation
