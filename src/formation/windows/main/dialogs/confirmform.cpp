#include "formation/windows/main/dialogs/confirmform.h"

#include "widgets/fields/controls.h"

namespace formation {

TConfirmForm::TConfirmForm(const QString &question, TrayPlace place, QWidget *parent)
    : Dialog("ConfirmForm", "Confirm", parent), m_place(place)
{
    QLabel *text = add(widgets::label("ConfirmLabel", question));
    text->setAlignment(Qt::AlignCenter);
    text->setMargin(text->fontMetrics().height());
    QFont bold = text->font();
    bold.setBold(true);
    text->setFont(bold);

    const auto choose = [this](const Target &target) {
        m_target = target;
        accept();
    };
    QPushButton *one =
        addButton("ThisBtn", "&This tray location", [=, this] { choose(Target::of(m_place)); });
    addButton("AllBtn", "&All tray locations", [=] { choose(Target::system()); });
    setEscapeButton(addButton(
        "CancelBtn", "&Cancel", [this] { reject(); }, QDialogButtonBox::RejectRole));
    setEnterButton(one);
    one->setFocus();
}

std::optional<Target> TConfirmForm::ask()
{
    return widgets::runModal(*this) ? std::optional(m_target) : std::nullopt;
}

} // namespace formation
