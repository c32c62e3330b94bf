#pragma once

#include "calibration/core/link/commands.h"
#include "calibration/core/settings/settings.h"

namespace calibration {

// What all tabs work on.
struct Session {
    Tester tester;
    Settings settings;
    BoardLink link;
    Commands commands{tester, link};

    int channel = 0; // the one that is shown
    AuxPanel auxPanel;
    bool DebugMode = false;
    bool ChangesMade = false;     // of the settings, since they were saved
    bool AdminPrivileges = false; // the administrator's password was given
    bool AutoCalSourcing = false; // the auto-calibrator sources a current
};

} // namespace calibration
