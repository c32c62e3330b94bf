/*
 * Asks for the master password and compares it with the setting in System.ini; cancelling and an
 * empty entry both count as a silent no.
 */
#include "calibration/windows/masterpassword.h"

#include "calibration/windows/messages.h"
#include "passwords/passwords.h"

namespace calibration {

bool askMasterPassword(const Tester &tester)
{
    const QString typed = platform::askSecret("Enter Password", "Enter master password.").value_or(QString());
    if (typed.isEmpty())
        return false;
    const auto matches =
        passwords::matchesSetting(tester.paths().inSystem("System.ini"), passwords::master, typed);
    if (!matches)
        complain(matches.error());
    else if (!*matches)
        warn("Password NOT accepted");
    // If the comparison itself fails, the answer is no.
    return matches.value_or(false);
}

} // namespace calibration
