/*
 * A dialog that compares its fields with a remembered user and sends every change through one
 * storing function.
 */
#pragma once

#include "frontend/maintenance/users/usersfile.h"
#include "widgets/windows/dialog.h"

class QCheckBox;
class QComboBox;
class QLineEdit;

namespace frontend {

// The administrator's window. Every change is stored at once; a user's, with "Save user".
class SetUserForm : public widgets::Dialog
{
    Q_OBJECT

public:
    explicit SetUserForm(QWidget *parent = nullptr);

private:
    QWidget *operatorRights();
    QWidget *maintenanceRights();
    QCheckBox *rightBox(const QString &name, const QString &caption, records::RightFlags flags);

    void showSwitches();
    void ResetForm(const QString &selected);
    void chooseUser();
    void ShowUser();
    UserRecord editedUser() const;
    QString unsaved() const;
    bool store(const std::function<Result<UserData>(UserData)> &change);
    void storeSwitches();
    void addUser();
    void removeUser();
    void saveUser();

    QCheckBox *m_enable;
    QComboBox *m_autoLogoff;
    QComboBox *m_names;
    QLineEdit *m_password;
    // Made by operatorRights(), which the constructor calls before anything reads the field.
    QLineEdit *m_channels = nullptr;
    // Filled by rightBox(); the widgets belong to the window, the flags tell what each box sets or
    // clears.
    std::vector<std::pair<QCheckBox *, records::RightFlags>> m_boxes;
    // What unsaved() compares with; its password is empty.
    UserRecord m_shown;
};

} // namespace frontend
