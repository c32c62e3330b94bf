/*
 * Shows a channel's specification in a grid and takes changes to it by typing or by questions that
 * a click on a field brings up. m_specs holds the numbers at full precision; showSpecs() writes it
 * to the widgets and typed() reads them back, taking from the numeric fields of the grid just
 * those the user has modified. Both ways of entry first merge pending edits with typed(), then
 * change m_specs, then call showSpecs(), so dependent limits follow at once. showChannel() loads a
 * channel and keeps a copy in m_ofChannel, against which isChanged() compares.
 */
#include "calibration/windows/channels/specpanel.h"

#include "calibration/core/auxiliary/neededinputs.h"
#include "calibration/core/settings/settings.h"
#include "calibration/windows/messages.h"
#include "metrology/temperaturesensor.h"
#include "platform/texts/numbers.h"
#include "records/devices/auxiliary.h"
#include "widgets/fields/controls.h"

#include <QBoxLayout>
#include <QGridLayout>
#include <QMouseEvent>

namespace calibration {
namespace {

using platform::formatGeneral, platform::formatMask;
using widgets::checkBox, widgets::label, widgets::spinBox, widgets::textField;

// Columns of the grid. Unit holds no widget; being 3, it serves as the column span of the two wide
// check boxes.
enum GridColumn { Caption, Discharge, Charge, Unit };

constexpr QStringView usualMask = u"0.0####";
constexpr int fieldWidth = 90;

QLineEdit *valueField(const QString &name, bool isReadOnly = false)
{
    QLineEdit *field = textField(name);
    field->setFixedWidth(fieldWidth);
    field->setReadOnly(isReadOnly);
    return field;
}

// A shown number counts as untouched, so typed() keeps the exact one in m_specs.
void showValue(QLineEdit &field, double value, QStringView mask = usualMask)
{
    field.setText(platform::shownNumber(mask, value));
    field.setModified(false);
}

// With the decimals that a range's maximum usually has.
QStringView maskOf(int range, bool charges, const Ranges &ranges)
{
    // Where ranges 2 and 3 both exist, range 1 has at least five decimals when charging and three
    // when discharging, and range 2 has four when charging. Without both of them, range 1 has five
    // either way.
    const bool hasAll = ranges[2] && ranges[3];
    if (range == 1 && (charges || !hasAll))
        return u"0.00000##";
    return range == 2 && charges && hasAll ? u"0.0000##" : u"0.000##";
}

double valueOr0(const QLineEdit &field)
{
    return numberIn(field.text()).value_or(0);
}

// What the user can read and copy from the field, as a number: 1.234567 is shown as 1.23457 and
// comes back as that. Compared with the exact value, the shown maximum itself could be refused.
double asShown(double value)
{
    return numberIn(platform::shownNumber(usualMask, value)).value_or(value);
}

// Of a limit that guards the cell; what is shown as the maximum may be typed.
double highestOf(double Specifications::Side::*limit, const Specifications::Side &side, double maxV)
{
    using Side = Specifications::Side;
    if (limit == &Side::Ilim)
        return asShown(side.Imax);
    // Either way of reading the maximum power is allowed: with 1.234567 A and 4.2 V the product
    // shows as 5.18518, while the two shown numbers give 5.185194, and the larger one counts.
    if (limit == &Side::Plim)
        return std::max(asShown(side.Imax * maxV), asShown(side.Imax) * asShown(maxV));
    return std::numeric_limits<double>::infinity();
}

} // namespace

// setUpTyping() walks m_rows and uses m_maxV, so it must run after the rows are made. The group
// from makeExternals() gets no place in this layout.
SpecPanel::SpecPanel(const Tester &tester) : QGroupBox("Channel Specification"), m_tester(tester)
{
    setObjectName("ChannelSpec");
    auto *content = new QGridLayout;
    content->addWidget(label("DischargeLabel", "Discharge"), 0, Discharge);
    content->addWidget(label("ChargeLabel", "Charge"), 0, Charge);
    makeVoltageRow(*content);
    makeRow(*content, "I Max, range 4 (A)", "R4IMax", &Side::Imax, [this] { askCurrents(); });
    for (int range = fullRange - 1; range >= 1; --range)
        makeRangeRow(*content, range);
    makeSafetyRows(*content);
    makeTemperatureRow(*content);
    makeOptions(*content);

    auto *all = new QVBoxLayout(this);
    all->addLayout(content);
    makeExternals();
    all->addStretch();
    setUpTyping();
}

void SpecPanel::makeSafetyRows(QGridLayout &grid)
{
    // Makes the handler for a limit with a discharge and a charge side. It copies its arguments,
    // since it is called after this function has returned. A refused discharge number leaves that
    // side alone, and the charge side is still asked for.
    const auto askSide = [this](double Side::*value, const std::array<QString, 4> &texts, bool isAbsolute) {
        return [=, this] {
            askPair(texts, [&](bool charges, double typed) {
                // GCC 12 stores into a copy when the choice and the member stand in one expression.
                Side &side = charges ? m_specs.chg : m_specs.dis;
                // A minus sign is dropped for currents and powers, so -5 becomes 5; the voltages
                // keep theirs.
                const double entered = isAbsolute ? std::abs(typed) : typed;
                if (entered > highestOf(value, side, m_specs.maxV))
                    return complain("Limit must not exceed Maximum.");
                side.*value = entered;
            });
        };
    };
    makeRow(grid, "I safe (A)", "R4ILim", &Side::Ilim,
            askSide(&Side::Ilim,
                    {"I Safe Discharge", "Enter brick rated Discharge current (Amps).", "I Safe Charge",
                     "Enter brick rated Charge current (Amps)."},
                    true));
    makeRow(grid, "P Bat safe (W)", "R4PBat", &Side::Plim,
            askSide(&Side::Plim,
                    {"P Bat Safe Discharge", "Enter maximum battery Discharge power (Watts).",
                     "P Bat Safe Charge", "Enter maximum battery Charge power (Watts)."},
                    true));
    makeRow(grid, "V safe (V)", "VSafe", &Side::Vsafe,
            askSide(&Side::Vsafe,
                    {"V Safe Discharge", "Enter brick rated Discharge voltage (Volts).", "V Safe Charge",
                     "Enter brick rated Charge voltage (Volts)."},
                    false));
    makeRow(grid, "P Ch safe (W)", "PChSafe", &Side::PmaxBr,
            askSide(&Side::PmaxBr,
                    {"P Chan Safe Discharge",
                     "Enter maximum channel Discharge power (Watts).  0 will deactivate this safety.",
                     "P Chan Safe Charge",
                     "Enter maximum channel Charge power (Watts).  0 will deactivate this safety."},
                    true));
    makeRow(grid, "PS V (V)", "PSV", &Side::Vps,
            askSide(&Side::Vps,
                    {"PS Voltage Discharge",
                     "Enter Discharge power supply voltage(Volts).  0 will deactivate this safety.",
                     "PS Voltage Charge",
                     "Enter Charge power supply voltage (Volts).  0 will deactivate this safety."},
                    false));
}

// The discharge side of both currents, and both sides of the battery power, refuse typing but
// still answer a click with their question.
void SpecPanel::setUpTyping()
{
    for (const Row &row : m_rows) {
        if (row.value == &Side::Imax || row.value == &Side::Ilim)
            row.dis->setReadOnly(true);
        if (row.value == &Side::Plim) {
            row.dis->setReadOnly(true);
            row.chg->setReadOnly(true);
        }
        if (row.value == &Side::Imax) {
            checkTyped(row.chg, [this](double amperes) -> Result<void> {
                // A new maximum resets the safe currents of both sides to their maxima, replacing
                // what was entered before, and derives the discharge power: 5 A discharge at 4.2 V
                // gives 21 W.
                typeCurrent(m_specs, true, amperes);
                m_specs.chg.Ilim = m_specs.chg.Imax;
                m_specs.dis.Ilim = m_specs.dis.Imax;
                m_specs.dis.Plim = m_specs.dis.Imax * std::max(m_specs.maxV, m_specs.minV);
                return {};
            });
        }
        if (row.value == &Side::Ilim) {
            checkTyped(row.chg, [this](double amperes) -> Result<void> {
                // The limit is lowered to the maximum and the entry still fails, so the user sees
                // the corrected number along with the message.
                if (amperes > m_specs.chg.Imax) {
                    m_specs.chg.Ilim = m_specs.chg.Imax;
                    return failure("Limit must not exceed Maximum.");
                }
                m_specs.chg.Ilim = m_specs.dis.Ilim = amperes;
                return {};
            });
        }
    }
    checkTyped(
        m_maxV,
        [this](double volts) -> Result<void> {
            if (volts < 0)
                return failure("Expected positive value for VMax Charge");
            // The new maximum is also the charge side's safe voltage, and with the charge current
            // it makes the charge power: 10 A at 5 V give 50 W.
            m_specs.maxV = m_specs.chg.Vsafe = volts;
            m_specs.chg.Plim = m_specs.chg.Imax * volts;
            return {};
        },
        "Invalid Value, try again");
}

// Kept out of m_rows, since minimum and maximum are members of the specification, not of its
// sides. showSpecs() and typed() handle the two by name.
void SpecPanel::makeVoltageRow(QGridLayout &grid)
{
    m_minV = valueField("VMinDisEdit");
    m_maxV = valueField("VMaxChgEdit");
    const int row = grid.rowCount();
    grid.addWidget(label("VLabel", "V Min, V Max (V)"), row, Caption);
    grid.addWidget(m_minV, row, Discharge);
    grid.addWidget(m_maxV, row, Charge);
    for (QLineEdit *field : {m_minV, m_maxV})
        askOnClick(field, [this] { askVoltages(); });
}

// The member pointer names the same value on both sides. Once in m_rows, a row is shown and read
// back without further code.
void SpecPanel::makeRow(QGridLayout &grid, const QString &caption, const QString &name, double Side::*value,
                        const std::function<void()> &asked)
{
    const Row fields{valueField(name + "DisEdit"), valueField(name + "ChgEdit"), value};
    const int row = grid.rowCount();
    grid.addWidget(label(name + "Label", caption), row, Caption);
    grid.addWidget(fields.dis, row, Discharge);
    grid.addWidget(fields.chg, row, Charge);
    askOnClick(fields.dis, asked);
    askOnClick(fields.chg, asked);
    m_rows.push_back(fields);
}

void SpecPanel::makeRangeRow(QGridLayout &grid, int range)
{
    const QString name = QString("R%1IMax").arg(range);
    QLabel *caption = label(name + "Label", QString("I Max, range %1 (A)").arg(range));
    QLineEdit *dis = m_disRanges[std::size_t(range)] = valueField(name + "DisEdit");
    QLineEdit *chg = m_chgRanges[std::size_t(range)] = valueField(name + "ChgEdit");
    const int row = grid.rowCount();
    grid.addWidget(caption, row, Caption);
    grid.addWidget(dis, row, Discharge);
    grid.addWidget(chg, row, Charge);
    // The charge field is the key by which showChannel() hides the whole row.
    m_rowOf[chg] = {caption, dis, chg};
    // Both directions keep the same ratio.
    checkTyped(chg, [this, range](double amperes) -> Result<void> {
        // The discharge maximum keeps the proportion: with 10 A discharge and 5 A charge at full
        // range, 1 A typed here sets 2 A there. A charge current of 0 allows no proportion, so the
        // range becomes 0 and the entry is refused.
        m_specs.chg.rangeMaxima[std::size_t(range)] = m_specs.chg.Imax != 0 ? amperes : 0;
        if (m_specs.chg.Imax == 0)
            return failure("Invalid value; try again");
        m_specs.dis.rangeMaxima[std::size_t(range)] = m_specs.dis.Imax * amperes / m_specs.chg.Imax;
        return {};
    });
    // Reached when the charge current is 0, because showSpecs() makes the field read-only
    // otherwise.
    checkTyped(dis, [this, range](double amperes) -> Result<void> {
        m_specs.dis.rangeMaxima[std::size_t(range)] = amperes;
        return {};
    });
}

void SpecPanel::makeTemperatureRow(QGridLayout &grid)
{
    m_tempInput = valueField("TempMaxChanEdit", true);
    m_tempLimit = valueField("TempMaxEdit", true);
    QLabel *caption = label("TempMaxLabel", "Temp safe (°C)");
    const int row = grid.rowCount();
    grid.addWidget(caption, row, Caption);
    grid.addWidget(m_tempInput, row, Discharge);
    grid.addWidget(m_tempLimit, row, Charge);
    m_rowOf[m_tempInput] = {caption, m_tempInput, m_tempLimit};
    for (QLineEdit *field : {m_tempInput, m_tempLimit})
        askOnClick(field, [this] { askTemperature(); });
}

void SpecPanel::makeOptions(QGridLayout &grid)
{
    const int row = grid.rowCount();
    QLabel *useful = label("R1UseLabel", "R1 Use %");
    // Index 0 is charge and 1 is discharge, as in the specification, although discharge stands
    // first in the grid.
    m_R1UsefulPct = {spinBox("R1UsefulPctChgSE", 0, 100, 100), spinBox("R1UsefulPctDisSE", 0, 100, 100)};
    grid.addWidget(useful, row, Caption);
    grid.addWidget(m_R1UsefulPct[1], row, Discharge);
    grid.addWidget(m_R1UsefulPct[0], row, Charge);
    m_rowOf[m_R1UsefulPct[0]] = {useful, m_R1UsefulPct[0], m_R1UsefulPct[1]};

    QLabel *delay = label("LowICtrlLabel", "Low current delay");
    m_lowCurrentDelay = spinBox("LowICtrlDlySpinEdit", 0, 255, 0);
    m_lowCurrentDelay->setToolTip("Zero --> low current control delay (in ticks). Special hardware. Please "
                                  "contact Trevik customer service.");
    grid.addWidget(delay, row + 1, Caption);
    grid.addWidget(m_lowCurrentDelay, row + 1, Discharge);
    m_rowOf[m_lowCurrentDelay] = {delay, m_lowCurrentDelay};

    m_includesSwitchTime = checkBox("IncludeSwitchTimeCB", "Include relay switch time in test time");
    m_isSlow = checkBox("SlowChCheck", "Slow channel");
    grid.addWidget(m_includesSwitchTime, row + 2, Caption, 1, Unit);
    grid.addWidget(m_isSlow, row + 3, Caption, 1, Unit);
}

void SpecPanel::makeExternals()
{
    auto *grid = new QGridLayout;
    grid->setContentsMargins({});
    for (int column = 1; const char *title : {"I Max (A)", "V Max (V)", "V Min (V)"})
        grid->addWidget(label({}, title), 0, column++);
    const auto add = [&](int row, const char *check, const char *caption, std::array<const char *, 3> names) {
        // Row 1 is ECC at index 0, row 2 is ELC at index 1; showExternals() and typed() rely on
        // this order and on current, maximum, minimum within it.
        External &external = m_externals[std::size_t(row - 1)];
        external.isUsed = checkBox(check, caption);
        grid->addWidget(external.isUsed, row, 0);
        for (std::size_t index = 0; index < names.size(); ++index) {
            external.fields[index] = valueField(names[index]);
            grid->addWidget(external.fields[index], row, int(index) + 1);
            // toggled comes with a change alone, so the state for an unchecked box has to be set
            // here.
            external.fields[index]->setEnabled(false);
            connect(external.isUsed, &QCheckBox::toggled, external.fields[index], &QWidget::setEnabled);
        }
    };
    add(1, "cbECC", "ECC", {"edEccCurrent", "edEccVmax", "edEccVmin"});
    add(2, "cbELC", "ELC", {"edElcCurrent", "edElcVMax", "edElcVmin"});
    m_usesEPC = checkBox("UseEPCCheckBox", "EPC");
    m_EPCmaintButton =
        widgets::button("EPCmaintButton", "EPC Maintenance", [this] { Q_EMIT EPCmaintenanceWanted(); });
    m_EPCmaintButton->hide();
    connect(m_usesEPC, &QCheckBox::toggled, m_EPCmaintButton, &QWidget::setVisible);
    grid->addWidget(m_usesEPC, 3, 0);
    grid->addWidget(m_EPCmaintButton, 3, 1, 1, 2);
    auto *content = new QWidget;
    content->setLayout(grid);
    m_externalGroup = widgets::group("ECC/ELC", content);
    m_externalGroup->setObjectName("EccElcSetGroup");
}

void SpecPanel::askOnClick(QLineEdit *field, const std::function<void()> &ask)
{
    m_questions[field] = ask;
    field->installEventFilter(this);
}

bool SpecPanel::eventFilter(QObject *watched, QEvent *event)
{
    const auto question = m_questions.find(watched);
    if (event->type() != QEvent::MouseButtonRelease || question == m_questions.end())
        return QGroupBox::eventFilter(watched, event);
    // Edits still pending in other fields are taken first, or showSpecs() would overwrite them. If
    // typed() refuses, they are dropped in favour of m_specs.
    m_specs = typed().value_or(m_specs);
    // A question changes m_specs directly, and one broken off midway keeps what was answered
    // before, so the fields are written in either case.
    question->second();
    showSpecs(m_specs);
    return true;
}

void SpecPanel::checkTyped(QLineEdit *field, const std::function<Result<void>(double)> &entered,
                           const char *refusal)
{
    connect(field, &QLineEdit::editingFinished, this, [this, field, entered, refusal] {
        // editingFinished also comes when the focus merely leaves, hence the check for a
        // modification.
        if (!field->isModified())
            return;
        field->setModified(false); // the message takes the focus, which finishes the editing again
        Result<void> taken = failure(refusal);
        if (const auto value = numberIn(field->text()); value && std::isfinite(*value)) {
            // This field is already marked as untouched, so typed() collects the other edits but
            // not this one. entered decides what it changes, and after a refusal showSpecs() puts
            // the value held in m_specs back.
            m_specs = typed().value_or(m_specs);
            taken = entered(*value);
            showSpecs(m_specs);
        } else {
            field->setText("0");
        }
        if (taken)
            return;
        field->setFocus(); // or what is typed next would be another limit
        field->selectAll();
        complain(taken.error());
    });
}

// Asks for discharge, then charge; texts holds a title and a prompt for each. An answer goes to
// take at once, so cancelling at the second question keeps the first number. An answer that is
// unreadable or not finite ends the questions.
void SpecPanel::askPair(const std::array<QString, 4> &texts, const std::function<void(bool, double)> &take)
{
    for (const bool charges : {false, true}) {
        const std::size_t first = charges ? 2 : 0;
        const QString answer = platform::askText(texts[first], texts[first + 1]).value_or(QString());
        if (answer.isEmpty())
            return;
        const auto value = numberIn(answer);
        if (!value || !std::isfinite(*value))
            return inform(answer + " is not a valid input value.");
        take(charges, *value);
    }
}

void SpecPanel::askCurrents()
{
    askPair({"I Max Discharge", "Enter hardware maximum Discharge current (Amps).", "I Max Charge",
             "Enter hardware maximum Charge current (Amps)."},
            [this](bool charges, double amperes) { typeCurrent(m_specs, charges, amperes); });
}

void SpecPanel::askVoltages()
{
    askPair({"V Min", "Enter hardware Minimum voltage (Volts).", "V Max",
             "Enter hardware Maximum voltage (Volts)."},
            [this](bool isMaximum, double volts) {
                if (!isMaximum)
                    return typeMinVoltage(m_specs, volts);
                for (const QString &note : typeMaxVoltage(m_specs, volts))
                    inform(note);
            });
}

// Needs m_specs.temperature to hold a value; showSpecs() hides the two fields that lead here when
// it doesn't.
void SpecPanel::askTemperature()
{
    constexpr double absoluteZero = -273.15, highest = 3276.7;
    const QString input =
        platform::askText("Temp Max AUX Chan",
                          "Enter auxilliary channel for temperature safety.  0 will deactivate "
                          "this safety.  See A Pos on the tab Auxiliary Inputs.")
            .value_or(QString());
    if (input.isEmpty())
        return;
    const auto number = platform::parseInt(input);
    // Inputs run from 1 to the number of boards times the inputs per board; 0 switches the safety
    // off, and without boards it is the one number accepted.
    if (!number || *number < 0 || *number > m_tester.settings.AddInputBrd * records::auxInputsPerBoard)
        return inform("Illegal entry");
    // Who records the input is looked up for a new, active one; keeping the present input or
    // choosing 0 needs no check.
    if (*number > 0 && *number != m_specs.temperature->input) {
        const auto assignedTo = channelsRecording(m_tester, *number);
        if (!assignedTo)
            return complain(assignedTo.error());
        if (!metrology::mayWatch(*number, m_tester.shownNumber(m_specs.channel), *assignedTo))
            return;
    }
    // Stored before the limit is asked for, so leaving the second question empty keeps the new
    // input with the former limit.
    m_specs.temperature->input = *number;
    const QString limit =
        platform::askText("Temp Max", "Enter max temperature (deg C) for Aux channel.").value_or(QString());
    if (limit.isEmpty())
        return;
    const auto celsius = numberIn(limit);
    if (!celsius)
        return inform(limit + " is not a valid input value.");
    // Written as a negation so that NaN, which fails both comparisons, is refused too.
    if (!(*celsius >= absoluteZero && *celsius <= highest))
        return inform("Illegal entry");
    m_specs.temperature->limit = *celsius;
}

void SpecPanel::showChannel(int channel)
{
    // Set before showSpecs(), whose masks depend on m_ranges.
    m_ranges = shownRanges(m_tester.settings.SystemType, m_tester.boardTypeOf(channel));
    for (int range = 1; range < fullRange; ++range) {
        for (QWidget *widget : m_rowOf[m_chgRanges[std::size_t(range)]])
            widget->setVisible(m_ranges[std::size_t(range)]);
    }
    showSpecs(specificationsOf(m_tester, channel));
    // The reference is read back from the widgets, not taken from the record. What they can't
    // hold, such as a percentage above 100 or the later decimals of an external's current, would
    // otherwise count as a change.
    m_ofChannel = typed().value_or(m_specs);
}

bool SpecPanel::isChanged() const
{
    const auto present = typed();
    return !present || *present != m_ofChannel;
}

void SpecPanel::showSpecs(const Specifications &specs)
{
    m_specs = specs;
    showValue(*m_minV, specs.minV);
    showValue(*m_maxV, specs.maxV);
    for (const Row &row : m_rows) {
        showValue(*row.dis, specs.dis.*row.value);
        showValue(*row.chg, specs.chg.*row.value);
    }
    for (int range = 1; range < fullRange; ++range) {
        const auto index = std::size_t(range);
        showValue(*m_disRanges[index], specs.dis.rangeMaxima[index], maskOf(range, false, m_ranges));
        showValue(*m_chgRanges[index], specs.chg.rangeMaxima[index], maskOf(range, true, m_ranges));
        // While there is a charge current, the discharge ranges follow from the charge ones and
        // are closed to typing. The focus then comes by a click alone.
        m_disRanges[index]->setReadOnly(specs.chg.Imax != 0);
        m_disRanges[index]->setFocusPolicy(specs.chg.Imax != 0 ? Qt::ClickFocus : Qt::StrongFocus);
    }
    // An absent part of the specification hides its row, and typed() leaves it absent.
    const auto showRow = [this](QWidget *first, bool isShown) {
        for (QWidget *widget : m_rowOf[first])
            widget->setVisible(isShown);
    };
    showRow(m_tempInput, specs.temperature.has_value());
    if (specs.temperature) {
        const bool isOn = specs.temperature->input > 0;
        m_tempInput->setText(isOn ? QString("AUX ch %1").arg(specs.temperature->input) : "Disabled");
        m_tempLimit->setText(isOn ? platform::localized(formatGeneral(specs.temperature->limit)) : "0");
    }
    showRow(m_R1UsefulPct[0], specs.R1UsefulPct.has_value());
    for (std::size_t side = 0; specs.R1UsefulPct && side < m_R1UsefulPct.size(); ++side)
        m_R1UsefulPct[side]->setValue((*specs.R1UsefulPct)[side]);
    showRow(m_lowCurrentDelay, specs.LowCurrentCtrlDelay.has_value());
    m_lowCurrentDelay->setValue(specs.LowCurrentCtrlDelay.value_or(0));
    m_includesSwitchTime->setVisible(specs.includesSwitchTime.has_value());
    m_includesSwitchTime->setChecked(specs.includesSwitchTime.value_or(false));
    m_isSlow->setChecked(specs.isSlow);
    m_externalGroup->setVisible(specs.externals.has_value());
    if (specs.externals)
        showExternals(*specs.externals);
}

void SpecPanel::showExternals(const Specifications::Externals &externals)
{
    const Specifications::External *values[] = {&externals.ECC, &externals.ELC};
    for (std::size_t index = 0; index < m_externals.size(); ++index) {
        const External &shown = m_externals[index];
        const Specifications::External &value = *values[index];
        shown.isUsed->setChecked(value.isUsed);
        const double numbers[] = {value.current, value.maxV, value.minV};
        // An external that isn't used has blank fields, which typed() reads as 0.
        for (std::size_t field = 0; field < shown.fields.size(); ++field)
            shown.fields[field]->setText(value.isUsed ? platform::shownNumber(u"0.00##", numbers[field])
                                                      : QString());
    }
    m_usesEPC->setChecked(externals.usesEPC);
}

Result<Specifications> SpecPanel::typed() const
{
    // Starts from m_specs, so whatever has no field or was not modified passes through unchanged.
    Specifications specs = m_specs;
    QString wrong;
    const auto read = [&](const QLineEdit &field, double &value) {
        // An untouched field shows fewer digits than its value has.
        if (!field.isModified())
            return;
        if (const auto number = numberIn(field.text()); number && std::isfinite(*number))
            value = *number;
        else
            wrong = field.text();
    };
    read(*m_minV, specs.minV);
    read(*m_maxV, specs.maxV);
    for (const Row &row : m_rows) {
        read(*row.dis, specs.dis.*row.value);
        read(*row.chg, specs.chg.*row.value);
    }
    // Tested for null, not for empty, so a field that was emptied by hand is refused as well.
    if (!wrong.isNull())
        return failure(wrong + " is not a valid input value.");
    for (std::size_t range = 1; range < m_chgRanges.size(); ++range) {
        read(*m_disRanges[range], specs.dis.rangeMaxima[range]);
        read(*m_chgRanges[range], specs.chg.rangeMaxima[range]);
    }
    if (specs.R1UsefulPct)
        specs.R1UsefulPct = {m_R1UsefulPct[0]->value(), m_R1UsefulPct[1]->value()};
    if (specs.LowCurrentCtrlDelay)
        specs.LowCurrentCtrlDelay = m_lowCurrentDelay->value();
    if (specs.includesSwitchTime)
        specs.includesSwitchTime = m_includesSwitchTime->isChecked();
    specs.isSlow = m_isSlow->isChecked();
    if (specs.externals) {
        // Read whether modified or not, so these numbers carry the precision of their mask, and an
        // unreadable text becomes 0.
        const auto external = [](const External &shown) {
            return Specifications::External{shown.isUsed->isChecked(), valueOr0(*shown.fields[0]),
                                            valueOr0(*shown.fields[1]), valueOr0(*shown.fields[2])};
        };
        specs.externals = {external(m_externals[0]), external(m_externals[1]), m_usesEPC->isChecked()};
    }
    return specs;
}

} // namespace calibration
