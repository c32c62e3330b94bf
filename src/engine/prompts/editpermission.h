#pragma once

#include "engine/base/unit.h"

#include <QTimer>

#include <functional>

class QWidget;

// The permission to change guarded settings: one for all of the engine's windows, granted for the master
// password or for a session password that is kept in memory only.
namespace engine::prompts {

Unit &editPermissionUnit();

bool hasEditPermission();

// A window's hold on the permission. It starts without it and withdraws it when it ends, both also from
// another window that has it.
class EditPermission
{
public:
    enum Lasting { OneMinute, UntilWithdrawn };

    // `apply` enables or disables what the permission guards. It is not called by this object's
    // constructor or destructor.
    explicit EditPermission(std::function<void(bool granted)> apply, Lasting lasting = OneMinute);
    ~EditPermission();
    Q_DISABLE_COPY_MOVE(EditPermission)

    // "Enter Password" and "Change Password", as the context menu of `widget`.
    void offerIn(QWidget &widget);

    void enterPassword();
    static void changePassword();
    void withdraw();

private:
    void withdrawFromOthers();

    std::function<void(bool)> m_apply;
    Lasting m_lasting;
    QTimer m_timer;
};

} // namespace engine::prompts
