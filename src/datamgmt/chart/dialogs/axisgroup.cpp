#include "datamgmt/chart/dialogs/axisgroup.h"

#include "datamgmt/chart/dialogs/styleforms.h"
#include "datamgmt/frame/boxes.h"
#include "platform/texts/numbers.h"
#include "widgets/fields/controls.h"
#include "widgets/fields/form.h"

#include <QEvent>
#include <QVBoxLayout>

namespace datamgmt {

using namespace widgets;

AxisGroup::AxisGroup(const QString &prefix, const QString &title, const ChartKind &kind, TAxisSettings &axis)
    : QGroupBox(title),
      m_prefix(prefix),
      m_isX(prefix == u"X"),
      m_isTimeChart(kind.type == PlotType::Time),
      m_axis(axis),
      m_quantity(makeQuantities(m_isX ? kind.XDataNames : kind.YDataNames)),
      m_min(makeLimit("Min", axis.Min, axis.MinAuto)),
      m_max(makeLimit("Max", axis.Max, axis.MaxAuto)),
      m_log(checkBox(prefix + "LogCheckBox", "Log axis", axis.LogAxis)),
      m_voltage(checkBox("V" + prefix.mid(1) + "LevelCheck", {}, axis.VLevelAct))
{
    auto *limits = new Form;
    limits->add("Minimum", row({m_min.edit, m_min.isAuto}));
    limits->add("Maximum", row({m_max.edit, m_max.isAuto}));
    m_limits = limits;

    auto *layout = new QVBoxLayout(this);
    layout->addWidget(m_quantity);
    layout->addWidget(m_limits);
    layout->addWidget(row(
        {button(prefix + "FontButton", "Font", [this] { runForm<FontForm>(m_axis.Font, window()); }),
         button(prefix + "GridButton", "Grid",
                [this] { runForm<TGridStyleForm>(m_axis.GridStyle, window()); }),
         button(prefix + "FormatButton", "Format", [this] { runForm<TAxisFormatForm>(m_axis, window()); })}));
    layout->addWidget(row({m_log, m_voltage, stretch}));
    layout->addStretch();

    // The axes of a time chart are linear.
    m_log->setHidden(m_isTimeChart);
    m_voltage->hide();
    showVoltage();
    connect(m_quantity, &QComboBox::currentTextChanged, this, &AxisGroup::quantityChanged);
    connect(m_voltage, &QCheckBox::clicked, this, &AxisGroup::askVoltage);
    if (m_isX && kind.type == PlotType::Impedance)
        connect(m_quantity, &QComboBox::currentTextChanged, m_log,
                [this](const QString &chosen) { m_log->setChecked(chosen.startsWith(u"Frequency/")); });
}

QComboBox *AxisGroup::makeQuantities(const QStringList &names)
{
    QComboBox *made = choice(m_prefix + "ComboBox", {}, -1);
    for (int index = 0; index < names.size(); ++index)
        made->addItem(names[index], index);
    if (m_isTimeChart) {
        made->model()->sort(0);
        if (!m_isX) {
            // So that a double click reaches it.
            made->setEditable(true);
            made->lineEdit()->setReadOnly(true);
            made->lineEdit()->installEventFilter(this);
        }
    }
    made->setCurrentIndex(made->findData(m_axis.Data));
    return made;
}

AxisGroup::Limit AxisGroup::makeLimit(const QString &name, double value, bool isAuto)
{
    const Limit made{new NumberField(m_prefix + name + "Edit", {}, value),
                     checkBox(m_prefix + name + "AutoCheckBox", m_isX ? "Auto range" : "Auto", isAuto)};
    connect(made.edit, &QLineEdit::textEdited, made.isAuto, [made] { made.isAuto->setChecked(false); });
    connect(made.isAuto, &QCheckBox::clicked, made.edit, [made](bool isOn) {
        if (isOn)
            made.edit->setValue(0);
    });
    return made;
}

QString AxisGroup::quantity() const
{
    return m_quantity->currentText();
}

void AxisGroup::followX(const QString &XQuantity)
{
    static const QStringList capacities{"Capacity/Ah", "Capacity/mAh", "Capacity/C"};
    const bool hasLevel = m_isTimeChart && XQuantity == u"P-Cycle" && capacities.contains(quantity());
    m_voltage->setVisible(hasLevel);
    if (!hasLevel)
        m_voltage->setChecked(false);
    showVoltage();
}

void AxisGroup::askVoltage(bool isOn)
{
    if (isOn) {
        const QString axis = title().left(1).toLower() + title().mid(1);
        const auto text = platform::askText("Voltage level on " + axis, "Enter the voltage");
        const std::optional<double> volts = typedNumber(text.value_or(QString()));
        m_voltage->setChecked(volts.has_value());
        m_axis.VLevel = volts.value_or(m_axis.VLevel);
        if (text && !volts)
            tell(QString("\"%1\" is not a valid number.").arg(*text));
    }
    showVoltage();
}

void AxisGroup::showVoltage()
{
    m_voltage->setText(m_voltage->isChecked() ? "to " + platform::shownNumber(u"0.0### V", m_axis.VLevel)
                                              : "V level");
}

bool AxisGroup::eventFilter(QObject *receiver, QEvent *event)
{
    if (event->type() == QEvent::MouseButtonDblClick && quantity() == u"SMB/CAN/VAR/arbitrary")
        askAlternativeCaption();
    return QGroupBox::eventFilter(receiver, event);
}

void AxisGroup::askAlternativeCaption()
{
    if (const auto text = platform::askText("Alternative axis caption", "Text",
                                            m_axis.AltCaption.isEmpty() ? quantity() : m_axis.AltCaption))
        m_axis.AltCaption = *text;
}

bool AxisGroup::isReversed() const
{
    return !m_min.isAuto->isChecked() && !m_max.isAuto->isChecked() && m_min.edit->value()
           && m_max.edit->value() && *m_max.edit->value() < *m_min.edit->value();
}

void AxisGroup::exchangeLimits()
{
    const QString min = m_min.edit->text();
    m_min.edit->setText(m_max.edit->text());
    m_max.edit->setText(min);
}

void AxisGroup::store()
{
    if (const int chosen = m_quantity->findText(quantity()); chosen >= 0)
        m_axis.Data = quint8(m_quantity->itemData(chosen).toInt());
    m_axis.Min = m_min.edit->value().value_or(m_axis.Min);
    m_axis.Max = m_max.edit->value().value_or(m_axis.Max);
    m_axis.MinAuto = m_min.isAuto->isChecked();
    m_axis.MaxAuto = m_max.isAuto->isChecked();
    m_axis.LogAxis = m_log->isChecked();
    m_axis.VLevelAct = m_voltage->isChecked();
}

} // namespace datamgmt
