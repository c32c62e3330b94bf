#include "viewer/windows/dialogs/choicedialog.h"

#include "viewer/windows/boxes.h"

#include <QPushButton>

namespace viewer {

void ChoiceDialog::addButtons(const QString &ok, const QString &cancel, std::function<bool()> check)
{
    const auto okClicked = [this, check = std::move(check)] {
        if (check())
            accept();
    };
    const auto cancelClicked = [this] {
        m_cancelled = true;
        reject();
    };
    setEnterButton(addButton("OKBtn", ok, okClicked, QDialogButtonBox::AcceptRole));
    setEscapeButton(addButton("CancelBtn", cancel, cancelClicked, QDialogButtonBox::RejectRole));
}

Ending ChoiceDialog::run()
{
    m_cancelled = false;
    return widgets::runModal(*this) ? Ending::Ok : m_cancelled ? Ending::Cancel : Ending::CloseBox;
}

bool ChoiceDialog::refuse(const QString &why, QWidget *field)
{
    tell(why);
    if (field)
        field->setFocus();
    return false;
}

} // namespace viewer
