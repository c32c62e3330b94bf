/*
 * Builds the controls for running the session's channel by hand and turns them into orders for
 * m_run. The choices and the typed number become a ManualSetting in setting(); checkStart() and
 * the number checks come first, then start() asks m_mayStart, hands the setting to m_run and shows
 * the result. Readings, status and the end of a run come back through the callbacks given to
 * m_run, which fill the fields or lead to showRunning(). That method keeps the button, the locked
 * options and the status panels in step. The auto-calibrator's shunt and the reading log are
 * switched on their own, beside the run.
 */
#include "calibration/windows/channels/runpanel.h"

#include "calibration/windows/messages.h"
#include "platform/texts/numbers.h"
#include "records/channel.h"
#include "widgets/fields/controls.h"
#include "widgets/fields/form.h"
#include "widgets/fields/radiogroup.h"
#include "widgets/input/quickstarts.h"
#include "widgets/windows/filedialogs.h"

#include <QBoxLayout>

namespace calibration {
namespace {

using widgets::RadioGroup, widgets::textField;

// Indexed by ControlType, as is controlUnits, so both keep the order of the items in m_control.
constexpr const char *controlNames[] = {"Constant Output",
                                        "Constant Current",
                                        "Constant Voltage",
                                        "Constant Power",
                                        "Constant Resistance",
                                        "ECC",
                                        "ELC"};
constexpr const char *controlUnits[] = {"A", "A", "V", "W", "Ω", "V", "V"};

// The items count down from the largest range: with fullRange 4, item 0 is range 4 and item 3 is
// range 1.
int rangeOfItem(int item)
{
    return fullRange - item;
}

QLineEdit *shownValue(const QString &name, const QString &text = {})
{
    QLineEdit *field = widgets::readOnlyField(name, text);
    field->setFocusPolicy(Qt::ClickFocus);
    return field;
}

QString hexWord(quint16 word)
{
    // At least four digits, padded with zeros: 42 becomes 002A.
    return QString::asprintf("%.4X", word);
}

} // namespace

// m_run is built before the widgets because members are initialized in the order of their
// declaration, so its callbacks may touch them only after this constructor has made them.
RunPanel::RunPanel(Session &session, std::function<bool()> mayStart)
    : m_session(session),
      m_mayStart(std::move(mayStart)),
      m_run(session.tester, session.commands,
            {.read = [this](const auto &readings) { readings ? showReadings(*readings) : clearReadings(); },
             .changed = [this](const QString &status) { Q_EMIT statusChanged(0, status); },
             .ended =
                 [this](const Result<void> &outcome) {
                     // A new run may have begun by the time the old one's end is reported. Then
                     // the button keeps saying Stop and the equipment stays in use.
                     showRunning(m_run.isRunning());
                     if (!m_run.isRunning()) // anew
                         releaseEquipment();
                     if (!outcome)
                         warn(outcome.error());
                 }}),
      m_mode(new RadioGroup("rgControlMode", "Control Mode", {"Discharge", "Charge"})),
      m_control(new RadioGroup(
          "rgControlType", "Control Type",
          {"Constant Output", "Constant Current", "Voltage", "Power", "Resistance", "ECC", "ELC"})),
      m_range(new RadioGroup("rgRange", "Range", {"Range 4", "Range 3", "Range 2", "Range 1"}))
{
    auto *content = new QVBoxLayout(this);
    content->setContentsMargins({});
    content->addWidget(m_options = makeOptions());
    content->addWidget(makeValues());
    content->addStretch();
    // Connected last, since followChoices() writes to the unit and the command field that
    // makeValues() creates.
    for (const RadioGroup *choices : {m_mode, m_control, m_range})
        connect(choices, &RadioGroup::changed, this, &RunPanel::followChoices);
}

QWidget *RunPanel::makeOptions()
{
    QWidget *options = widgets::row({widgets::column({m_mode, m_range, widgets::stretch}), m_control});
    options->setObjectName("MaintenanceOptionsGroup");
    return options;
}

QWidget *RunPanel::makeValues()
{
    m_command = textField("CommandValueEdit", "0");
    m_unit = widgets::label("CommandValueUnit", controlUnits[0]);
    m_setValue = shownValue("ControlValueEdit", "0000");
    m_ignoresSafeties = widgets::checkBox("IgnoreSafetyCheck", "Ignore Safeties");
    m_startStop = widgets::button("StartStopMaintenance", "&Start", [this] { StartStopMaintenanceClick(); });
    // The condition holds while a click would start a run, so stopping stays outside it.
    widgets::ignoreQuickStarts(*m_startStop, [this] { return !m_saysStop; });
    connect(m_ignoresSafeties, &QCheckBox::toggled, this, [](bool isChecked) {
        if (isChecked)
            warn("WARNING!  With this option selected, you can seriously damage the channel.");
    });
    auto *order = new widgets::Form;
    QWidget *values = widgets::row({m_command, m_unit, widgets::label("ControlValueLabel", "Set value:"),
                                    m_setValue, m_accuracy = widgets::label("MeterAccuracy")});
    values->setFocusProxy(m_command);
    order->add("&Value:", values);
    m_autoCal = widgets::button("AutoCalOnOff", "AutoCal ON", [this] { AutoCalOnOffClick(); });
    m_log = widgets::button("btnLogData", "&Log Data", [this] { btnLogDataClick(); });
    order->add({}, widgets::row({m_ignoresSafeties, m_startStop, m_autoCal, m_log}));

    auto *actual = new widgets::Form;
    const char *rawNames[] = {"IOutEdit", "IinEdit", "VinEdit"}, *rawLabels[] = {"I out:", "I in:", "V in:"};
    for (std::size_t index = 0; index < m_raw.size(); ++index)
        m_raw[index] = actual->add(rawLabels[index], shownValue(rawNames[index], "0000"));
    auto *adjusted = new widgets::Form;
    const char *names[] = {"AdjustedCurrentEdit", "AdjustedVoltageEdit", "AdjustedPowerEdit",
                           "AdjustedResEdit"};
    const char *labels[] = {"Current:", "Voltage:", "Power:", "Resistance:"}, *units[] = {"A", "V", "W", "Ω"};
    for (std::size_t index = 0; index < m_adjusted.size(); ++index)
        m_adjusted[index] = adjusted->add(labels[index], shownValue(names[index]), units[index]);
    return widgets::column(
        {widgets::group("Run by hand", order), widgets::row({widgets::group("Actual Values", actual),
                                                             widgets::group("Adjusted Values", adjusted)})});
}

// Brings the panel in line with the session's channel. The choices are kept where the channel
// allows them, and otherwise fall back to the first item.
void RunPanel::showChannel()
{
    if (m_shuntOf != m_session.settings.equipment.equipment)
        showAutoCal(false); // the other one was put at rest
    m_autoCal->setEnabled(m_session.equipment.isAutoCalibrator());
    const int channel = m_session.channel;
    const Ranges ranges =
        usableRanges(m_session.tester.settings.SystemType, m_session.tester.boardTypeOf(channel));
    for (int item = 0; item < fullRange; ++item)
        m_range->button(item)->setEnabled(ranges[std::size_t(rangeOfItem(item))]);
    // With no choice made, the max turns a negative current() into item 0, so button() gets no
    // negative index.
    if (!m_range->button(std::max(m_range->current(), 0))->isEnabled())
        m_range->setCurrent(0);
    // Bit 0 of the mode permits ECC and bit 1 permits ELC: 2 enables ELC alone, 3 enables both.
    const int mode = m_session.tester.ExtParams[channel].mode;
    constexpr int ECC = int(ControlType::ECC), ELC = int(ControlType::ELC);
    m_control->button(ECC)->setEnabled(mode & 1);
    m_control->button(ELC)->setEnabled(mode & 2);
    if (!m_control->button(std::max(m_control->current(), 0))->isEnabled())
        m_control->setCurrent(0);
    // Ignoring the safeties must not carry over to the next channel.
    m_ignoresSafeties->setChecked(false);
    clearReadings();
    // Called even if no choice changed, because m_run has to show the setting of the new channel.
    followChoices();
}

// Stored numbers are item indexes, not ranges, and one outside a group moves to its nearest end: a
// stored range of 9 becomes item 3, which is range 1.
void RunPanel::showSettings(const ChannelOptions &options)
{
    m_mode->setCurrent(std::clamp(options.controlMode, 0, 1));
    m_control->setCurrent(std::clamp(options.controlType, 0, int(ControlType::ELC)));
    m_range->setCurrent(std::clamp(options.range, 0, fullRange - 1));
}

void RunPanel::storeSettings(ChannelOptions &options) const
{
    options.controlMode = m_mode->current();
    options.controlType = m_control->current();
    options.range = m_range->current();
}

ManualSetting RunPanel::setting(double value) const
{
    return {m_session.channel,
            m_mode->current() == 1,
            ControlType(m_control->current()),
            rangeOfItem(m_range->current()),
            value,
            m_ignoresSafeties->isChecked()};
}

// A number that was typed for another control type would drive the cell with as many amperes as it was volts,
// and an external charger with a cell's volts. Neither may a 0 take its place: at 0 V the cell would be
// discharged.
void RunPanel::showUnit()
{
    const int control = std::max(m_control->current(), 0);
    m_unit->setText(controlUnits[control]);
    // Both constant currents take the same number.
    const auto type = std::max(ControlType(control), ControlType::ConstantCurrent);
    // From item 0 to item 1 the type stays ConstantCurrent and the number remains; from item 1 to
    // item 2 it becomes voltage and the number goes.
    if (std::exchange(m_commandType, type) != type)
        m_command->clear();
}

void RunPanel::followChoices()
{
    showUnit();
    if (!m_run.isRunning())
        m_run.show(setting(0));
}

// Refusals shared by the Start button and startECC(). The value plays no part, so a typed number
// needn't be valid yet.
Result<void> RunPanel::checkStart() const
{
    if (const auto idle = m_session.run.checkIdle(); !idle)
        return idle;
    const ManualSetting wanted = setting(0);
    if (m_session.tester.isCombined(wanted.channel))
        return failure("The channel is combined. Operation is not possible until channels are uncombined.");
    if (wanted.charges && m_session.AutoCalSourcing)
        return failure("AutoCalibrator is sourcing current.\nClose AutoCalibrator Window or\nUncheck "
                       "Autocalibrator to Source Current and Click Execute");
    if (wanted.charges && wanted.control == ControlType::Resistance)
        return failure("Resistance is not valid in Charge mode.");
    return {};
}

// One button starts and stops, and m_saysStop, not isRunning(), decides which: what the user read
// on the button is what a click does.
void RunPanel::StartStopMaintenanceClick()
{
    if (m_session.tester.settings.SystemType == 5)
        return inform("Operation is not supported.  Please use TvkTest32");
    if (m_saysStop) {
        if (m_run.isRunning()) // or else it has ended by itself, and its stop is under way
            m_run.stop();
        return showRunning(false);
    }
    if (const auto checked = checkStart(); !checked) {
        if (m_mode->current() == 1 && ControlType(m_control->current()) == ControlType::Resistance)
            m_command->setText("0");
        return warn(checked.error());
    }
    const auto value = numberIn(m_command->text());
    if (!value || !std::isfinite(*value)) {
        m_command->clear();
        return warn("Invalid Value, please try again.");
    }
    if (const auto isClear = platform::checkIsClear(m_command->text(), "ohms");
        !isClear && setting(*value).control == ControlType::Resistance)
        return warn(isClear.error());
    start(setting(*value));
}

void RunPanel::startECC(double volts)
{
    if (m_run.isRunning())
        return warn("The channel runs already. Stop it first.");
    if (!isVisible()) // nobody would watch its power
        return warn("Open the tab \"Channel Settings\" first.");
    if (const auto checked = checkStart(); !checked)
        return warn(checked.error());
    // Takes channel, direction and range from the panel, but ECC in place of the chosen control
    // type.
    ManualSetting wanted = setting(volts);
    wanted.control = ControlType::ECC;
    start(wanted);
}

// The last steps of both ways to start. The question in m_mayStart comes before m_run is touched,
// and a no ends it without a message. The fields and panels change after the run was accepted, so
// a refused start leaves them as they were.
void RunPanel::start(const ManualSetting &setting)
{
    const auto output = outputFor(m_session.tester, setting);
    if (!m_mayStart())
        return;
    if (const auto started = m_run.start(setting); !started)
        return warn(started.error());
    // The low 16 bits in hexadecimal: 4660 shows as 1234.
    m_setValue->setText(QString::asprintf("%.4x", quint16(output->value)));
    showRunning(true);
    const char *control = controlNames[int(setting.control)];
    // ECC and ELC come last in ControlType; for them the mode panel names the control type instead
    // of a direction.
    const bool isExternal = setting.control >= ControlType::ECC;
    Q_EMIT statusChanged(1, QString("Control Type: ") + control);
    Q_EMIT statusChanged(2, QString("Mode: ")
                                + (isExternal        ? control
                                   : setting.charges ? "Charge"
                                                     : "Discharge"));
    Q_EMIT statusChanged(3, QString("Channel: %1").arg(m_session.tester.shownNumber(setting.channel)));
    Q_EMIT statusChanged(4, QString("Range: %1").arg(output->range));
}

// Can be called twice with false for one run, by the click on Stop and by the run's end, and emits
// runningChanged both times. Listeners must bear the repeat.
void RunPanel::showRunning(bool isRunning)
{
    m_saysStop = isRunning;
    m_startStop->setText(isRunning ? "&Stop" : "&Start");
    m_options->setEnabled(!isRunning);
    m_command->setEnabled(!isRunning);
    m_accuracy->clear();
    if (!isRunning) {
        m_setValue->setText("0000");
        Q_EMIT statusChanged(0, m_run.status());
        // Panels 1 to 4 fall back to the bare captions that start() completes.
        for (int panel = 1; const char *text : {"Control Type: ", "Mode: ", "Channel: ", "Range: "})
            Q_EMIT statusChanged(panel++, text);
    }
    Q_EMIT runningChanged(isRunning);
}

// Remembers which equipment the state belongs to, so showChannel() can tell when another one was
// selected and the shown state no longer applies.
void RunPanel::showAutoCal(bool hasShunt)
{
    m_hasShunt = hasShunt;
    m_shuntOf = m_session.settings.equipment.equipment;
    m_autoCal->setText(hasShunt ? "AutoCal OFF" : "AutoCal ON");
}

void RunPanel::AutoCalOnOffClick()
{
    CalibrationEquipment &equipment = m_session.equipment;
    Sequence &steps = m_session.equipmentSteps;
    // Switching off needs no idle check and no number. The button returns to ON even if resting
    // failed.
    if (m_hasShunt) {
        return equipment.rest(steps, [this](const Result<void> &rested) {
            showAutoCal(false);
            if (!rested)
                warn(rested.error());
        });
    }
    if (const auto idle = m_session.run.checkIdle(); !idle)
        return warn(idle.error());
    const auto amperes = numberIn(m_command->text());
    if (!amperes)
        return warn("Invalid Value, please try again.");
    constexpr int firstPosition = 1;
    equipment.SelectShunt(steps, m_mode->current() == 1, firstPosition, *amperes,
                          [this](const Result<RunShunt> &shunt) {
                              // A failed selection counts as no shunt, so the next click tries to
                              // select again.
                              showAutoCal(shunt.has_value());
                              if (!shunt)
                                  warn(shunt.error());
                          });
}

// Once the channel is off.
void RunPanel::releaseEquipment()
{
    m_session.equipment.release(m_session.equipmentSteps, [](const Result<void> &released) {
        if (!released)
            warn(released.error());
    });
}

void RunPanel::btnLogDataClick()
{
    if (m_readingLog.isOpen())
        return endLog();
    const auto path = widgets::chooseFileToSave(
        this,
        {.title = "Log Data", .filters = {"Text files (*.txt)", "All files (*)"}, .defaultSuffix = "txt"});
    if (!path)
        return;
    if (const auto opened = m_readingLog.open(*path); !opened)
        return complain(opened.error());
    // m_run is told to log once the file is open; a cancelled dialog or a failed open changes
    // nothing.
    m_run.setLogging(true);
    m_log->setText("Stop &Log");
}

void RunPanel::endLog()
{
    m_readingLog.close();
    m_run.setLogging(false);
    m_log->setText("&Log Data");
}

void RunPanel::clearReadings()
{
    m_accuracy->clear();
    for (QLineEdit *field : m_raw)
        field->clear();
    for (QLineEdit *field : m_adjusted)
        field->clear();
    m_adjusted[2]->setStyleSheet({});
}

void RunPanel::showReadings(const ManualRun::Readings &readings)
{
    using platform::formatMask;
    // Readings can also arrive while nothing runs; those are shown but not logged.
    if (m_readingLog.isOpen() && m_run.isRunning()) {
        if (const auto added = m_readingLog.add(readings); !added) {
            // Closed before the warning, so the next reading doesn't fail on the same log.
            endLog();
            warn("The log has ended. " + added.error());
        }
    }
    const auto accuracy = metrology::MeterAccuracy(readings.amperes);
    // An accuracy in amperes is shown in milliamperes: 0.0005 becomes 0.5. Below 0.01 A the number
    // gets one decimal more.
    m_accuracy->setText(
        m_run.isRunning() && accuracy
            ? "Meter Accuracy: "
                  + platform::shownNumber(readings.amperes < 0.01 ? u"###0.000##" : u"###0.00##",
                                          *accuracy * 1000)
                  + " mA"
            : QString());
    const quint16 raw[] = {readings.Iout, readings.Iin, readings.Vin};
    for (std::size_t index = 0; index < m_raw.size(); ++index)
        m_raw[index]->setText(hexWord(raw[index]));
    m_adjusted[0]->setText(currentText(readings.amperes));
    m_adjusted[1]->setText(platform::shownNumber(u"###0.0000#", readings.volts));
    m_adjusted[2]->setText(platform::shownNumber(u"###0.####", readings.volts * readings.amperes));
    // With 4 V and 2 A the power is 8 and the resistance 2. At 0 A the resistance is shown as 0
    // rather than divided by zero.
    m_adjusted[3]->setText(
        readings.amperes == 0 ? "0" : platform::shownNumber(u"###0.####", readings.volts / readings.amperes));
    m_adjusted[2]->setStyleSheet(readings.exceedsPower ? "background: #e05050" : "");
}

} // namespace calibration
