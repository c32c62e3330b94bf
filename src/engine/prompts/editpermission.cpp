#include "engine/prompts/editpermission.h"

#include "engine/prompts/passworddlg.h"
#include "platform/messages.h"
#include "widgets/fields/controls.h"

#include <QPointer>

namespace engine::prompts {
namespace {

constexpr int grantedMs = 60'000;
constexpr char existingPrompt[] = "Enter existing or master password.";

struct State {
    EditPermission *holder = nullptr;
    QString SessionPassword;
};
constinit UnitOf<State> state;

QString askSecret(const char *title, const char *prompt)
{
    return platform::askSecret(title, prompt).value_or(QString());
}

void tell(const char *text)
{
    platform::ask({text});
}

bool isAccepted(const QString &typed)
{
    return !typed.isEmpty() && (typed == state->SessionPassword || matchesSetting(passwords::master, typed));
}

} // namespace

Unit &editPermissionUnit()
{
    return state;
}

bool hasEditPermission()
{
    return state->holder != nullptr;
}

EditPermission::EditPermission(std::function<void(bool)> apply, Lasting lasting)
    : m_apply(std::move(apply)), m_lasting(lasting)
{
    withdrawFromOthers();
    m_timer.callOnTimeout([this] { withdraw(); });
}

EditPermission::~EditPermission()
{
    withdrawFromOthers();
    state->holder = nullptr;
}

void EditPermission::withdrawFromOthers()
{
    if (state->holder && state->holder != this)
        state->holder->withdraw();
}

void EditPermission::offerIn(QWidget &widget)
{
    widget.addAction(
        widgets::action(&m_timer, {"EnterPassword", "Enter Password"}, [this] { enterPassword(); }));
    widget.addAction(widgets::action(&m_timer, {"ChangePassword", "Change Password"}, changePassword));
    widget.setContextMenuPolicy(Qt::ActionsContextMenu);
}

void EditPermission::enterPassword()
{
    const QPointer stillThere(&m_timer); // the window may be closed while the operator is asked
    const QString typed = askSecret("Enter Password", existingPrompt);
    if (typed.isEmpty())
        return;
    if (!isAccepted(typed))
        return tell("Password NOT accepted");
    if (!stillThere)
        return;
    withdrawFromOthers();
    state->holder = this;
    m_apply(true);
    if (m_lasting == OneMinute) {
        if (!m_timer.isActive())
            m_timer.start(grantedMs);
        tell("For security, edit permissions will time out in 60 seconds.");
    }
}

void EditPermission::changePassword()
{
    if (!isAccepted(askSecret("Change Password", existingPrompt)))
        return;
    const QString password = askSecret("New Password", "Enter new password for this session.");
    if (password.isEmpty())
        return;
    if (askSecret("Repeat New Password", "Enter new password again.") != password)
        return tell("Sorry, the second entry did not match the first. Password has not been changed.");
    state->SessionPassword = password;
    tell("Password changed for this session");
}

void EditPermission::withdraw()
{
    m_timer.stop();
    withdrawFromOthers();
    state->holder = nullptr;
    m_apply(false);
}

} // namespace engine::prompts
