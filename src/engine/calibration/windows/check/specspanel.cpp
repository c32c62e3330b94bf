/*
 * Shows the specifications of a channel and takes the operator's edits without touching the
 * records. ShowChannelSpecs() fills the fields and sets the baseline that isChanged() compares
 * with. An edited limit is checked when its field is left, and checkTypedLimits() goes over the
 * limits again before the form has enterInto() write them to a record. The modified marks of the
 * fields carry the state: they tell typed text from shown text, and Qt's setText() clears them, so
 * the order of reading, setting and marking matters.
 */
#include "engine/calibration/windows/check/specspanel.h"

#include "engine/base/state/shared.h"
#include "engine/calibration/check/livevalues.h"
#include "engine/calibration/windows/check/auxquestions.h"
#include "engine/link/readings/auxvalues.h"
#include "engine/link/wire/boardtable.h"
#include "platform/files/inifile.h"
#include "platform/messages.h"
#include "platform/texts/numbers.h"
#include "records/channel.h"
#include "records/system.h"

#include <QGridLayout>
#include <QPointer>

namespace engine::calibration {
namespace {

using namespace widgets;
using base::shared;
using records::CdParm;

constexpr int valueWidth = 10;
constexpr double tenths = 10;

bool hasAuxBoards()
{
    return base::settings().Auxiliary_Input_Boards != 0;
}

void showAll(const QWidgetList &controls, bool visible)
{
    for (QWidget *control : controls)
        control->setVisible(visible);
}

// The field can't be typed in; its text changes through the question that a click asks.
Field *askingField(const QString &name, const QString &hint, std::function<void()> ask)
{
    auto *field = new Field(name, valueWidth);
    field->setReadOnly(true);
    field->setToolTip(hint);
    field->clicked = std::move(ask);
    return field;
}

// For the operator, as if it were typed.
void enter(Field &field, const QString &text)
{
    // This is worked out before setText(), which clears the mark. A field that was already edited
    // stays marked even if the same text is entered again.
    const bool isChanged = field.isModified() || field.text() != text;
    field.setText(text);
    field.setModified(isChanged);
}

} // namespace

SpecsPanel::SpecsPanel(QWidget *buttons)
{
    auto *layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    layout->addWidget(group("Channel Specifications", column({specGrid(), options(), buttons})));
    layout->addWidget(monitoring());
    layout->addStretch();
}

QWidget *SpecsPanel::specGrid()
{
    auto *grid = new QWidget;
    m_grid = new QGridLayout(grid);
    m_grid->setContentsMargins({});
    addRow("I (A)", label("ChgLabel", "Chg"), label("DisLabel", "Dis"));
    // Counting down puts the full range on top. The widgets of the lower ranges are kept in
    // m_rangeRows so that showRanges() can hide them; range 1 is at index 0.
    for (int range = metrology::fullRange; range >= 1; --range) {
        m_fullScales[range - 1] =
            addDisplays(QString("Range %1").arg(range), QString("R%1IMax").arg(range),
                        range < metrology::fullRange ? &m_rangeRows[range - 1] : nullptr);
    }
    m_usefulPercents = {spinBox("R1UsefulPctChgSE", 0, 100, 0), spinBox("R1UsefulPctDisSE", 0, 100, 0)};
    m_usefulRow = addRow("R1 Use %", m_usefulPercents[0], m_usefulPercents[1]);
    m_voltages = {display("VMaxChgEdit", valueWidth), display("VMinDisEdit", valueWidth)};
    addRow("Vmax / Vmin", m_voltages[0], m_voltages[1]);
    addLimits("Vsafe", "VSafe", &CdParm::Vsafe);
    addLimits("Isafe", "R4ILim", &CdParm::Ilim);
    addLimits("PBat safe", "R4PBat", &CdParm::Plim);

    // Both rows are collected in one list because they are shown or hidden together.
    QWidgetList brickRows;
    m_supplies = addDisplays("PS V", "PSV", &brickRows);
    m_bridgePowers = addDisplays("P Ch safe", "PChSafe", &brickRows);
    showAll(brickRows, base::settings().BrickPowerSafetyActive);
    m_temperatureInput = askingField("TempMaxChanEdit", "Aux Channel", [this] { askTemperatureSafety(); });
    m_maxTemperature =
        askingField("TempMaxEdit", "Channel Max Temp (deg C)", [this] { askTemperatureSafety(); });
    showAll(addRow("Temp MAX", m_temperatureInput, m_maxTemperature), hasAuxBoards());
    return grid;
}

QWidgetList SpecsPanel::addRow(const QString &caption, QWidget *charge, QWidget *discharge)
{
    const QWidgetList cells{label(charge->objectName() + "Label", caption), charge, discharge};
    const int row = m_grid->rowCount();
    for (int column = 0; column < cells.size(); ++column)
        m_grid->addWidget(cells[column], row, column);
    return cells;
}

SpecsPanel::Pair SpecsPanel::addDisplays(const QString &caption, const QString &name, QWidgetList *wholeRow)
{
    const Pair fields{display(name + "ChgEdit", valueWidth), display(name + "DisEdit", valueWidth)};
    const QWidgetList cells = addRow(caption, fields[0], fields[1]);
    if (wholeRow)
        *wholeRow += cells;
    return fields;
}

void SpecsPanel::addLimits(const QString &caption, const QString &name, float CdParm::*field)
{
    const std::array<LimitField, 2> pair{
        {{{field, Direction::Charge}, new Field(name + "ChgEdit", valueWidth)},
         {{field, Direction::Discharge}, new Field(name + "DisEdit", valueWidth)}}};
    addRow(caption, pair[0].field, pair[1].field);
    for (const LimitField &entry : pair) {
        m_limits.push_back(entry);
        // The handler holds a copy of the entry, since the array it comes from ends with this
        // function. Return runs the same check as leaving the field.
        entry.field->left = [this, entry] { check(entry); };
        connect(entry.field, &QLineEdit::returnPressed, this, entry.field->left);
    }
}

QWidget *SpecsPanel::options()
{
    m_options = new Form;
    m_controlDelay = m_options->add("Zero --> low current control delay (in tics)",
                                    spinBox("LowICtrlDlySpinEdit", 0, 255, 0));
    m_controlDelay->setToolTip("Zero --> low current control delay (in ticks). Special hardware. Please "
                               "contact Trevik customer service.");
    m_switchTime =
        m_options->add({}, checkBox("IncludeSwitchTimeCB", "Include relay switch time in test time"));
    m_slowChannel = m_options->add({}, checkBox("SlowChCheck", "Slow chan (ACI)"));
    m_ignoreSafeties = m_options->add({}, checkBox("IgnoreSafetyCheck", "Ignore Safeties"));
    // These two boxes only show what is stored; the operator can't change them here.
    m_switchTime->setEnabled(false);
    m_slowChannel->setEnabled(false);
    return m_options;
}

QWidget *SpecsPanel::monitoring()
{
    m_monitoredInput = askingField("GlobalChanEdit", {}, [this] { askMonitoredInput(); });
    m_monitoredValue = display("GlobalValEdit", valueWidth, "0");
    QWidget *box =
        group("Global AUX monitoring", row({label("GlobalChanLabel", "AUX position"), m_monitoredInput,
                                            label("GlobalValLabel", "Value"), m_monitoredValue}));
    if (!hasAuxBoards())
        box->hide();
    return box;
}

void SpecsPanel::ShowChannelSpecs(int channel)
{
    m_channel = channel;
    const CdParm &chg = shared().chParms[channel].chg;
    // The file is read each time a channel is shown, so a changed option takes effect without a
    // restart. If it can't be loaded, an empty one gives the defaults, which hide both options.
    const auto ini = platform::IniFile::load(base::systemFile(u"System.ini")).value_or(platform::IniFile());
    m_options->setRowVisible(m_controlDelay,
                             ini.readInt(u"Misc_Options", u"AllowLowCurrentCtrlDelay", 0) >= 1);
    m_controlDelay->setValue(chg.LowCurrentCtrlDelay);
    m_switchTime->setVisible(ini.readBool(u"Misc_Options", u"AllowIncludeSwitchTime", false));
    m_switchTime->setChecked(chg.Add_Relay_Cycle_Time != 0);
    m_slowChannel->setChecked(shared().extParams[channel].SlowChannel);
    for (const LimitField &entry : m_limits)
        entry.field->setModified(false);
    // The marks had to be cleared first, because ShowSpecEdits() skips modified limits and would
    // leave the edits of the previous channel standing.
    ShowSpecEdits();
    showRanges();
    showAuxInputs();
    // Taken last, when the spin boxes hold the values of this channel.
    m_shownValues = spunValues();
}

// Spin boxes have no modified mark as the text fields do, so isChanged() compares their values
// with those that were shown.
std::array<int, 3> SpecsPanel::spunValues() const
{
    return {m_usefulPercents[0]->value(), m_usefulPercents[1]->value(), m_controlDelay->value()};
}

bool SpecsPanel::isChanged() const
{
    return std::ranges::any_of(m_limits, [](const LimitField &entry) { return entry.field->isModified(); })
           || m_temperatureInput->isModified() || m_maxTemperature->isModified()
           || m_monitoredInput->isModified() || spunValues() != m_shownValues;
}

// The form calls this after checking a set value as well, when typed limits must survive; only
// unmodified fields are refreshed.
void SpecsPanel::ShowSpecEdits()
{
    const records::TVBChParm &parameters = shared().chParms[m_channel];
    const auto show = [](const Pair &fields, float charge, float discharge) {
        fields[0]->setText(specText(charge));
        fields[1]->setText(specText(discharge));
    };
    show(m_fullScales.back(), parameters.chg.Imax, parameters.dis.Imax);
    show(m_voltages, parameters.maxV, parameters.minV);
    show(m_supplies, parameters.chg.Vps, parameters.dis.Vps);
    show(m_bridgePowers, parameters.chg.PmaxBr, parameters.dis.PmaxBr);
    for (const auto &[limit, field] : m_limits) {
        if (!field->isModified())
            field->setText(specText(limit.of(parameters)));
    }
}

void SpecsPanel::showRanges()
{
    const std::vector<int> offered = lowerRangesOf(m_channel);
    for (int range = 1; range < metrology::fullRange; ++range) {
        showAll(m_rangeRows[range - 1], std::ranges::count(offered, range) > 0);
        const auto [charge, discharge] = fullScaleTexts(m_channel, range);
        m_fullScales[range - 1][0]->setText(charge);
        m_fullScales[range - 1][1]->setText(discharge);
    }
    // enterInto() looks at whether this row is hidden, so its visibility also decides whether the
    // percentages are written.
    showAll(m_usefulRow, link::isHighPowerSystem() && std::ranges::count(offered, 1) > 0);
    m_usefulPercents[0]->setValue(shared().chParms[m_channel].chg.R1UsefulPct);
    m_usefulPercents[1]->setValue(shared().chParms[m_channel].dis.R1UsefulPct);
}

void SpecsPanel::showAuxInputs()
{
    const records::TVBChParm &parameters = shared().chParms[m_channel];
    m_temperatureInput->setText(auxText(parameters.chg.TempMaxChanTemp));
    // The field of the same name means two things: under `chg` it is the input, under `dis` the
    // maximum in tenths of a degree. A stored 455 is shown as 45.5.
    m_maxTemperature->setText(parameters.chg.TempMaxChanTemp > 0
                                  ? platform::formatGeneral(parameters.dis.TempMaxChanTemp / tenths)
                                  : "0");
    m_monitoredInput->setText(auxText(parameters.chg.GlobalAuxMonChan));
}

void SpecsPanel::showMonitoredValue()
{
    const int input = shared().chParms[m_channel].chg.GlobalAuxMonChan;
    // Inputs count from 1 in the record and from 0 in AuxInputValue(), so input 3 is read as 2.
    // The test keeps 0 and numbers beyond the highest input from being read.
    const bool isMonitored = input > 0 && input <= highestAuxNumber();
    m_monitoredValue->setText(isMonitored ? platform::formatMask(u"###0.####", link::AuxInputValue(input - 1))
                                          : "0");
}

void SpecsPanel::ApplyEditPermission(bool granted)
{
    m_ignoreSafeties->setEnabled(granted);
    // Losing the permission unticks the box; gaining it doesn't tick it.
    m_ignoreSafeties->setChecked(granted && ignoresSafeties());
    m_controlDelay->setEnabled(granted);
}

bool SpecsPanel::check(const LimitField &entry)
{
    // Must be read before setText() clears the mark.
    const bool wasTyped = entry.field->isModified();
    const QString stored = specText(entry.limit.of(shared().chParms[m_channel]));
    const Result<double> value = checkLimit(m_channel, entry.limit, entry.field->text());
    entry.field->setText(value ? platform::formatGeneral(*value) : stored);
    // A limit counts as edited only if it would look different from the stored one. A typed "5.0"
    // for a stored 5 is no edit if both are shown as "5".
    entry.field->setModified(wasTyped && value && specText(*value) != stored);
    if (!value && wasTyped) { // or what is typed next would be another limit
        entry.field->setFocus();
        entry.field->selectAll();
    }
    if (!value)
        platform::notify({.text = value.error(), .severity = platform::Severity::Error});
    return value.has_value();
}

bool SpecsPanel::checkTypedLimits()
{
    // A limit that was never typed is checked too: a test behind a voltage divider may have ended since it
    // was shown.
    return std::ranges::all_of(m_limits, [this](const LimitField &entry) {
        // Text that still matches the record passes at once. all_of stops at the first refused
        // limit, so the operator gets one message at a time.
        return entry.field->text() == specText(entry.limit.of(shared().chParms[m_channel])) || check(entry);
    });
}

void SpecsPanel::askTemperatureSafety()
{
    const QPointer stillThere(this);
    const TemperatureAnswers answers =
        askForTemperatureSafety(m_channel, auxNumberIn(m_temperatureInput->text()));
    // The panel may have been destroyed while the questions were open. The two answers count
    // separately: a valid input is entered even if no maximum was given.
    if (stillThere && answers.input)
        enter(*m_temperatureInput, auxText(*answers.input));
    if (stillThere && answers.maximum)
        enter(*m_maxTemperature, *answers.maximum);
}

void SpecsPanel::askMonitoredInput()
{
    const QPointer stillThere(this);
    if (const std::optional<int> input = askForMonitoredInput(); input && stillThere)
        enter(*m_monitoredInput, auxText(*input));
}

// Writes the edits into the given record, which the caller supplies, and leaves the fields as they
// are. Values whose controls are hidden keep what the record holds.
void SpecsPanel::enterInto(records::TVBChParm &channel) const
{
    for (const auto &[limit, field] : m_limits) {
        const float present = limit.of(channel); // with more digits than are shown
        // Only a limit whose shown text differs is written, so one that wasn't edited doesn't lose
        // digits by a detour over its text. Text that is no number leaves the present limit.
        if (field->text() != specText(present))
            limit.set(channel, typedNumber(field->text()).value_or(present));
    }
    if (hasAuxBoards()) {
        channel.chg.TempMaxChanTemp = auxNumberIn(m_temperatureInput->text());
        // Degrees become tenths: 45.5 is stored as 455. A missing number, or one that doesn't fit
        // a qint16, is stored as 0.
        channel.dis.TempMaxChanTemp =
            platform::roundTo<qint16>(typedNumber(m_maxTemperature->text()).value_or(0) * tenths).value_or(0);
        channel.chg.GlobalAuxMonChan = auxNumberIn(m_monitoredInput->text());
    }
    // isHidden() tells whether the control itself was hidden. isVisible() would also be false
    // whenever the whole window isn't shown, and the edits would be lost.
    if (!m_usefulPercents[0]->isHidden()) {
        channel.chg.R1UsefulPct = quint8(m_usefulPercents[0]->value());
        channel.dis.R1UsefulPct = quint8(m_usefulPercents[1]->value());
    }
    // The spin box ends at 255, so the value fits a quint8.
    if (!m_controlDelay->isHidden())
        channel.chg.LowCurrentCtrlDelay = quint8(m_controlDelay->value());
}

} // namespace engine::calibration
