#include "datawindows/massform.h"

#include "platform/messages.h"
#include "platform/texts/numbers.h"
#include "widgets/fields/controls.h"
#include "widgets/fields/form.h"

namespace datawindows {

using namespace widgets;
using datastore::CellSize;

TEditMassForm::TEditMassForm(CellSize &inUse, const CellSize &ofHeader, QWidget *parent)
    : Dialog("EditMassForm", "Edit Parameters", parent), m_inUse(inUse)
{
    auto *form = add(new Form);
    m_edits = {form->add("Mass", textField("MassEdit"), "g"), form->add("Area", textField("AreaEdit"), "cm2"),
               form->add("Volume", textField("VolumeEdit"), "cm3")};
    addButton(
        "ResetButton", "Reset", [this, ofHeader] { display(ofHeader); }, QDialogButtonBox::ResetRole);
    setEnterButton(addButton(
        "OKBtn", "Ok", [this] { OkButtonClick(); }, QDialogButtonBox::AcceptRole));
    setEscapeButton(addButton(
        "CancelBtn", "Cancel", [this] { reject(); }, QDialogButtonBox::RejectRole));
    display(inUse);
}

void TEditMassForm::display(const CellSize &size)
{
    m_shown = size;
    for (size_t index = 0; index < size.size(); ++index)
        m_edits[index]->setText(platform::shownNumber(u"0.0000##", platform::asTyped(size[index])));
}

void TEditMassForm::OkButtonClick()
{
    for (size_t index = 0; index < m_inUse.size(); ++index) {
        // The text shows six decimals of what may be micrograms.
        const std::optional<double> value =
            m_edits[index]->isModified() ? typedNumber(m_edits[index]->text()) : m_shown[index];
        const bool isNumber = value && *value <= std::numeric_limits<float>::max();
        if (!isNumber || *value < 0) {
            platform::ask({.text = isNumber ? "Please input a positive value."
                                            : "Invalid input, please entry a positive value."});
            return m_edits[index]->setFocus();
        }
        m_inUse[index] = float(*value);
    }
    accept();
}

} // namespace datawindows
