/*
 * Asks a yes-or-no question in a modal dialog with a tick box, and returns the answer and the tick
 * together.
 */
#include "widgets/windows/repeatedquestion.h"

#include "widgets/fields/controls.h"
#include "widgets/windows/dialog.h"

#include <QApplication>
#include <QStyle>

namespace widgets {

RepeatedAnswer askRepeatedQuestion(QWidget *parent, const QString &heading, const QString &text)
{
    constexpr int iconSize = 32;
    Dialog dialog("repeatedQuestion", QApplication::applicationDisplayName(), parent);
    QLabel *picture = label("icon"), *title = label("heading", heading);
    picture->setPixmap(dialog.style()->standardIcon(QStyle::SP_MessageBoxInformation).pixmap(iconSize));
    // Two points above the dialog's own font: 10 gives 12.
    setEmphasis(*title, dialog.font().pointSize() + 2);
    dialog.add(row({picture, title, stretch}));
    dialog.add(label("text", text));
    const QCheckBox *never = dialog.add(checkBox("neverAgain", "Do not show this message again"));
    dialog.setEnterButton(dialog.addButton(
        "YesBtn", "&Yes", [&] { dialog.accept(); }, QDialogButtonBox::YesRole));
    dialog.setEscapeButton(dialog.addButton(
        "NoBtn", "&No", [&] { dialog.reject(); }, QDialogButtonBox::NoRole));
    const bool yes = runModal(dialog);
    // The tick counts with No as well as with Yes, and is returned reversed: Yes with a tick gives
    // {true, false}. It is read while the dialog still exists.
    return {yes, !never->isChecked()};
}

} // namespace widgets
