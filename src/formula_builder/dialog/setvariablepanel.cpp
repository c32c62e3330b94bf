/*
 * Lets the user pick a variable or flag to set, the time of setting it and, for a flag, its value.
 * Each change of the variable runs showChoicesOfVariable, which fits the two radio groups to the
 * choice before it emits variableChanged. assignment() then reads the widgets back, taking the
 * formula from its caller unless a flag is chosen.
 */
#include "formula_builder/dialog/setvariablepanel.h"

#include "platform/messages.h"
#include "widgets/fields/controls.h"
#include "widgets/fields/radiogroup.h"

#include <QBoxLayout>
#include <QEvent>

using namespace widgets;

namespace formulas {
namespace {

constexpr int visibleVariables = 11;

// Uses clicked, which Qt emits for a user's click but not for setChecked().
void warnWhenChosen(QAbstractButton *button, const QString &explanation)
{
    QObject::connect(button, &QAbstractButton::clicked, button, [explanation] {
        platform::ask(
            {.text = "Please be aware that the VAR is NOT initialized at the beginning of the step. "
                     + explanation,
             .severity = platform::Severity::Warning});
    });
}

} // namespace

// The captions of SetTime must keep the order of the enum, as its values are cast to button
// numbers and back. FlagValue starts at 1 for a flag unless its formula is "0": " 0 " gives button
// 0, "1" gives button 1.
SetVariablePanel::SetVariablePanel(const Tester &tester, const SetVariable &shown)
    : m_variables(settableList(tester)),
      m_variable(choice("SetVarCombo", {})),
      m_time(new RadioGroup("SetTime", {},
                            {"Set at start of step", "Set at end of step", "Set to Maximum", "Set to Minimum",
                             "Set continuously"},
                            int(shown.time), Qt::Horizontal)),
      m_flagValue(new RadioGroup("FlagValue", "Value", {"0 - FALSE", "1 - TRUE"},
                                 isFlag(shown.variable) && shown.formula.trimmed() != u"0", Qt::Horizontal))
{
    setObjectName("SetVarPanel");
    setFocusProxy(m_variable);
    for (const Keyword &variable : m_variables)
        m_variable->addItem(variable.name);
    // Qt selects the first entry when an empty combo box is filled. This replaces that choice by
    // the shown variable, or by none, as findText() returns -1 for an unknown name.
    m_variable->setCurrentIndex(m_variable->findText(shown.variable));
    m_variable->setMaxVisibleItems(visibleVariables);
    m_variable->installEventFilter(this);

    auto *layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    layout->addWidget(row({label("SetVarLabel", "Variable to set"), m_variable, stretch}));
    layout->addWidget(m_time);
    layout->addWidget(m_flagValue);

    warnWhenChosen(
        m_time->button(int(SetTime::Maximum)),
        "E.g. if the VAR has value of 4, but the value never exceeds 4 during the step, then the value will "
        "remain 4. To get a MAX value for the step only, set the Var to a value less than the expected "
        "measured values at the start of the step.");
    warnWhenChosen(
        m_time->button(int(SetTime::Minimum)),
        "E.g. if the VAR has value of 0, but the value never get as low as 0 during the step, then the value "
        "will remain 0. To get a MIN value for the step only, set the VAR to a value larger than the "
        "expected measured values at the start of the step.");
    connect(m_variable, &QComboBox::currentIndexChanged, this, &SetVariablePanel::showChoicesOfVariable);
    // The index was set before the connection existed, so the first adjustment needs a call of its
    // own.
    showChoicesOfVariable();
}

bool SetVariablePanel::setsFlag() const
{
    return isFlag(m_variable->currentText());
}

SetVariable SetVariablePanel::assignment(const QString &formula) const
{
    // The button number doubles as the flag's value, which is why "0 - FALSE" has to stay the
    // first caption.
    return {SetTime(m_time->current()), m_variable->currentText(),
            setsFlag() ? QString::number(m_flagValue->current()) : formula};
}

QString SetVariablePanel::hint() const
{
    const int index = m_variable->currentIndex();
    return index < 0 ? "Select a variable or flag" : m_variables[size_t(index)].hint;
}

bool SetVariablePanel::eventFilter(QObject *, QEvent *event)
{
    if (event->type() == QEvent::FocusIn)
        Q_EMIT entered();
    return false;
}

void SetVariablePanel::showChoicesOfVariable()
{
    // Relies on Maximum, Minimum and Continuously coming after AtEnd in SetTime. Going from VAR2
    // with "Set to Maximum" to FLAG1 moves the choice to "Set at end of step"; otherwise a button
    // hidden below would remain chosen.
    if (setsFlag() && SetTime(m_time->current()) > SetTime::AtEnd)
        m_time->setCurrent(int(SetTime::AtEnd));
    for (const SetTime time : {SetTime::Maximum, SetTime::Minimum, SetTime::Continuously})
        m_time->button(int(time))->setHidden(setsFlag());
    m_flagValue->setHidden(!setsFlag());
    m_variable->setToolTip(hint());
    // Comes last, so that receivers already find the new hint, time and visible choices.
    Q_EMIT variableChanged();
}

} // namespace formulas
