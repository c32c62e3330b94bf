/*
 * Shows a channel's live readings, calibrated values and external limits in three groups stacked
 * in one column. The constructor creates the fields and check boxes and hands them to the group
 * layouts; after that the three show methods each overwrite their own part from what the caller
 * passes in. They keep none of it, depend on no order among themselves, and the operator cannot
 * edit what they show.
 */
#include "engine/calibration/windows/check/valuespanel.h"

#include "engine/calibration/channel/boardkinds.h"
#include "metrology/twopoint.h"
#include "platform/texts/numbers.h"
#include "widgets/fields/controls.h"

#include <QGridLayout>

namespace engine::calibration {
namespace {

using namespace widgets;

constexpr int lineWidth = 20, valueWidth = 7;

// Disabled, so that only code changes the tick. The caption also makes the object name: "EPC"
// gives "EPCCheckBox".
QCheckBox *mark(const QString &caption)
{
    QCheckBox *box = checkBox(caption + "CheckBox", caption);
    box->setEnabled(false);
    return box;
}

} // namespace

ValuesPanel::External::External(const QString &name)
    : present(mark(name)),
      maxCurrent(display(name + "MaxIEdit", valueWidth)),
      maxVoltage(display(name + "MaxVEdit", valueWidth)),
      minVoltage(display(name + "MinVEdit", valueWidth))
{}

// An absent control gets empty fields instead of its numbers, so limits left in the record are not
// taken for real ones.
void ValuesPanel::External::show(bool isPresent, float amperes, float highVolts, float lowVolts) const
{
    present->setChecked(isPresent);
    // The first element is written out as a std::pair because the list's type is deduced from it;
    // the braces after it rely on that.
    for (const auto &[field, value] :
         {std::pair(maxCurrent, amperes), {maxVoltage, highVolts}, {minVoltage, lowVolts}})
        field->setText(isPresent ? platform::formatMask(u"0.00##", value) : QString());
}

ValuesPanel::ValuesPanel()
    : m_control(display("ControlValueEdit", lineWidth, "Control: ")),
      m_Iout(display("IOutEdit", lineWidth)),
      m_Iin(display("IinEdit", lineWidth)),
      m_Vin(display("VinEdit", lineWidth)),
      m_current(display("CalIinEdit", lineWidth)),
      m_voltage(display("CalVinEdit", lineWidth)),
      m_power(display("CalPowerEdit", lineWidth)),
      m_resistance(display("CalResisEdit", lineWidth)),
      m_bridgePower(display("CalBrPowerEdit", lineWidth)),
      m_EPC(mark("EPC"))
{
    auto *layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    layout->addWidget(group("Actual Values", column({m_control, m_Iout, m_Iin, m_Vin})));
    layout->addWidget(
        group("Calibrated Values", column({m_current, m_voltage, m_power, m_resistance, m_bridgePower})));
    layout->addWidget(group("ECC-ELC", externalGrid()));
    // Takes up the spare height, so the groups stay together at the top.
    layout->addStretch();
}

QWidget *ValuesPanel::externalGrid()
{
    // Each inner array is one grid row. The check boxes serve as column heads, with EPC above the
    // captions, so rows[1][2], the ELC current, lands in row 1, column 2.
    const std::array<std::array<QWidget *, 3>, 4> rows{
        {{m_EPC, m_ECC.present, m_ELC.present},
         {label("MaxILabel", "Imax"), m_ECC.maxCurrent, m_ELC.maxCurrent},
         {label("MaxVLabel", "Vmax"), m_ECC.maxVoltage, m_ELC.maxVoltage},
         {label("MinVLabel", "Vmin"), m_ECC.minVoltage, m_ELC.minVoltage}}};
    auto *grid = new QWidget;
    auto *layout = new QGridLayout(grid);
    layout->setContentsMargins({});
    for (int row = 0; row < std::ssize(rows); ++row) {
        for (int column = 0; column < std::ssize(rows[row]); ++column)
            layout->addWidget(rows[row][column], row, column);
    }
    return grid;
}

void ValuesPanel::showControlWord(qint64 word)
{
    // Clamped before it is narrowed, since a bare cast would wrap: -1 would become 65535 and look
    // like a full word, whereas here it becomes 0.
    m_control->setText("Control: " + hexWord(quint16(std::clamp(double(word), 0.0, metrology::fullWord))));
}

void ValuesPanel::showValues(const LiveValues &values)
{
    m_Iout->setText(values.Iout);
    m_Iin->setText(values.Iin);
    m_Vin->setText(values.Vin);
    m_current->setText(values.current);
    m_voltage->setText(values.voltage);
    m_power->setText(values.power);
    m_resistance->setText(values.resistance);
    m_bridgePower->setText(values.bridgePower);
    using enum Quantity;
    // All four are repainted on each call, so a mark from the previous call cannot linger. With
    // Power as the culprit, m_power turns black on red and the other three take the palette of
    // m_resistance, which is never marked and so serves as the normal look. A culprit outside this
    // list marks nothing.
    for (const auto &[quantity, field] : {std::pair(Current, m_current),
                                          {Voltage, m_voltage},
                                          {Power, m_power},
                                          {BridgePower, m_bridgePower}}) {
        if (values.culprit == quantity)
            setColors(*field, Qt::black, Qt::red);
        else
            field->setPalette(m_resistance->palette());
    }
}

void ValuesPanel::showExternalControls(const records::TVBExtParam &ext)
{
    // Tests the lowest bit alone: Flags of 3 tick the box, Flags of 2 clear it.
    constexpr quint16 pulseCounterFlag = 1;
    m_ECC.show(hasExternal(ext, HasECC), ext.ECCmax, ext.ECCmaxV, ext.ECCminV);
    m_ELC.show(hasExternal(ext, HasELC), ext.ELCmax, ext.ELCmaxV, ext.ELCminV);
    m_EPC->setChecked(ext.Flags & pulseCounterFlag);
}

} // namespace engine::calibration
