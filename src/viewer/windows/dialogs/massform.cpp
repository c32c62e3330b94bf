/*
 * Edits the cell's mass, area and volume as text and writes them back into the caller's CellSize.
 * The order of m_edits has to match that of CellSize, since display() and OkButtonClick() pair the
 * two by index.
 */
#include "viewer/windows/dialogs/massform.h"

#include "platform/numbers.h"
#include "widgets/fields/controls.h"
#include "widgets/fields/form.h"

namespace viewer {

using namespace widgets;

TEditMassForm::TEditMassForm(CellSize &inUse, const CellSize &ofHeader, QWidget *parent)
    : ChoiceDialog("EditMassForm", "Edit Parameters", parent)
{
    auto *form = add(new Form);
    m_edits = {form->add("Mass", textField("MassEdit"), "g"), form->add("Area", textField("AreaEdit"), "cm2"),
               form->add("Volume", textField("VolumeEdit"), "cm3")};
    // Reset only refills the fields; inUse changes on Ok. The header's sizes are copied into the
    // button's action, whereas inUse is captured by reference and must outlive the form.
    addButton(
        "ResetButton", "Reset", [this, ofHeader] { display(ofHeader); }, QDialogButtonBox::ResetRole);
    addButtons("Ok", "Cancel", [this, &inUse] { return OkButtonClick(inUse); });
    display(inUse);
}

void TEditMassForm::display(const CellSize &size)
{
    for (size_t index = 0; index < size.size(); ++index)
        m_edits[index]->setText(platform::formatMask(u"0.0000##", size[index]));
}

bool TEditMassForm::OkButtonClick(CellSize &inUse)
{
    for (size_t index = 0; index < inUse.size(); ++index) {
        const std::optional<double> value = typedNumber(m_edits[index]->text());
        // The upper bound keeps the cast to float below within range. Zero is accepted.
        if (!value || *value > std::numeric_limits<float>::max())
            return refuse("Invalid input, please entry a positive value.", m_edits[index]);
        if (*value < 0)
            return refuse("Please input a positive value.", m_edits[index]);
        inUse[index] = float(*value);
    }
    return true;
}

} // namespace viewer
