/*
 * Puts a question with three answers: one tray location, all of them, or cancel. A button stores
 * its target and then accepts the dialog, and ask() hands that target out only after an accepted
 * run.
 */
#include "formation/windows/main/dialogs/confirmform.h"

#include "widgets/fields/controls.h"

namespace formation {

TConfirmForm::TConfirmForm(const QString &question, std::optional<TrayPlace> place, Enter enter,
                           QWidget *parent)
    : Dialog("ConfirmForm", "Confirm", parent)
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
    // The lambda copies place and dereferences it on a click only. Disabling the button without a
    // place keeps an empty optional from being dereferenced.
    QPushButton *one = addButton("ThisBtn", "&This tray location", [=] { choose(Target::of(*place)); });
    one->setEnabled(place.has_value());
    QPushButton *all = addButton("AllBtn", "&All tray locations", [=] { choose(Target::system()); });
    QPushButton *cancel = addButton(
        "CancelBtn", "&Cancel", [this] { reject(); }, QDialogButtonBox::RejectRole);
    setEscapeButton(cancel);
    // With a place, Enter means this tray. Without one it means all trays under AllToo, and
    // otherwise cancel.
    QPushButton *proposed = place ? one : enter == Enter::AllToo ? all : cancel;
    setEnterButton(proposed);
    proposed->setFocus();
}

std::optional<Target> TConfirmForm::ask()
{
    return widgets::runModal(*this) ? std::optional(m_target) : std::nullopt;
}

} // namespace formation
