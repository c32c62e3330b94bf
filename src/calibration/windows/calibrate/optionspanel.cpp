/*
 * Lets the operator choose what a calibration run does and writes each choice straight into the
 * session's settings. Controls depend on one another: the type decides which tasks are possible
 * and, for the external types, which mode is ticked. chooseType holds these rules, and it is
 * reached both from a click and from showPossible, which first disables the types that the channel
 * or the equipment can't do. showSettings loads the stored choices into the controls and ends with
 * showPossible.
 */
#include "calibration/windows/calibrate/optionspanel.h"

#include "calibration/windows/messages.h"
#include "records/channel.h"
#include "widgets/fields/radiogroup.h"

#include <QAbstractButton>
#include <QBoxLayout>

namespace calibration {

OptionsPanel::OptionsPanel(Session &session)
    : m_session(session),
      m_live(session),
      m_type(new widgets::RadioGroup("rgCalType", "Type",
                                     {"Current", "Voltage", "Current and Voltage", "ECC", "ELC"})),
      m_input(new widgets::RadioGroup("rgInput", "Input", {"Manual", "Automatic"})),
      m_task(new widgets::RadioGroup("rgTask", "Task",
                                     {"Verify", "Calibrate", "Calibrate-Verify", "Verify-Calibrate-Verify"}))
{
    // The order of the captions in the radio groups matters: their indexes are what is stored, and
    // the types and tasks are also compared with CalType and Task.
    setObjectName("OptionsGroupBox");
    constexpr int mostReadings = 100;
    QSpinBox *readings = widgets::spinBox("TesterReadsSpinEdit", 1, mostReadings, session.TesterReads);
    connect(readings, &QSpinBox::valueChanged, this, [this](int count) { m_session.TesterReads = count; });
    m_readings =
        widgets::row({widgets::label({}, "Tester readings for each point:"), readings, widgets::stretch});
    auto *content = new QVBoxLayout(this);
    content->setContentsMargins({});
    content->addWidget(makeSelection());
    content->addWidget(widgets::row({m_type, m_task}));
    content->addWidget(widgets::row({m_input, makeTicks()}));
    content->addWidget(m_readings);
    connect(m_type, &widgets::RadioGroup::changed, this, &OptionsPanel::chooseType);
    connect(m_task, &widgets::RadioGroup::changed, this, [this](int task) { options().task = task; });
    connect(m_input, &widgets::RadioGroup::changed, this, [this](int input) {
        options().input = input;
        // The exchange clears the ISO flag and tells whether it was set, so the warning appears
        // once and not at each later change to Manual.
        if (input == 0 && std::exchange(m_session.isISO, false))
            warn("ISO Calibration is not compatible with Manual input.");
    });
}

QWidget *OptionsPanel::makeSelection()
{
    const std::pair<const char *, const char *> names[] = {{"SingleChannel", "Single Channel"},
                                                           {"GroupChannels", "Group Channels"},
                                                           {"AllChannels", "All Channels"}};
    auto *choices = new QWidget;
    auto *row = new QHBoxLayout(choices);
    row->setContentsMargins({});
    for (std::size_t index = 0; index < m_selection.size(); ++index) {
        m_selection[index] = widgets::radioButton(names[index].first, names[index].second);
        row->addWidget(m_selection[index]);
        // A change toggles two buttons, the one going off and the one going on. Each signal writes
        // all three flags from the buttons, so whichever comes last leaves exactly one flag set.
        connect(m_selection[index], &QRadioButton::toggled, this, [this] {
            options().singleChannel = m_selection[0]->isChecked();
            options().groupChannels = m_selection[1]->isChecked();
            options().allChannels = m_selection[2]->isChecked();
        });
    }
    row->addStretch();
    return choices;
}

QWidget *OptionsPanel::makeTicks()
{
    m_charge =
        m_live.flag("ChargeOnly", "Charge", [](Settings &all) -> bool & { return all.calibrate.chargeMode; });
    m_discharge = m_live.flag("DischargeOnly", "Discharge",
                              [](Settings &all) -> bool & { return all.calibrate.dischargeMode; });
    auto *ranges = new QWidget;
    auto *row = new QHBoxLayout(ranges);
    row->setContentsMargins({});
    for (int range = 1; range <= fullRange; ++range)
        row->addWidget(m_live.flag(
            QString("Range%1").arg(range), QString("R%1").arg(range),
            [range](Settings &all) -> bool & { return all.calibrate.ranges[std::size_t(range - 1)]; }));
    return widgets::group("Modes and Ranges",
                          widgets::column({widgets::row({m_charge, m_discharge}), ranges}));
}

void OptionsPanel::showSettings()
{
    const CalibrateOptions stored = options(); // each control changes more than its own
    // Should several flags be stored, the group wins over all channels; with neither of them set,
    // the single channel is chosen.
    m_selection[stored.groupChannels ? 1 : stored.allChannels ? 2 : 0]->setChecked(true);
    // Stored numbers are clamped so that they name an existing button: a type of 7 would become 4,
    // the last one.
    m_type->setCurrent(std::clamp(stored.type, 0, 4));
    m_input->setCurrent(std::clamp(stored.input, 0, 1));
    m_task->setCurrent(std::clamp(stored.task, 0, 3));
    // Choosing an external type above may have changed both modes, so the stored ones are put back
    // before m_live shows them.
    options().chargeMode = stored.chargeMode;
    options().dischargeMode = stored.dischargeMode;
    m_live.show();
    showPossible();
}

// Mode 1 allows ECC, 2 allows ELC and 3 both. If ECC is chosen and the operator moves to a channel
// with mode 2, its button is disabled and the type falls back to 0, "Current".
void OptionsPanel::showPossible()
{
    m_readings->setVisible(m_session.isISO);
    constexpr int currentAndVoltage = 2, ECC = 3, ELC = 4;
    const int mode = m_session.tester.ExtParams[m_session.channel].mode;
    const bool hasECC = mode == 1 || mode == 3, hasELC = mode == 2 || mode == 3;
    m_type->button(currentAndVoltage)->setEnabled(m_session.equipment.isAutoCalibrator());
    m_type->button(ECC)->setEnabled(hasECC);
    m_type->button(ELC)->setEnabled(hasELC);
    if (!m_type->button(m_type->current())->isEnabled())
        m_type->setCurrent(0);
    // Called even if the type is the same as before, so that the tasks and the setting are brought
    // in line in any case.
    chooseType(m_type->current());
}

void OptionsPanel::chooseType(int type)
{
    // Relies on ECC and ELC being the last types.
    const bool isExternal = type >= int(CalType::ECC);
    options().type = type;
    if (isExternal) {
        // External types can only be calibrated, in the one direction they stand for. On the way
        // back to another type the tasks are enabled again, but the chosen task and the ticks stay
        // as they were set here.
        m_task->setCurrent(int(Task::Calibrate));
        m_charge->setChecked(type == int(CalType::ECC));
        m_discharge->setChecked(type == int(CalType::ELC));
    }
    for (const Task task : {Task::Verify, Task::CalibrateVerify, Task::VerifyCalibrateVerify})
        m_task->button(int(task))->setEnabled(!isExternal);
    options().task = m_task->current();
    Q_EMIT typeChanged();
}

} // namespace calibration
