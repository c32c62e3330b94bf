/*
 * Lets the user edit a formula in a modal dialog and returns what was entered, or nothing on
 * cancelling. The type of the request decides which rows come before the formula and its keywords:
 * an initial value, a different step or a variable to set. Edits live in the widgets alone:
 * edited() puts the result together from them on each call, for the checks as well as for the
 * caller. OK is tied to checkAll(), which stops at the first check that fails.
 */
#include "formula_builder/dialog/formulabuilder.h"

#include "formats/expression/firstpass.h"
#include "formula_builder/dialog/keywordpanel.h"
#include "formula_builder/dialog/setvariablepanel.h"
#include "formula_builder/language/check.h"
#include "formula_builder/language/commaform.h"
#include "platform/messages.h"
#include "platform/texts/numbers.h"
#include "widgets/fields/controls.h"
#include "widgets/fields/form.h"
#include "widgets/windows/dialog.h"

#include <QApplication>
#include <QFocusEvent>
#include <QPlainTextEdit>
#include <QProgressBar>

using namespace widgets;

namespace formulas {
namespace {

constexpr int highestStepNumber = 127;

constexpr char chamberHint[] =
    "The result of the function in this field will be continously sent as temperature "
    "set points to the environmental chamber assigned to this channel.";
constexpr char initialValueHint[] = "This is the initial value and is used before the function is evaluated. "
                                    "This initial value is only used the "
                                    "first time the step function is processed. If procedure is written so "
                                    "that the step is processed more than "
                                    "once via loop or goto commands, the initial value is automatically set "
                                    "to the level of the last set point "
                                    "established by the function during  the previous execution of the step. "
                                    "Where that level would end the step at once, it begins with the "
                                    "initial value again.";

QString purposeOf(const FormulaRequest &request)
{
    const QString usedAs = "The result of the function in this field will be used as the " + request.modeName;
    switch (request.type) {
    case FunctionType::SetPoint:
        return usedAs + " setpoint.";
    case FunctionType::Limit:
        return usedAs + " limit.";
    case FunctionType::End:
        return "The result of this boolean expression is true, the step will terminate and the test will "
               "proceed "
               "at the step given in the GOTO field.";
    case FunctionType::SetVariable:
        return "The result of the function in this field will be given to the set variable at the very "
               "beginning "
               "or end of the step.";
    case FunctionType::ChamberTemperature:
        break;
    }
    return chamberHint;
}

// Keeps its selection while the user chooses the function to put around it.
class FormulaField final : public QLineEdit
{
    void focusOutEvent(QFocusEvent *event) override
    {
        // QLineEdit clears its selection on losing the focus, except for reasons such as a change
        // of the active window, so it is told that one.
        QFocusEvent keepingSelection(event->type(), Qt::ActiveWindowFocusReason);
        QLineEdit::focusOutEvent(&keepingSelection);
    }
};

class TFunctionForm final : public Dialog
{
public:
    TFunctionForm(QWidget *parent, const FormulaRequest &request);

    EditedFormula edited() const;

private:
    void addInitialValue();
    void addDifferentStep();
    void addSetVariable();
    void addFormula();
    void showExternal(bool external);
    bool eventFilter(QObject *watched, QEvent *event) override;

    std::optional<int> differentStep() const;
    bool checkInitialValue();
    bool checkResistance() const;
    bool checkFormula();
    bool checkBegin();
    bool checkAll();

    // A reference: the request must outlive the form, as the checks and edited() compare with it.
    const FormulaRequest &m_request;
    QPlainTextEdit *m_hint = new QPlainTextEdit;
    QLineEdit *m_formula = new FormulaField;
    // Members are initialized in this order, and the panel's constructor is given m_formula, which
    // must therefore stand above it.
    KeywordPanel *m_keywords;
    QWidget *m_formulaArea = nullptr;
    QProgressBar *m_progress = new QProgressBar;
    // Only with the function types that have them.
    QLineEdit *m_initialValue = nullptr;
    QSpinBox *m_differentStep = nullptr;
    SetVariablePanel *m_setVariable = nullptr;
};

TFunctionForm::TFunctionForm(QWidget *parent, const FormulaRequest &request)
    : Dialog("FunctionForm", "Edit Function", parent),
      m_request(request),
      m_keywords(new KeywordPanel(request.tester, m_formula))
{
    constexpr int hintLines = 5, widthInCharacters = 115;
    m_hint->setObjectName("HintMemo");
    m_hint->setReadOnly(true);
    m_hint->setTabChangesFocus(true);
    m_hint->setFixedHeight((hintLines + 1) * fontMetrics().lineSpacing());
    m_hint->setMinimumWidth(widthInCharacters * fontMetrics().averageCharWidth());
    add(m_hint);
    // For SetVariable this is the whole assignment; addSetVariable() replaces it by the formula
    // within.
    m_formula->setText(shownForm(request.formula));

    if (request.type == FunctionType::SetPoint || request.type == FunctionType::Limit)
        addInitialValue();
    if (request.type == FunctionType::SetPoint && request.tester.AllowFuncSetDifStep
        && request.ThisStepNum >= 0)
        addDifferentStep();
    // Before addFormula(), which asks the panel whether the formula is to be hidden.
    if (request.type == FunctionType::SetVariable)
        addSetVariable();
    addFormula();
    content()->addStretch();
    addOkCancel([this] { return checkAll(); });
    m_formula->setFocus();
    m_formula->selectAll();
}

void TFunctionForm::addInitialValue()
{
    QLineEdit *mode = readOnlyField("ModeEdit", m_request.modeName);
    m_initialValue = textField("InitValEdit", m_request.initialValue);
    m_initialValue->setToolTip(initialValueHint);
    m_initialValue->installEventFilter(this);
    // Queued, this runs when the focus has moved on. Enter also finishes the editing but leaves
    // the focus here, and then nothing is checked yet; nor is it once the dialog has closed.
    const auto checkOnLeaving = [this] {
        if (isVisible() && focusWidget() != m_initialValue)
            checkInitialValue();
    };
    connect(m_initialValue, &QLineEdit::editingFinished, this, checkOnLeaving, Qt::QueuedConnection);

    QCheckBox *external = checkBox("ExternalCB", "External DLL Function", isExternal(m_request.formula));
    external->setToolTip(
        "Checking this option will cause a function in an external DLL to be called. Please see "
        "the documentation for further information");
    // Called directly, before the connection is made: the handler would replace the stored formula
    // by the bare word.
    showExternal(external->isChecked());
    connect(external, &QCheckBox::toggled, this, [this](bool checked) {
        // Either way the formula in the field is lost: ticking puts the word there, unticking
        // leaves it empty.
        m_formula->setText(checked ? formats::externalWord.toString() : QString());
        showExternal(checked);
    });
    add(row({label("ModeLabel", "Mode"), mode, label("InitValLabel", "Initial Value"), m_initialValue,
             external}));
}

void TFunctionForm::addDifferentStep()
{
    const int own = m_request.ThisStepNum + 1;
    const int given = m_request.differentStep.value_or(own);
    // ThisStepNum counts from 0, the numbers shown from 1. With ThisStepNum 4, a given 7 ticks the
    // box; 5, 200 or nothing leaves it unticked and shows 5.
    const bool isDifferent = given != own && given >= 1 && given <= highestStepNumber;
    QCheckBox *box = checkBox("SetDiffStepCB", "Set different step", isDifferent);
    m_differentStep = spinBox("DiffStepSE", 1, highestStepNumber, isDifferent ? given : own);
    // differentStep() reads this state as the tick, so disabling the field for another reason
    // would drop the step.
    m_differentStep->setEnabled(isDifferent);
    connect(box, &QCheckBox::toggled, m_differentStep, &QWidget::setEnabled);
    add(row({box, m_differentStep, stretch}));
}

void TFunctionForm::addSetVariable()
{
    const auto shown = SetVariable::fromText(m_request.formula);
    m_formula->setText(shownForm(shown.formula));
    m_setVariable = add(new SetVariablePanel(m_request.tester, shown));
    connect(m_setVariable, &SetVariablePanel::entered, this,
            [this] { m_hint->setPlainText(m_setVariable->hint()); });
    connect(m_setVariable, &SetVariablePanel::variableChanged, this, [this] {
        m_hint->setPlainText(m_setVariable->hint());
        // A flag takes no formula. m_formulaArea is still null when this is connected, so the
        // signal must not come before addFormula() has run.
        m_formulaArea->setHidden(m_setVariable->setsFlag());
    });
    m_hint->setPlainText(m_setVariable->hint());
}

void TFunctionForm::addFormula()
{
    constexpr int largePoints = 14;
    m_formula->setObjectName("FunctionEdit");
    m_formula->setToolTip(purposeOf(m_request));
    m_formula->installEventFilter(this);
    setEmphasis(*m_formula, largePoints, false);
    m_progress->setObjectName("CheckProgress");
    connect(m_keywords, &KeywordPanel::hintChanged, m_hint, &QPlainTextEdit::setPlainText);
    QPushButton *check = button("CheckBtn", "Check function", [this] {
        if (checkFormula()) {
            platform::ask({.text =
                               "The syntax of the function has passed. The function may still fail in a real "
                               "test when real measured values are used. Please double check."});
        }
    });
    m_formulaArea = add(column(
        {label("FunctionTextLabel", "Function"), m_formula, m_keywords, row({check, m_progress, stretch})}));
    m_progress->hide();
    // The handler in addSetVariable() runs only on a change, so the state at the start is set
    // here.
    if (m_setVariable && m_setVariable->setsFlag())
        m_formulaArea->hide();
}

void TFunctionForm::showExternal(bool external)
{
    m_formula->setReadOnly(external);
    m_keywords->setAddingEnabled(!external);
}

bool TFunctionForm::eventFilter(QObject *watched, QEvent *event)
{
    if (event->type() == QEvent::FocusIn && (watched == m_formula || watched == m_initialValue))
        m_hint->setPlainText(watched == m_formula ? m_keywords->functionHint() : initialValueHint);
    return Dialog::eventFilter(watched, event);
}

bool TFunctionForm::checkInitialValue()
{
    // A value that came with the request passes as it is, so that the dialog can be confirmed
    // without touching an entry that isn't a number. Forms without the field pass too.
    if (!m_initialValue || m_initialValue->text() == m_request.initialValue
        || typedNumber(m_initialValue->text()))
        return true;
    m_initialValue->setFocus();
    platform::ask({.text = m_initialValue->text() + " is not a valid entry."});
    return false;
}

// Also where the function is the number.
bool TFunctionForm::checkResistance() const
{
    // edited() copies a new function that is one number into initialValue, unless a different step
    // is set, so this check sees it as well.
    const Result<void> isClear =
        m_request.isInOhms ? platform::checkIsClear(edited().initialValue, "ohms") : Result<void>();
    if (!isClear)
        platform::ask({.text = isClear.error()});
    return isClear.has_value();
}

bool TFunctionForm::checkFormula()
{
    constexpr int progressStep = 15;
    m_progress->setValue(0);
    // The callback brings the bar up, so a check that never calls it shows none. The value goes
    // 15, 30 and so on to 90 and then stays at the maximum of 100.
    const bool passed = CheckFunction(storedForm(m_formula->text()), m_request, [this] {
        m_progress->show();
        m_progress->setValue(std::min(m_progress->value() + progressStep, m_progress->maximum()));
        // Lets the bar repaint while clicks and keys wait, so that the formula can't change and no
        // second check can start during this one.
        QApplication::processEvents(QEventLoop::ExcludeUserInputEvents);
    });
    m_progress->hide();
    if (!passed)
        m_formula->setFocus();
    return passed;
}

bool TFunctionForm::checkBegin()
{
    const EditedFormula now = edited();
    const bool isNewFunction = now.formula != m_request.formula && !typedNumber(now.formula);
    // An initial value that isn't a number gives an empty optional, which differs from 0.0 and so
    // raises no question.
    if (!isNewFunction || m_request.ThisStepNum < 0 || now.differentStep
        || typedNumber(now.initialValue) != 0.0)
        return true;
    if (platform::confirmCarefully("\"Initial Value\" is 0. Without a current, an end such as \"Current <=\" "
                                   "is met before the tester "
                                   "has computed the function. Shall the step begin with 0?"))
        return true;
    m_initialValue->setFocus();
    return false;
}

bool TFunctionForm::checkAll()
{
    // With a flag the formula is hidden, and a message would concern a field that nobody sees.
    if (m_setVariable && m_setVariable->setsFlag())
        return true;
    // The first failure ends the chain, so the user gets one message at a time. checkBegin() comes
    // last, as its question matters only for a formula that has passed.
    if (!checkInitialValue() || !checkResistance() || !checkFormula() || !checkBegin())
        return false;
    if (!m_setVariable || !m_setVariable->assignment({}).variable.isEmpty())
        return true;
    platform::ask({.text = "Variable not defined."});
    m_setVariable->setFocus();
    return false;
}

std::optional<int> TFunctionForm::differentStep() const
{
    return m_differentStep && m_differentStep->isEnabled() ? std::optional(m_differentStep->value())
                                                           : std::nullopt;
}

EditedFormula TFunctionForm::edited() const
{
    EditedFormula edited{.formula = storedForm(m_formula->text()), .differentStep = differentStep()};
    // The caller gets the whole assignment, in the form that addSetVariable() takes apart.
    if (m_setVariable)
        edited.formula = m_setVariable->assignment(edited.formula).text();
    if (!m_initialValue)
        return edited;
    edited.initialValue = m_initialValue->text().trimmed();
    // The tester goes by the one at first, and then by the other.
    const bool isOneNumber = typedNumber(edited.formula) && !edited.differentStep;
    // A function that is one number must agree with the initial value. With 2 in both, typing 3 as
    // the function makes the initial value 3; typing 4 as the initial value makes the function 4.
    // If both change, the function wins. With a different step both stay as typed.
    if (isOneNumber && edited.formula != m_request.formula)
        edited.initialValue = m_formula->text().trimmed();
    else if (isOneNumber && edited.initialValue != m_request.initialValue)
        edited.formula = storedForm(edited.initialValue);
    return edited;
}

} // namespace

std::optional<EditedFormula> editFormula(QWidget *parent, const FormulaRequest &request)
{
    if (request.type == FunctionType::ChamberTemperature) {
        platform::ask(
            {.text = QString(chamberHint)
                     + " Please note that the update rate is approx. every 20 seconds and that there are no "
                       "updates before the first E-Chamber step is executed."});
    }
    TFunctionForm form(parent, request);
    // The form still exists after it has closed, so its widgets can be read. Cancelling gives
    // nothing, which a caller can tell from an emptied formula.
    return runModal(form) ? std::optional(form.edited()) : std::nullopt;
}

} // namespace formulas
