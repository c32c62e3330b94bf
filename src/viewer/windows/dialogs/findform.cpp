/*
 * Lets the user pick a field, an operator and a value, and turns them into a Search. The chosen
 * field decides which operators are listed and which of the value's editors shows; ask() then runs
 * the dialog and reads all three.
 */
#include "viewer/windows/dialogs/findform.h"

#include "widgets/fields/controls.h"

namespace viewer {

using namespace widgets;

TFindRecForm::TFindRecForm(QWidget *parent)
    : ChoiceDialog("FindRecForm", "Find", parent),
      SearchFieldCombo(choice("SearchFieldCombo", fieldNames().first(field::SubR))),
      SearchOpCombo(choice("SearchOpCombo", operatorsOf(field::Step))),
      m_value(new ValueEditor(
          "ValueEdit", "TimeMask",
          choice("StateCombo", {"C", "D", "R", "S", "O", "P", "EC", "ED", "PC", "PD", "SC", "SD", "FRA"})))
{
    m_value->setValue("1");
    add(group({}, row({column({label("FieldLabel", "Field"), SearchFieldCombo}),
                       column({label("OpLabel", "Op"), SearchOpCombo}),
                       column({label("ValueLabel", "Value"), m_value})})));
    addButtons("&OK", "&Cancel", [this] {
        const char *complaint = m_value->complaint();
        return !complaint || refuse(complaint, m_value);
    });
    // The operators from op::EveryNth onwards are cut off here, and the list's positions are what
    // ask() hands to searchFor as operators.
    connect(SearchFieldCombo, &QComboBox::currentIndexChanged, this, [this](int which) {
        SearchOpCombo->clear();
        SearchOpCombo->addItems(operatorsOf(which).mid(0, op::EveryNth));
        m_value->setField(which);
    });
}

std::optional<Search> TFindRecForm::ask()
{
    m_value->setFocus(Qt::TabFocusReason);
    const Ending ending = run();
    // The close box leaves SkipSearch as it was: after OK it yields an empty Search, after Cancel
    // nothing. Before either button was used it counts as OK.
    if (ending != Ending::CloseBox)
        SkipSearch = ending == Ending::Cancel;
    if (ending != Ending::Ok)
        return SkipSearch ? std::nullopt : std::optional(Search());
    return searchFor(SearchFieldCombo->currentIndex(), SearchOpCombo->currentIndex(), m_value->value());
}

} // namespace viewer
