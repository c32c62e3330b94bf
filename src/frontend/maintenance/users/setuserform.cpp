/*
 * Lets an administrator edit the switches and the users, one user at a time. m_shown remembers the
 * selected user as the fields first gave them, and editedUser() reads the fields back; where the
 * two differ, there is something unsaved. Every change goes through store(), which hands a copy of
 * userData() to a function and writes what that returns. After a change of the list, names and
 * fields are filled again from userData(), so the window follows what has been stored.
 */
#include "frontend/maintenance/users/setuserform.h"

#include "frontend/maintenance/users/useredits.h"
#include "frontend/startup/operator/alerts.h"
#include "widgets/fields/controls.h"
#include "widgets/fields/form.h"

namespace frontend {
namespace {

using namespace widgets;
using records::flagOf;
using enum records::Right;

// Paired with logoffNames by index, so both lists must keep one order: index 3 is 120 here and "2
// minutes" there.
constexpr std::array<qint16, 7> logoffSeconds = {0, 30, 60, 120, 300, 600, 1200};
const QStringList logoffNames = {"Immediately", "30 seconds", "1 Minute",  "2 minutes",
                                 "5 minutes",   "10 minutes", "20 minutes"};

} // namespace

SetUserForm::SetUserForm(QWidget *parent) : Dialog("SetUserForm", "Setup user rights", parent)
{
    auto *form = add(new Form);
    m_enable = form->add({}, checkBox("EnableCheck", "Enable password protection"));
    m_autoLogoff = form->add("Auto logoff", choice("AutoLogoffCombo", logoffNames));
    m_names = form->add("Username", choice("UserNameCombo", {}));
    m_password = form->add("Password", secretField("PWEdit"));
    m_password->setPlaceholderText("unchanged");
    add(row({button("AddUserBtn", "Add user", [this] { addUser(); }),
             button("RemoveUserBtn", "Remove user", [this] { removeUser(); }),
             button("SetUserBtn", "Save user", [this] { saveUser(); }), stretch}));
    add(row({operatorRights(), maintenanceRights()}));
    askBeforeLosing([this] { return unsaved(); });
    const auto close = [this] {
        if (!mayLose(unsaved(), "Close"))
            return;
        // Stores the list unchanged, for the checks of StoreUserData(): without an administrator
        // the protection goes off here. When storing fails, the window closes only if the question
        // is answered with yes.
        if (store([](UserData data) { return data; }) || confirm("Close the window all the same?"))
            accept();
    };
    setEscapeButton(addButton("CloseBtn", "&Close", close, QDialogButtonBox::RejectRole));

    // clicked and activated come only from the operator, so showSwitches() can set both controls
    // without storing again. currentIndexChanged also comes from code, which is why ResetForm()
    // and chooseUser() block it.
    connect(m_enable, &QCheckBox::clicked, this, &SetUserForm::storeSwitches);
    connect(m_autoLogoff, &QComboBox::activated, this, &SetUserForm::storeSwitches);
    connect(m_names, &QComboBox::currentIndexChanged, this, &SetUserForm::chooseUser);
    // Last, because it fills fields and boxes that the lines above must have made.
    ResetForm({});
}

QWidget *SetUserForm::operatorRights()
{
    QWidget *editor =
        rightBox("UseProcedureWorkbenchCheck", "Use Procedure Workbench", flagOf(UseProcedureWorkbench));
    QWidget *archive = rightBox("DeleteArchivedCheck", "Delete archived files", flagOf(DeleteArchived));
    auto *byChannel = new Form;
    m_channels = byChannel->add("Channels", textField("ChannelEdit"));
    m_channels->setToolTip("\"all\", or numbers and ranges such as 1-4,7");
    byChannel->add({}, rightBox("StartCheck", "Start tests", flagOf(StartTests)));
    byChannel->add({}, rightBox("SuspCheck", "Suspend, resume, reset", flagOf(SuspendResumeReset)));
    byChannel->add({}, rightBox("ArchiveCheck", "Archive complete tests", flagOf(ArchiveTests)));
    byChannel->add({}, rightBox("ForceCheck", "Force step", flagOf(ForceStep)));
    QWidget *box = group("Operator", column({editor, archive, group({}, byChannel), stretch}));
    box->setObjectName("OPGroupBox");
    return box;
}

QWidget *SetUserForm::maintenanceRights()
{
    QWidget *box = group(
        "Maintenance",
        column({rightBox("AdminCheck", "User administration", flagOf(UserAdministration)),
                rightBox("ResetCheck", "Reset controller board", flagOf(ResetBoard)),
                rightBox("SMBCheck", "Smart battery configuration", flagOf(SmartBatteryConfiguration)),
                rightBox("AsnAuxCheck", "Assign AUX channels", flagOf(AssignAux)),
                rightBox("CalAuxCheck", "Calibrate AUX channels", flagOf(CalibrateAux)),
                rightBox("SetOutputCheck", "Maintenance set output", flagOf(SetOutput)),
                rightBox("ChanSpecCheck", "Edit channel specifications",
                         flagOf(SetNotInUse) | flagOf(EditChannelSpecs)),
                rightBox("CombCheck", "Combine/uncombine", flagOf(Combine)),
                rightBox("CalCheck", "Calibration", flagOf(Calibration)),
                rightBox("BrdConfigCheck", "Controller board configuration", flagOf(BoardConfiguration)),
                rightBox("FraCheck", "EDA and FRA channel assignment", flagOf(FraAssignment)),
                rightBox("LanCheck", "LAN adapter", flagOf(LanAdapter)),
                rightBox("DispCheck", "Display settings", flagOf(DisplaySettings))}));
    box->setObjectName("MnGroupBox");
    return box;
}

// Enters each box with its flags in m_boxes, which ShowUser() and editedUser() go through; a new
// right needs no more than a call of this. One box may stand for two flags, as "ChanSpecCheck"
// does.
QCheckBox *SetUserForm::rightBox(const QString &name, const QString &caption, records::RightFlags flags)
{
    return m_boxes.emplace_back(checkBox(name, caption), flags).first;
}

void SetUserForm::showSwitches()
{
    m_enable->setChecked(userData().PasswordProtection);
    // Stored seconds that are not in the list, such as 90, show as index 0, while 300 gives index
    // 4.
    const auto logoff = std::ranges::find(logoffSeconds, userData().AutoLogoffSeconds);
    m_autoLogoff->setCurrentIndex(logoff == logoffSeconds.end() ? 0 : int(logoff - logoffSeconds.begin()));
}

void SetUserForm::ResetForm(const QString &selected)
{
    showSwitches();
    // Clearing and filling the list changes its index, and chooseUser() would then ask about
    // unsaved changes in the middle of it.
    const QSignalBlocker unnoticed(m_names);
    m_names->clear();
    for (const UserRecord &user : userData().Users)
        m_names->addItem(user.UserName);
    // findText() gives -1 for a name that is not there, which becomes 0, the first user.
    m_names->setCurrentIndex(std::max(m_names->findText(selected), 0));
    ShowUser();
}

void SetUserForm::chooseUser()
{
    // By now the list shows the new name, while the fields and m_shown still belong to the
    // previous user. A refusal therefore has to put only the name back, unnoticed, or this would
    // run again.
    if (mayLose(unsaved(), "Continue"))
        return ShowUser();
    const QSignalBlocker unnoticed(m_names);
    m_names->setCurrentText(m_shown.UserName);
}

void SetUserForm::ShowUser()
{
    // Null when the list is empty; then the fields are emptied and m_shown gets an empty name.
    const UserRecord *user = userData().find(m_names->currentText());
    m_password->clear();
    m_channels->setText(user ? shownChannels(user->Channels) : QString());
    for (const auto &[box, flags] : m_boxes)
        box->setChecked(user && (user->Rights & std::bit_floor(flags))); // of two flags, the later one
    // First the stored record, since editedUser() takes the name and the rights without a box from
    // m_shown. Then the same user as read back from the fields: the password becomes empty and two
    // flags of one box become equal. Otherwise unsaved() would report changes that nobody made.
    m_shown = user ? *user : UserRecord();
    m_shown = editedUser();
}

UserRecord SetUserForm::editedUser() const
{
    // Starts from the rights of m_shown, so flags that have no box survive a save. An empty
    // password stands for an unchanged one.
    UserRecord edited{m_shown.UserName, m_password->text(), storedChannels(m_channels->text()),
                      m_shown.Rights};
    for (const auto &[box, flags] : m_boxes)
        edited.Rights = box->isChecked() ? edited.Rights | flags : edited.Rights & ~flags;
    return edited;
}

QString SetUserForm::unsaved() const
{
    // An empty name means that no user is shown, so there is nothing to lose.
    const bool isChanged = !m_shown.UserName.isEmpty() && editedUser() != m_shown;
    return isChanged ? "Changes to user " + m_shown.UserName : QString();
}

// `change` works on a copy, and StoreUserData() runs only if it succeeds. An error of either one
// ends in the same alert, and userData() stays as it was.
bool SetUserForm::store(const std::function<Result<UserData>(UserData)> &change)
{
    // Events go on while a password is hashed.
    QWidget *focus = focusWidget();
    // Keeps the operator from starting a second change meanwhile. A disabled window loses its
    // focus, so the focus was noted before and is given back after.
    setEnabled(false);
    const Result<void> stored = change(userData()).and_then(StoreUserData);
    setEnabled(true);
    if (focus)
        focus->setFocus();
    if (!stored)
        alert(stored.error());
    // StoreUserData() may have turned the protection off, or may have failed; the box shows what
    // is in force either way.
    m_enable->setChecked(userData().PasswordProtection);
    return stored.has_value();
}

void SetUserForm::storeSwitches()
{
    // The seconds are taken over only when the list itself was used. A click on the check box
    // would otherwise replace a stored 90, shown as index 0, by 0.
    const bool logoffChanged = sender() == m_autoLogoff;
    const bool stored = store([&](UserData data) {
        data.PasswordProtection = m_enable->isChecked();
        if (logoffChanged)
            data.AutoLogoffSeconds = logoffSeconds.at(std::size_t(m_autoLogoff->currentIndex()));
        return data;
    });
    if (!stored)
        showSwitches();
}

void SetUserForm::addUser()
{
    // Asked before the login, because ResetForm() overwrites the fields afterwards.
    if (!mayLose(unsaved(), "Continue"))
        return;
    const std::optional<Login> login = askLogin("Enter new user name and password");
    // The new user is the last in the list, and its stored name is trimmed, so it is selected by
    // that name and not by the typed one.
    if (login && store([&](UserData data) { return withUserAdded(std::move(data), *login); }))
        ResetForm(userData().Users.back().UserName);
}

void SetUserForm::removeUser()
{
    const QString name = m_names->currentText();
    if (!name.isEmpty() && store([&](UserData data) { return withUserRemoved(std::move(data), name); }))
        ResetForm({});
}

void SetUserForm::saveUser()
{
    if (!userData().find(m_names->currentText()))
        return;
    const UserRecord edited = editedUser();
    const QString channels = m_channels->text();
    // A range that was not touched is not checked. A user whose stored channels this tester lacks
    // can thus still get other rights or a new password.
    const bool isStored = channels == shownChannels(m_shown.Channels);
    const auto save = [&](UserData data) {
        return (isStored ? Result<void>() : checkTypedChannels(channels)).and_then([&] {
            return withUserSaved(std::move(data), edited);
        });
    };
    // Reads the stored record again, which empties the password field and renews m_shown, so that
    // nothing counts as unsaved.
    if (store(save))
        ShowUser();
}

} // namespace frontend
