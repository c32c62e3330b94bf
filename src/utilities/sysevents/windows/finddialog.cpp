#include "utilities/sysevents/windows/finddialog.h"

#include "widgets/fields/controls.h"
#include "widgets/fields/form.h"

namespace sysevents {

TFindDialog::TFindDialog(const FindData &last, QWidget *parent) : Dialog("TFindDialog", "FindDialog", parent)
{
    auto *form = add(new widgets::Form);
    m_board = form->add("&Board (1)", widgets::textField("BrdEdit", last.Brds));
    m_channel = form->add("C&hannel ()", widgets::textField("ChanEdit", last.Chans));
    m_type = form->add("Error &Type", widgets::textField("ETypeEdit", last.ETypes));
    m_code = form->add("Error &ID", widgets::textField("EIDEdit", last.EIDs));
    setEnterButton(
        addButton("FindNextBtn", "Find &Next", [this] { Q_EMIT asked(wanted(), Direction::Forward); }));
    addButton("FindPrevBtn", "Find &Prev", [this] { Q_EMIT asked(wanted(), Direction::Backward); });
    setEscapeButton(addButton(
        "CloseBtn", "&Close", [this] { reject(); }, QDialogButtonBox::RejectRole));
}

FindData TFindDialog::wanted() const
{
    return {m_board->text(), m_channel->text(), m_type->text(), m_code->text()};
}

} // namespace sysevents
