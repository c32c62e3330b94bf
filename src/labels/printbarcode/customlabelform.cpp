/*
 * Lets the operator type labels into a memo and hands them over, split and checked, through
 * labels() once the dialog is accepted.
 */
#include "labels/printbarcode/customlabelform.h"

#include "widgets/fields/controls.h"
#include "widgets/fields/form.h"

#include <QPlainTextEdit>

namespace labels {

TCustomLabelForm::TCustomLabelForm(QWidget *parent)
    : Dialog("CustomLabelForm", "Custom Labels", parent), BCMemo(new QPlainTextEdit)
{
    auto *type = add(new widgets::Form);
    LabelTypeCombo =
        type->add("Label type", widgets::choice("LabelTypeCombo", {"Custom", "Cell type \".CELLT\""}));
    BCMemo->setObjectName("BCMemo");
    // Tab moves on to the buttons and so can't get into the text of a label.
    BCMemo->setTabChangesFocus(true);
    add(widgets::group("Enter labels", BCMemo), 1);
    addButton(
        "PrintBtn", "Print", [this] { accept(); }, QDialogButtonBox::AcceptRole);
    setEscapeButton(addButton(
        "CancelBtn", "Cancel", [this] { reject(); }, QDialogButtonBox::RejectRole));
    BCMemo->setFocus();
}

TypedLabels TCustomLabelForm::labels() const
{
    // Goes by the order of the choices in the constructor: 0 is "Custom", which adds no ending,
    // and 1 is the cell type.
    const bool isCellType = LabelTypeCombo->currentIndex() == 1;
    return typedLabels(BCMemo->toPlainText(), u'\n', isCellType ? cellTypeEnding : QLatin1StringView());
}

} // namespace labels
