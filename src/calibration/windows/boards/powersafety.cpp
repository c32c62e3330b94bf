/*
 * Compares a board type with the power limits of one channel and lets the operator override a
 * doubt. A mild doubt takes one confirmation, a dangerous one a warning dialog and then a
 * password. The result is true when the save must not go on.
 */
#include "calibration/windows/boards/powersafety.h"

#include "boards/setup/settings.h"
#include "calibration/windows/messages.h"
#include "passwords/passwords.h"
#include "records/channel.h"
#include "widgets/fields/controls.h"
#include "widgets/windows/dialog.h"

namespace calibration {
namespace {

bool askToInsist(const QString &warning)
{
    widgets::Dialog dialog("TWarnForm", "WARNING!");
    // The fixed line break after "controller." would interrupt the word wrap set below.
    auto *text = dialog.add(
        widgets::label("WarningLabel", QString(warning).replace("controller.\n", "controller. ")), 1);
    text->setWordWrap(true);
    text->setMinimumWidth(text->fontMetrics().averageCharWidth() * 70);
    dialog.addButton(
        "SaveBtn", "Save", [&] { dialog.accept(); }, QDialogButtonBox::AcceptRole);
    QPushButton *quit = dialog.addButton(
        "QuitBtn", "Quit", [&] { dialog.reject(); }, QDialogButtonBox::RejectRole);
    // Escape and the initial focus both lead to "Quit", so a hasty key press doesn't save.
    dialog.setEscapeButton(quit);
    quit->setFocus();
    return widgets::runModal(dialog);
}

bool askPassword(const Tester &tester)
{
    const auto typed = platform::askSecret("Override Board Settings Safety", "Please enter password.");
    const auto matches = passwords::matchesSetting(tester.paths().inSystem("System.ini"),
                                                   passwords::boardSettings, typed.value_or(QString()));
    // An error means that the comparison itself failed. It counts as a refusal, just like a wrong
    // password.
    if (!matches)
        complain(matches.error());
    else if (!*matches)
        warn("Incorrect password");
    return matches.value_or(false);
}

} // namespace

bool CheckBoardPowerSafety(const Tester &tester, int channel, int brdType)
{
    constexpr float ofNewChannel = 0.5;
    const float charge = tester.ChParms[channel].chg.Plim, discharge = tester.ChParms[channel].dis.Plim;
    // A charge limit of 0 or 0.5 with no discharge limit means the channel was never set up. With
    // 0.5 and a discharge limit of 20 the check goes on.
    if ((charge == 0 || charge == ofNewChannel) && discharge == 0) {
        warn("Please set channel specifications first.");
        return true;
    }
    const auto doubt = boards::powerDoubt(tester.settings.SystemType, brdType, charge, discharge);
    if (!doubt)
        return false;
    // The password is asked for only after "Save" in the warning.
    if (doubt->isDangerous)
        return !askToInsist(doubt->warning) || !askPassword(tester);
    return !platform::confirmCarefully(doubt->warning);
}

} // namespace calibration
