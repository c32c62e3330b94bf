/*
 * Shows and edits the shared remote user settings in a dialog that works on them directly: users,
 * passwords, switches and channel rights change in memory at once, and done() writes them to the
 * store on closing. The logging and time-out fields are the exception, being read only in done().
 * Changing the channel lock needs the administrator's password. The exports at the end open the
 * dialog through a slot and tell whether it is visible.
 */
#include "engine/remote/users/setupform.h"

#include "engine/api/remote.h"
#include "engine/base/events/guard.h"
#include "engine/base/state/shared.h"
#include "engine/prompts/passworddlg.h"
#include "engine/remote/events.h"
#include "engine/remote/server/log.h"
#include "engine/remote/users/channelticks.h"
#include "engine/remote/users/userlist.h"
#include "platform/messages.h"
#include "widgets/fields/controls.h"
#include "widgets/fields/form.h"
#include "widgets/windows/dialog.h"
#include "widgets/windows/windowslot.h"

#include <QPointer>
#include <QVBoxLayout>

namespace engine::remote {
namespace {

using namespace widgets;
using base::remoteUsers;
using platform::Button;

constexpr double minutesPerDay = 24 * 60;
constexpr int longestTimeOut = 1464;
constexpr QLatin1String addCaption("Add TvkNet user");

constinit UnitOf<WindowSlot> slot;

// Shows the error of a failed outcome and hands on whether it succeeded, so that calls can be
// chained with || and stop at the first failure.
bool orTell(const Result<void> &outcome)
{
    if (!outcome)
        platform::notify({.text = outcome.error()});
    return outcome.has_value();
}

QString askNewPassword()
{
    // Cancelling gives an empty password. It is too short for IsValidCredential, so the caller
    // reports it like any other invalid entry.
    return platform::askSecret(addCaption, "Enter password").value_or(QString());
}

bool askAdministrator()
{
    const std::optional<QString> entry = platform::askSecret(
        "Enter adminstrator password",
        "Administrator permission is required to change this setting. Please enter the password,\n"
        "or contact Trevik Support for assistance.",
        "*");
    // A cancelled prompt counts as a wrong password and gets the same message.
    const bool isRight = entry && prompts::matchesSetting(passwords::customerService, *entry);
    if (!isRight)
        platform::notify({.text = "Password is incorrect."});
    return isRight;
}

// The handlers change the settings first, and showSwitches() and showChannels() then bring the
// widgets into line with them.
class TTvkNetSetupForm : public Dialog
{
public:
    TTvkNetSetupForm() : Dialog("TTvkNetSetupForm", "Setup TvkNet")
    {
        add(row({settings(), stretch}));
        add(row({group("Users", users()), m_channels}), 1);
        m_close = addButton(
            "OKBtn", "Close", [this] { accept(); }, QDialogButtonBox::AcceptRole);
        setEnterButton(m_close);
        setEscapeButton(m_close);
        // Connected to clicked, which setChecked doesn't emit, so showSwitches() can set both
        // boxes without asking for the password again.
        connect(m_authentication, &QCheckBox::clicked, this, &TTvkNetSetupForm::clickAuthentication);
        connect(m_locking, &QCheckBox::clicked, this, &TTvkNetSetupForm::clickLocking);
        connect(m_users, &QListWidget::currentRowChanged, this, &TTvkNetSetupForm::showChannels);
        // Comes last because it selects a row in the filled user list and uses the layout of the
        // row that holds m_channels.
        showSwitches();
    }

    void done(int result) override
    {
        // The dialog may be gone when the question in askAuthentication() returns, and then no
        // member may be touched, nor the base called.
        const QPointer stillThere(this);
        askAuthentication();
        if (!stillThere)
            return;
        setLogging(m_log->isChecked());
        // Kept in days, the unit CheckUserSession compares in: 30 minutes are stored as 30 / 1440,
        // about 0.0208.
        remoteUsers().TvkNetAuthenticationTimeOut = m_timeOut->value() / minutesPerDay;
        // A failed store is reported, but the window closes all the same and the settings in
        // memory stay changed.
        orTell(base::StoreRemoteUsers());
        Dialog::done(result);
    }

private:
    QWidget *settings()
    {
        auto *form = new Form;
        form->add({}, m_authentication);
        form->add({}, m_locking);
        form->add({}, m_log)->setToolTip(
            "When checked the TvkNet communication will be logged in TvkNetLog.txt");
        form->add("Log in time out (minutes)", m_timeOut)
            ->setToolTip("Automatic log out after this time period");
        m_timeOut->setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
        return form;
    }

    QWidget *users()
    {
        m_users->setObjectName("UserLB");
        m_users->setSizeAdjustPolicy(QAbstractScrollArea::AdjustToContentsOnFirstShow);
        m_users->setMinimumWidth(fontMetrics().averageCharWidth() * 24);
        for (const base::RemoteUser &user : remoteUsers().users)
            m_users->addItem(user.UserID);
        return row({m_users,
                    column({button("AddUserBtn", "Add user", [this] { askUser(); }),
                            button("RemoveUserBtn", "Remove user", [this] { removeUser(); }),
                            button("ChangePWBtn", "Change password", [this] { askPassword(); }), stretch})});
    }

    base::RemoteUser *selectedUser() const
    {
        // Rows and users are added and removed together, so the row is also the index into the
        // users. Without a selection the row is -1 and the result is null.
        return remoteUsers().users.has(m_users->currentRow()) ? &remoteUsers().users[m_users->currentRow()]
                                                              : nullptr;
    }

    void showSwitches()
    {
        const bool locks = remoteUsers().LockChannelByUser;
        m_authentication->setChecked(remoteUsers().UseAuthentication);
        m_locking->setChecked(locks);
        m_channels->setVisible(locks);
        // Picks the first user when the channel lists appear with nobody selected. An empty list
        // stays without a selection.
        if (locks && !selectedUser())
            m_users->setCurrentRow(0);
        // Called directly too, since currentRowChanged isn't emitted when the row stays the same.
        showChannels();
        // The inner layout has to take in the shown or hidden channel lists before the outer one,
        // or sizeHint() would still give the former size.
        m_channels->parentWidget()->layout()->activate();
        layout()->activate();
        resize(sizeHint());
    }

    void showChannels()
    {
        const base::RemoteUser *user = selectedUser();
        // Without a selected user both lists end up with no ticks.
        m_full->tick([&](int channel) { return user && user->access[channel] == ChannelAccess::Full; });
        m_readOnly->tick(
            [&](int channel) { return user && user->access[channel] == ChannelAccess::ReadOnly; });
        // With no users at all the button stays enabled, so that setChannels() can still offer to
        // switch the lock off.
        m_set->setEnabled(user || m_users->count() == 0);
    }

    // Locking needs the authentication, and takes it along both ways.
    bool switchLocking(bool on)
    {
        const bool isAllowed = askAdministrator();
        if (isAllowed)
            remoteUsers().LockChannelByUser = remoteUsers().UseAuthentication = on;
        // Needed after a refusal as well: Qt has already flipped the clicked box, and this sets it
        // back from the settings.
        showSwitches();
        return isAllowed;
    }

    void clickLocking(bool on)
    {
        if (switchLocking(on))
            platform::notify(
                {.text = on ? "Add User, or click existing User to set up Channels."
                            : "You have successfully disabled the Lock Channels by User feature.\n"
                              "Settings will be retained but not used."});
    }

    void clickAuthentication(bool on)
    {
        // Switching the authentication off under an active lock ends the lock too, and so goes
        // through the administrator's password. Otherwise the switch takes effect without one.
        if (!on && remoteUsers().LockChannelByUser)
            clickLocking(false);
        else
            remoteUsers().UseAuthentication = on;
    }

    void askAuthentication()
    {
        // The flag is cleared whatever the other conditions say, so one change of the users leads
        // to one question at most. It is asked only if there are users and the authentication is
        // off.
        if (std::exchange(m_hasChangedUsers, false) && !remoteUsers().UseAuthentication
            && !remoteUsers().users.empty()
            && platform::confirmCarefully("Without \"Use authentication\" everybody can drive the tester, "
                                          "not only these users. Switch it "
                                          "on? Programs that don't log in are then refused."))
            remoteUsers().UseAuthentication = true;
    }

    void askUser()
    {
        // The settings file keeps no blanks around it.
        const QString user = platform::askText(addCaption, "Enter user ID").value_or(QString()).trimmed();
        // The ID is checked before the password is asked for, so a bad one costs no second prompt.
        // addUser() finds duplicates only afterwards.
        if (!orTell(checkUserId(user)) || !orTell(addUser(user, askNewPassword())))
            return;
        m_hasChangedUsers = true;
        m_users->addItem(user);
        // Selects the new user so that channels can be assigned straight away. Without the lock
        // the channel lists are hidden.
        if (remoteUsers().LockChannelByUser)
            m_users->setCurrentRow(m_users->count() - 1);
    }

    void removeUser()
    {
        if (!selectedUser())
            return;
        const int index = m_users->currentRow();
        // Deselecting first blanks the channel lists and keeps Qt from moving the current row, and
        // so calling showChannels(), while the rows and users are out of step.
        m_users->setCurrentRow(-1);
        remoteUsers().users.erase(remoteUsers().users.begin() + index);
        m_hasChangedUsers = true;
        // takeItem() hands the item over to the caller, who has to delete it.
        delete m_users->takeItem(index);
    }

    void askPassword()
    {
        // A failed change leaves the flag as earlier changes set it.
        if (base::RemoteUser *user = selectedUser())
            m_hasChangedUsers |= orTell(changePassword(*user, askNewPassword()));
    }

    void setChannels()
    {
        // With no tick in either list nothing is assigned. Yes or Escape returns to the form,
        // while No tries to switch the lock off, which asks for the administrator's password.
        if (!m_full->hasTicks() && !m_readOnly->hasTicks()) {
            if (platform::ask({.text = "There are no user channels assigned. Retry and assign users?",
                               .severity = platform::Severity::Warning,
                               .buttons = {Button::Yes, Button::No},
                               .escape = Button::Yes})
                == Button::No)
                switchLocking(false);
            return;
        }
        base::RemoteUser *user = selectedUser();
        if (!user)
            return;
        for (int channel = 0; channel < user->access.count(); ++channel) {
            // The full list is looked at first, so a channel ticked in both gets full access.
            user->access[channel] = m_full->isTicked(channel)       ? ChannelAccess::Full
                                    : m_readOnly->isTicked(channel) ? ChannelAccess::ReadOnly
                                                                    : ChannelAccess::None;
        }
        platform::notify(
            {.text = "Channel assignments exclusive to " + user->UserID + " set. Save upon form Close."});
        // The rights are already in memory, and it is closing that stores them.
        m_close->setText("Save and Close");
    }

    QCheckBox *m_authentication = checkBox("UseProtectionCB", "Use authentication");
    QCheckBox *m_locking = checkBox("TvkNetLockChanByUserCB", "Lock Channel by User");
    QCheckBox *m_log = checkBox("LogTvkNetCB", "Log TvkNet communication", isLogging());
    // Turns days back into minutes. Rounding absorbs what the division by 1440 in done() loses, so
    // that 30 minutes come back as 30.
    QSpinBox *m_timeOut = spinBox("TimeOutSE", 1, longestTimeOut,
                                  qRound(remoteUsers().TvkNetAuthenticationTimeOut *minutesPerDay));
    QListWidget *m_users = new QListWidget;
    ChannelTicks *m_full = new ChannelTicks("UserAsnFAChkLB", base::channelCount());
    ChannelTicks *m_readOnly = new ChannelTicks("UserAsnROChkLB", base::channelCount());
    QPushButton *m_set = button("SetAsnChnsBtn", "Set", [this] { setChannels(); });
    // Members are initialized in the order of their declaration, so this has to stay below the two
    // lists and the button it holds.
    QWidget *m_channels = column({row({group("Full-Access", m_full), group("Read-Only", m_readOnly)}),
                                  row({stretch, m_set}), stretch});
    QPushButton *m_close = nullptr;
    bool m_hasChangedUsers = false;
};

} // namespace

Unit &setupFormUnit()
{
    return slot;
}

extern "C" void TvkNetSetup()
{
    base::guarded(Place::TvkNetSetup, [] { slot->open([] { return new TTvkNetSetupForm; }, Qt::NonModal); });
}

extern "C" qint32 TvkNetSetupVisible()
{
    // isLoaded() is tested first, so the window is reached for only when there is one.
    return records::wordBool(slot.isLoaded() && slot->isVisible());
}

} // namespace engine::remote
