#include "frontend/maintenance/users/loginform.h"

#include "frontend/startup/state/mainwindow.h"
#include "widgets/fields/controls.h"
#include "widgets/fields/form.h"
#include "widgets/windows/dialog.h"

#include <QApplication>

namespace frontend {

std::optional<Login> askLogin(const QString &title)
{
    using namespace widgets;
    QWidget *owner = QApplication::activeModalWidget();
    Dialog dialog("LoginForm", title, owner ? owner : mainWindow().frame());
    auto *form = dialog.add(new Form);
    const QLineEdit *name = form->add("&User Name:", textField("UserNameEdit"));
    const QLineEdit *password = form->add("&Password:", secretField("PasswordEdit"));
    form->setMinimumWidth(dialog.fontMetrics().averageCharWidth() * 48); // for the title
    dialog.addOkCancel();
    if (!runModal(dialog))
        return std::nullopt;
    return Login{name->text(), password->text()};
}

} // namespace frontend
