/*
 * Carries out the equipment actions of the options menu and the scan of equipment values, all on
 * the shared session. A scan replaces the session's settings with what a modal form gives, and a
 * service installation also saves them at once. The menu adjusts the times of range 1, opens a
 * window for switching by hand, and asks for the password on which that window's action depends.
 */
#include "calibration/windows/equipment/equipmentmenu.h"

#include "calibration/windows/equipment/handforms.h"
#include "calibration/windows/equipment/qrvalsform.h"
#include "calibration/windows/messages.h"
#include "passwords/passwords.h"
#include "widgets/fields/controls.h"
#include "widgets/windows/windowslot.h"

#include <QMenu>

namespace calibration {
void scanEquipment(QWidget *parent, Session &session, const std::function<void()> &changed)
{
    // The whole settings object is replaced below, so nothing is asked unless the run is idle.
    if (const auto idle = session.run.checkIdle(); !idle)
        return warn(idle.error());
    const QString folder = session.tester.paths().SystemPath;
    const bool isService = isServiceInstallation(folder);
    if (!confirm(isService ? "Scan in new equipment values and save to your CalibrateCS.ini?"
                           : "Do you wish to scan in new equipment values?"))
        return;
    TQRValsForm form(session.settings, parent);
    if (!widgets::runModal(form))
        return;
    session.settings = form.LoadEquipUnc();
    // Marked before the save, so values that could not be written still count as changed.
    session.ChangesMade = true;
    changed();
    if (!isService)
        return;
    if (const auto saved = saveSettings(folder, session.settings); !saved)
        complain(saved.error());
}

namespace {

// A cancelled box gives the usual time.
bool askTime(const char *title, const char *prompt, const QString &usual, double &seconds)
{
    const QString typed = platform::askText(title, prompt, usual).value_or(usual);
    const auto value = numberIn(typed);
    // `seconds` is written only after this test, so a refused entry leaves the earlier time. 0
    // passes, -0.1 doesn't.
    if (!value || *value < 0) {
        complain(QString("\"%1\" is no time in seconds.").arg(typed));
        return false;
    }
    seconds = *value;
    return true;
}

void adjustRange1Times(Session &session)
{
    constexpr char channelPrompt[] = "Enter extra time for channel to be on (sec).";
    // The chain stops at the first refused entry: if the second is no number, the first time is
    // already stored and the third isn't asked for. Cancelling doesn't stop it, but stores 0.5 or
    // 0.35 and goes on.
    std::ignore = askTime("Initialization ON Time", "Enter extra initialization ON time (sec).", "0.5",
                          session.Range1InitOnTime)
                  && askTime("Verify Channel ON Time", channelPrompt, "0.35", session.Range1VerifyOnTime)
                  && askTime("Calibrate Channel ON Time", channelPrompt, "0.35", session.Range1CalOnTime);
}

void askPrivileges(Session &session)
{
    const auto typed = platform::askSecret("Administrator Privileges", "Please enter password.");
    if (!typed)
        return;
    const auto matches = passwords::matchesSetting(session.tester.paths().inSystem("System.ini"),
                                                   passwords::customerService, *typed);
    // A wrong password, or a failed lookup, also takes away privileges given before. Only a
    // cancelled box, which has returned above, leaves them.
    session.AdminPrivileges = matches.value_or(false);
    if (!matches)
        complain(matches.error());
    else if (!*matches)
        warn("Incorrect password");
}

} // namespace

void addEquipmentActions(QMenu &options, Session &session, std::function<void()> changed)
{
    const auto add = [&](const char *name, const char *caption, auto triggered) {
        QAction *action = widgets::action(&options, {.name = name, .caption = caption}, triggered);
        options.addAction(action);
        return action;
    };
    add("mnuAdjustR1Time", "Adjust Range 1 times", [&session] { adjustRange1Times(session); });
    // Shared with the action's function, since this local pointer is gone when the action is
    // triggered.
    const auto byHand = std::make_shared<widgets::WindowSlot>();
    QAction *control = add("mnuTestTVKCalcontrol", "Test TVKCal control", [&session, byHand] {
        byHand->open([&] { return new TAutoCalNewForm(session, nullptr); }, Qt::NonModal);
    });
    control->setEnabled(session.AdminPrivileges);
    add("mnuAdminPswd", "Admin Settings Privileges", [&session, control, changed] {
        askPrivileges(session);
        control->setEnabled(session.AdminPrivileges);
        changed();
    });
}

} // namespace calibration
