/*
 * Builds the settings tab from the meter panel, the equipment panel, the calibration points and
 * the operator prompts, and joins them by signals. Controls made by LiveSettings write to the
 * session at once, while showSettings() goes the other way; the save button only asks for saving
 * by a signal. The tab also holds the windows for switching by hand, which open on the panel's
 * request or when the voltage source reports a low battery. Entering the tab tries to connect the
 * meter.
 */
#include "calibration/windows/equipment/equipmenttab.h"

#include "calibration/core/voltage/voltages.h"
#include "calibration/windows/equipment/autoequipmentpanel.h"
#include "calibration/windows/equipment/equipmentmenu.h"
#include "calibration/windows/equipment/handforms.h"
#include "calibration/windows/equipment/meterconnectform.h"
#include "calibration/windows/equipment/meterpanel.h"
#include "calibration/windows/messages.h"
#include "widgets/fields/form.h"
#include "widgets/windows/windowslot.h"

#include <QGridLayout>

namespace calibration {
namespace {

// A point that was typed is a percentage, or it is typed again.
void CalPointsOnExit(QLineEdit &field)
{
    // Only typing sets this flag. Text put in by showSettings() isn't judged, and neither is a
    // field that was merely passed through.
    if (!field.isModified())
        return;
    const auto value = numberIn(field.text());
    // The order matters, since the value may be read only once it is known to be there. The limits
    // themselves pass: 100 is accepted, 100.5 gets the second message and -1 the third.
    const char *refusal = !value         ? "Entry is not a valid number. Please try again."
                          : *value > 100 ? "Calibration value cannot exceed channel maximum."
                          : *value < 0   ? "Value must be positive."
                                         : nullptr;
    field.setModified(false); // the message takes the focus, which finishes the editing again
    if (!refusal)
        return;
    // This also empties the setting in the session, because the field is bound by its textChanged
    // signal.
    field.clear();
    complain(refusal);
    // Queued, so the focus returns after the current focus change is finished. With the field as
    // context, the call is dropped if the field is destroyed first.
    QMetaObject::invokeMethod(
        &field, [&field] { field.setFocus(); }, Qt::QueuedConnection);
}

class EquipmentTab final : public Tab
{
public:
    explicit EquipmentTab(Session &session);
    ~EquipmentTab() override;

    void showSettings() override;
    void refresh() override { showSettings(); }
    void enter() override;

private:
    QWidget *makePoints();
    QWidget *makePrompts();
    void openHandForm();

    LiveSettings m_live;
    MeterPanel *m_meter;
    AutoEquipmentPanel *m_equipment;
    widgets::WindowSlot m_autoCalibrator, m_source;
};

EquipmentTab::EquipmentTab(Session &session)
    : Tab("CalibrationSettings", session),
      m_live(session),
      m_meter(new MeterPanel(session)),
      m_equipment(new AutoEquipmentPanel(session))
{
    auto *content = new QHBoxLayout(this);
    content->addWidget(m_meter);
    content->addWidget(widgets::column({m_equipment, widgets::group("Calibration Points (%)", makePoints()),
                                        widgets::group("Operator Prompts", makePrompts()), widgets::stretch}),
                       1);
    // The equipment panel follows first. Then new values are scanned in, except in a service
    // installation, and the function handed over shows them in all parts of the tab.
    connect(m_meter, &MeterPanel::isoChanged, this, [this](bool isISO) {
        m_equipment->showISO(isISO);
        if (isISO && !isServiceInstallation(this->session().tester.paths().SystemPath))
            scanEquipment(this, this->session(), [this] { showSettings(); });
    });
    // Forced, since a meter that is still open belongs to the earlier model, address or port and
    // would otherwise be kept.
    connect(m_meter, &MeterPanel::meterChanged, this,
            [this] { TMeterConnectForm::connectMeter(this->session(), this, true); });
    connect(m_equipment, &AutoEquipmentPanel::handWanted, this, &EquipmentTab::openHandForm);
    // The source has one such function, so a tab made later would replace this one.
    session.equipment.source.batteryIsLow = [this] {
        openHandForm();
        warn("The battery of the Auto V Source is low.");
    };
}

EquipmentTab::~EquipmentTab()
{
    // The function captured this tab, but the source belongs to the session, which lives on. Left
    // in place, a low battery would call into a destroyed tab.
    session().equipment.source.batteryIsLow = {};
}

void EquipmentTab::openHandForm()
{
    // The settings decide at the moment of opening. Each kind has its own slot, and any kind other
    // than the auto calibrator leads to the voltage source.
    if (session().settings.equipment.equipment == Equipment::AutoCalibrator)
        m_autoCalibrator.open([this] { return new TTestCal(session(), this); }, Qt::NonModal);
    else
        m_source.open([this] { return new TAutoVSourceForm(session(), this); }, Qt::NonModal);
}

QWidget *EquipmentTab::makePoints()
{
    auto *points = new QWidget;
    auto *grid = new QGridLayout(points);
    grid->setContentsMargins({});
    grid->setVerticalSpacing(2);
    grid->addWidget(widgets::label({}, "High:"), 1, 0);
    grid->addWidget(widgets::label({}, "Low:"), 2, 0);
    int column = 0;
    // Adds one column: the title in row 0, the high point in row 1, the low point in row 2. Both
    // places must have the same type for the loop's list, which is why callers wrap their two
    // different lambdas in std::pair<Place, Place>.
    const auto add = [&](const QString &title, const QString &high, const QString &low, const auto &places) {
        grid->addWidget(widgets::label({}, title), 0, ++column);
        for (int row = 1; const auto &[name, place] : {std::pair(high, places.first), {low, places.second}}) {
            QLineEdit *field = m_live.text(name, place);
            connect(field, &QLineEdit::editingFinished, field, [field] { CalPointsOnExit(*field); });
            grid->addWidget(field, row++, column);
        }
    };
    using Place = LiveSettings::Place<QString>;
    // The highest range comes first, on the left. Names count from 1 and the arrays from 0, so
    // "Range1HiCurrent" edits high[0].
    for (int range = rangeCount; range >= 1; --range) {
        const QString name = QString("Range%1").arg(range);
        const auto index = std::size_t(range - 1);
        add(QString("Range %1").arg(range), name + "HiCurrent", name + "LowCurrent",
            std::pair<Place, Place>(
                [index](Settings &all) -> QString & { return all.calibration.high[index]; },
                [index](Settings &all) -> QString & { return all.calibration.low[index]; }));
    }
    add("Voltage", "VoltageHi", "VoltageLow",
        std::pair<Place, Place>([](Settings &all) -> QString & { return all.calibration.voltageHigh; },
                                [](Settings &all) -> QString & { return all.calibration.voltageLow; }));
    add("ECC/ELC", "EccElcHigh", "EccElcLow",
        std::pair<Place, Place>([](Settings &all) -> QString & { return all.calibration.eccElcHigh; },
                                [](Settings &all) -> QString & { return all.calibration.eccElcLow; }));
    return points;
}

QWidget *EquipmentTab::makePrompts()
{
    auto *prompts = new QWidget;
    auto *grid = new QGridLayout(prompts);
    grid->setContentsMargins({});
    grid->setVerticalSpacing(2);
    constexpr int columns = 3;
    // Each prompt is a pointer to its member, so one lambda serves them all. The index fills rows
    // of three: index 4 goes to row 1, column 1.
    for (int index = 0;
         const auto &[name, caption, prompt] :
         {std::tuple("ChangeType", "Cal. Type Change", &OperatorPrompts::typeChange),
          {"ChangeChannel", "Channel Change", &OperatorPrompts::channelChange},
          {"ChangeRange", "Range Change", &OperatorPrompts::rangeChange},
          {"ChangeMode", "Chan. Mode Change ", &OperatorPrompts::modeChange},
          {"ChangeMeterMode", "Meter Mode Change", &OperatorPrompts::meterModeChange},
          {"StartPrompt", "Start Calibration", &OperatorPrompts::calibrationStart},
          {"CurrentOnBox", "Current Now On", &OperatorPrompts::currentOn},
          {"cbCalBoxStartIndex", "Auto Start Index", &OperatorPrompts::autocalibratorStartIndex},
          {"cbCheckMtrPolarity", "Check Meter Polarity", &OperatorPrompts::meterPolarity},
          {"cbSetMeterLocal", "Set Meter to Local", &OperatorPrompts::meterToLocal},
          {"WarnDefaultsCheckBox", "Warn of Default Slopes", &OperatorPrompts::warnOfDefaults}}) {
        grid->addWidget(
            m_live.flag(name, caption, [prompt](Settings &all) -> bool & { return all.prompts.*prompt; }),
            index / columns, index % columns);
        ++index;
    }
    // Kept in the session and not in its settings, so it isn't bound by m_live: a change doesn't
    // mark the settings as changed, and showSettings() doesn't touch it.
    auto *control = widgets::choice("CurrCalModeComboBox", {"Const. Output", "Const. Current"});
    control->setCurrentIndex(session().currentCalControl == ControlType::ConstantCurrent);
    connect(control, &QComboBox::currentIndexChanged, this, [this](int index) {
        session().currentCalControl = index == 1 ? ControlType::ConstantCurrent : ControlType::ConstantOutput;
    });
    // The eleven prompts end at index 10, which is row 3, column 1, so row 3, column 2 is free. A
    // twelfth prompt would land in the same cell as this box.
    grid->addWidget(control, grid->rowCount() - 1, columns - 1); // beside the last prompt
    constexpr int mostRetries = 99, longestDelay = 100'000;
    auto *numbers = new widgets::Form;
    numbers->add("&Retries:", m_live.whole("seRetries", 0, mostRetries,
                                           [](Settings &all) -> int & { return all.prompts.retries; }));
    numbers->add(
        "&I Meas. Delay:",
        m_live.whole("MeasDlySpinEdit", session().tester.settings.SystemType == 3 ? shortestCurrentDelay : 0,
                     longestDelay, [](Settings &all) -> int & { return all.prompts.currentMeasureDelay; }),
        "ms");
    // Set before the box is made, which takes it as its first value. Building the tab therefore
    // discards any voltage delay the session held before. Like the control type, it is no part of
    // the settings.
    session().voltageMeasureDelay = usualVoltageDelay(session().tester);
    auto *voltageDelay = widgets::spinBox("VDelaySpinEdit", 0, longestDelay, session().voltageMeasureDelay);
    connect(voltageDelay, &QSpinBox::valueChanged, this,
            [this](int delay) { session().voltageMeasureDelay = delay; });
    numbers->add("&V Meas. Delay:", voltageDelay, "ms");
    QPushButton *save =
        widgets::button("SaveCalSettingsButton", "&Save Settings", [this] { Q_EMIT saveWanted(); });
    return widgets::row({prompts, widgets::column({numbers, save})});
}

void EquipmentTab::showSettings()
{
    // The controls signal their changes while being filled, but the value they store is then the
    // one just read, so this alone doesn't normally mark the settings as changed.
    m_live.show();
    m_meter->showSettings();
    m_equipment->showSettings();
}

void EquipmentTab::enter()
{
    m_meter->showSettings(); // the tab "Calibrate" changes some
    // Not forced, so a meter that is already open stays as it is.
    TMeterConnectForm::connectMeter(session(), this);
}

} // namespace

Tab *makeEquipmentTab(Session &session)
{
    return new EquipmentTab(session);
}

} // namespace calibration
