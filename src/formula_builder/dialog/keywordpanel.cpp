/*
 * Offers the words of a formula in four lists and writes the chosen one into the line edit handed
 * to the constructor. addList builds one column and ties its Add button to addFunction, which
 * wraps the selected text in a call, or to addWord, which may first ask for a register or a
 * position. A list's hint goes out through hintChanged when its choice changes or its combo box
 * gets the focus.
 */
#include "formula_builder/dialog/keywordpanel.h"

#include "formula_builder/language/commaform.h"
#include "formula_builder/language/specialforms.h"
#include "platform/messages.h"
#include "platform/texts/numbers.h"
#include "widgets/fields/controls.h"

#include <QEvent>
#include <QGridLayout>

namespace formulas {
namespace {

// The nullopt becomes the caller's own empty result, so bad input is reported and abandoned in one
// statement.
std::nullopt_t refuseEntry()
{
    platform::ask({.text = "Invalid entry."});
    return std::nullopt;
}

std::optional<QString> withRegister(const QString &name)
{
    const auto typed =
        platform::askText("Enter REGISTER address", "Enter the REGISTER address in hex", "0x00");
    if (!typed)
        return std::nullopt;
    const std::optional<int> address = hexAddress(*typed);
    if (!address)
        return refuseEntry();
    // Cancel in this second question counts as a blank answer: the item is still made, without a
    // device address. Only cancelling the first question drops the whole entry.
    const QString device = platform::askText("Enter DEVICE address. Enter 0x16 or SMB or blank for SMB",
                                             "Enter the DEVICE address in hex")
                               .value_or(QString())
                               .trimmed();
    if (device.isEmpty() || device.compare(u"smb", Qt::CaseInsensitive) == 0)
        return registerItem(name, *address, {});
    if (!hexAddress(device))
        return refuseEntry();
    return registerItem(name, *address, hexAddress(device));
}

std::optional<QString> withPosition(const QString &name)
{
    const auto typed = platform::askText("Enter data", "Enter the relative AUX position", "1");
    if (!typed)
        return std::nullopt;
    // Text that is no number becomes 0, so the range check below refuses it together with
    // positions under 1.
    const int position = platform::parseInt(*typed).value_or(0);
    if (position < 1 || position > mostAuxPositions)
        return refuseEntry();
    return name + QString::number(position);
}

TDataList withHowToRead(TDataList variables)
{
    for (Keyword &variable : variables) {
        variable.hint += isFlag(variable.name)
                             ? ". If set, the value of the flag is 1. If cleared the value of the flag is 0."
                             : ". To use the variable from another channel, add this channel no in brackets. "
                               "Each tester's first channel is 1 there, whatever number its windows show.";
    }
    return variables;
}

} // namespace

Keyword KeywordPanel::List::chosen() const
{
    // The combo box row serves as index into words, because addList fills both in the same order.
    // A row below 0 means that nothing is chosen.
    return combo->currentIndex() < 0 ? Keyword() : words[size_t(combo->currentIndex())];
}

QString KeywordPanel::List::hint() const
{
    return combo->currentIndex() < 0 ? prompt : chosen().hint;
}

KeywordPanel::KeywordPanel(const Tester &tester, QLineEdit *formula)
    : QGroupBox("Valid keywords"), m_formula(formula), m_grid(new QGridLayout(this))
{
    setObjectName("Keywords");
    // Functions must stay the first list, since functionHint() reads the front of m_lists. The
    // order of these calls also sets the columns of the grid.
    addList("Function", "Functions", FunctionList(), "Select a function", &KeywordPanel::addFunction);
    addList("Data", "Measured data", DataList(tester), "Select data", &KeywordPanel::addWord);
    addList("Var", "Variables", withHowToRead(VarList(tester)), "Select a variable", &KeywordPanel::addWord);
    addList("Oper", "Operators", OperList(), "Select a Operator", &KeywordPanel::addWord);
}

void KeywordPanel::setAddingEnabled(bool enabled)
{
    for (QPushButton *add : findChildren<QPushButton *>())
        add->setEnabled(enabled);
}

bool KeywordPanel::eventFilter(QObject *watched, QEvent *event)
{
    // addList installs this filter on combo boxes that it has already stored in m_lists, so find()
    // has a match for them. The result is false so that the combo box still handles the event
    // itself.
    if (event->type() == QEvent::FocusIn)
        Q_EMIT hintChanged(std::ranges::find(m_lists, watched, &List::combo)->hint());
    return false;
}

void KeywordPanel::addList(const QString &name, const QString &caption, TDataList words,
                           const QString &prompt, void (KeywordPanel::*add)(const Keyword &))
{
    // The names are copied out first, because words is moved into m_lists further down.
    QStringList names;
    for (const Keyword &word : words)
        names.append(word.name);
    QComboBox *combo = widgets::choice(name + "Combo", names, -1);
    // The lambdas below keep this index, not a reference: a later push_back may move the elements
    // of m_lists.
    const size_t index = m_lists.size();
    m_lists.push_back({std::move(words), prompt, combo});
    combo->setToolTip(prompt);
    combo->installEventFilter(this);
    connect(combo, &QComboBox::currentIndexChanged, this, [this, index] {
        m_lists[index].combo->setToolTip(m_lists[index].hint());
        Q_EMIT hintChanged(m_lists[index].hint());
    });
    m_grid->addWidget(widgets::label(name + "Label", caption), 0, int(index));
    m_grid->addWidget(combo, 1, int(index));
    m_grid->addWidget(widgets::button("Add" + name + "Btn", "Add",
                                      [this, index, add] { (this->*add)(m_lists[index].chosen()); }),
                      2, int(index));
}

// What is selected becomes the first argument.
void KeywordPanel::addFunction(const Keyword &function)
{
    // Holds one separator for each argument after the first. With VOLT selected, MAX has 2
    // arguments, closing is ",)" and the line gets "MAX(VOLT,)". Stepping back by 2 puts the
    // cursor right behind VOLT. A user with a decimal comma gets ";)".
    const QString closing = shownForm(QString(std::max(function.arguments - 1, 0), u',')) + u')';
    m_formula->insert(function.name + u'(' + m_formula->selectedText() + closing);
    m_formula->cursorBackward(false, int(closing.size()));
    m_formula->setFocus();
}

void KeywordPanel::addWord(const Keyword &word)
{
    // An empty result means that the user cancelled or the entry was refused. The formula then
    // stays as it is, and only the focus returns to it.
    const std::optional<QString> text = word.completion == Completion::Register      ? withRegister(word.name)
                                        : word.completion == Completion::AuxPosition ? withPosition(word.name)
                                                                                     : word.name;
    if (text) {
        // insert() replaces a selection, so it is dropped first to keep the selected text in the
        // formula.
        m_formula->deselect();
        m_formula->insert(*text);
    }
    m_formula->setFocus();
}

} // namespace formulas
