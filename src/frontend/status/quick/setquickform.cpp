#include "frontend/status/quick/setquickform.h"

#include "controls/groupbox.h"
#include "controls/spinedit.h"
#include "frontend/startup/config/quickviewsettings.h"
#include "frontend/startup/operator/alerts.h"
#include "frontend/startup/values/leadingnumber.h"
#include "frontend/status/quick/quicktile.h"
#include "platform/texts/numbers.h"
#include "widgets/fields/colorbutton.h"
#include "widgets/fields/controls.h"
#include "widgets/fields/form.h"

#include <QButtonGroup>

namespace frontend {
namespace {

using widgets::row;
using widgets::stretch;

constexpr int singleDigits = 7;
constexpr int shortestSeconds = 5;
constexpr int longestSeconds = 3600;

QRadioButton *option(QButtonGroup *group, int index, const QString &caption, int chosen)
{
    QRadioButton *button =
        widgets::radioButton(group->objectName() + QString::number(index), caption, index == chosen);
    group->addButton(button, index);
    return button;
}

QButtonGroup *optionGroup(const QString &name, QObject *owner)
{
    auto *group = new QButtonGroup(owner);
    group->setObjectName(name);
    return group;
}

int chosenOr(const QButtonGroup &group, int before)
{
    return group.checkedButton() ? group.checkedId() : before;
}

widgets::ColorButton *colorButton(const QString &name, qint32 color, const QString &hint)
{
    auto *button = new widgets::ColorButton(name, widgets::storedColor(color));
    button->setToolTip(hint);
    button->setAccessibleName(hint);
    return button;
}

QLineEdit *voltsField(const QString &name, float volts)
{
    QLineEdit *field = widgets::textField(name, platform::formatGeneral(volts, singleDigits));
    field->setFixedWidth(field->fontMetrics().horizontalAdvance("-0000.00000"));
    return field;
}

float voltsIn(const QLineEdit &field)
{
    return float(numberIn(field.text()));
}

QWidget *withUnit(QLineEdit *field)
{
    return row({field, widgets::label(field->objectName() + "Unit", "V")});
}

} // namespace

SetQuickForm::SetQuickForm(QWidget *parent)
    : Dialog("SetQuickForm", "Set Quick View", parent),
      m_backColorMode(optionGroup("BackColorRB", this)),
      m_yRangeMode(optionGroup("YRangeRB", this))
{
    const QuickViewSettings &quick = state().quickView;
    m_value = add(new widgets::Form)
                  ->add("Value", widgets::choice("ValueComboBox", {"Voltage", "Current", "Capacity", "Power"},
                                                 quick.ValueMode));
    add(row({makeBackColorBox(quick), widgets::column({makeYRangeBox(quick), makeXRangeBox(quick)})}));
    addButton(
        "OKBtn", "&OK", [this] { store(); }, QDialogButtonBox::AcceptRole);
    QPushButton *cancel = addButton(
        "CancelBtn", "&Cancel", [this] { reject(); }, QDialogButtonBox::RejectRole);
    setEnterButton(cancel);
    setEscapeButton(cancel);
    layout()->setSizeConstraint(QLayout::SetFixedSize);
}

QWidget *SetQuickForm::makeBackColorBox(const QuickViewSettings &quick)
{
    m_fixedColor = colorButton("FixedColorBtn", quick.FixedColor, "The fixed color");
    m_highColor = colorButton("VHiColorBtn", quick.VColorHi, "Above the band");
    m_okColor = colorButton("VOKColorBtn", quick.VColorOK, "Inside the band");
    m_lowColor = colorButton("VLoColorBtn", quick.VColorLo, "Below the band");
    m_bandHigh = voltsField("VBandHiEdit", quick.VBandHi);
    m_bandLow = voltsField("VBandLoEdit", quick.VBandLo);
    m_lock = widgets::checkBox("lockCBCheck", "Lock band", quick.LockCB != 0);
    return new controls::GroupBoxX(
        "GroupBoxX2", "Back color",
        widgets::column(
            {row({option(m_backColorMode, FixedGround, "Fixed", quick.BackColorMode), m_fixedColor}),
             option(m_backColorMode, StatusGround, "Status", quick.BackColorMode),
             option(m_backColorMode, VoltageBandGround, "Voltage band", quick.BackColorMode), m_highColor,
             row({stretch, withUnit(m_bandHigh), stretch}), m_okColor,
             row({stretch, withUnit(m_bandLow), stretch}), m_lowColor,
             row({m_lock, widgets::button("ReleaseCBBtn", "Release", releaseLatchedBands)})}));
}

QWidget *SetQuickForm::makeYRangeBox(const QuickViewSettings &quick)
{
    m_scale = voltsField("YFixedScaleEdit", quick.YFixedScaleV);
    m_min = voltsField("YFixedMinEdit", quick.YFixedScaleMinV);
    m_max = voltsField("YFixedMaxEdit", quick.YFixedScaleMaxV);
    return new controls::GroupBoxX(
        "GroupBoxX3", "Y range",
        widgets::column({option(m_yRangeMode, AutoRange, "Auto", quick.YRangeMode),
                         row({option(m_yRangeMode, FixedScale, "Fixed scale", quick.YRangeMode), stretch,
                              withUnit(m_scale)}),
                         option(m_yRangeMode, FixedRange, "Fixed", quick.YRangeMode),
                         row({stretch, widgets::label("YFixedMinLabel", "Minimum"), withUnit(m_min)}),
                         row({stretch, widgets::label("YFixedMaxLabel", "Maximum"), withUnit(m_max)}),
                         stretch}));
}

QWidget *SetQuickForm::makeXRangeBox(const QuickViewSettings &quick)
{
    auto *form = new widgets::Form;
    m_duration = form->add("Duration", new controls::SpinEditX("XDurationEdit"), "Seconds");
    m_duration->MinValue = shortestSeconds;
    m_duration->MaxValue = longestSeconds;
    m_duration->SetValue(quick.XDuration);
    return new controls::GroupBoxX("GroupBoxX4", "X range", form);
}

QuickViewSettings SetQuickForm::entered() const
{
    const QuickViewSettings &before = state().quickView;
    return {.ValueMode = std::max(m_value->currentIndex(), 0),
            .BackColorMode = chosenOr(*m_backColorMode, before.BackColorMode),
            .FixedColor = qint32(m_fixedColor->storedValue()),
            .VColorHi = qint32(m_highColor->storedValue()),
            .VColorOK = qint32(m_okColor->storedValue()),
            .VColorLo = qint32(m_lowColor->storedValue()),
            .VBandHi = voltsIn(*m_bandHigh),
            .VBandLo = voltsIn(*m_bandLow),
            .YRangeMode = chosenOr(*m_yRangeMode, before.YRangeMode),
            .YFixedScaleV = voltsIn(*m_scale),
            .YFixedScaleMinV = voltsIn(*m_min),
            .YFixedScaleMaxV = voltsIn(*m_max),
            .XDuration = std::clamp(m_duration->Value(), shortestSeconds, longestSeconds),
            .LockCB = m_lock->isChecked()};
}

void SetQuickForm::store()
{
    state().quickView = entered();
    const Result<void> stored = StoreQuickViewData();
    accept();
    if (!stored)
        alert("The settings hold only until the program ends. " + stored.error());
}

} // namespace frontend
