#pragma once

#include "calibration/core/equipment/calibrationequipment.h"
#include "calibration/core/equipment/caloutput.h"
#include "calibration/core/equipment/meter.h"
#include "calibration/core/link/commands.h"
#include "calibration/core/results/criteria.h"
#include "calibration/core/results/verifylogs.h"
#include "calibration/core/run/run.h"
#include "calibration/core/settings/settings.h"

namespace calibration {

// What all tabs work on.
struct Session {
    Tester tester;
    Settings settings;
    BoardLink link;
    SwitchedOn switchedOn{tester};
    Commands commands{tester, link, switchedOn};
    CalOutput output{tester, commands};
    CalibrationEquipment equipment{settings.equipment, link, switchedOn};
    Meter meter{settings, tester};
    Sequence equipmentSteps; // what goes on without a window or a run

    VerifyData verifyData;
    VerifyLogs verifyLogs{tester};
    AdvancedVerify advancedVerify;
    NewConstants newConstants;
    FailedCalibrations failedCalibrations;
    Run run{*this};

    int channel = 0; // the one that is shown
    AuxPanel auxPanel;
    bool DebugMode = false;
    bool ChangesMade = false;     // of the settings, since they were saved
    bool AdminPrivileges = false; // the administrator's password was given
    bool AutoCalSourcing = false; // the auto-calibrator sources a current
    bool isISO = false;           // "ISO Calibration" is ticked
    int TesterReads = 10;         // for each point of an ISO calibration
    bool SkipImmACAL = false;     // no second one within a day
    bool savesActivity = false;   // after each run

    int voltageMeasureDelay = 0;                                 // ms, "V Meas. Delay"
    ControlType currentCalControl = ControlType::ConstantOutput; // while currents are calibrated
    // Seconds for which a channel is on in range 1, in addition to the usual ones.
    double Range1InitOnTime = 0, Range1VerifyOnTime = 0, Range1CalOnTime = 0;

    // As the logs hold them, for the channels as they are numbered now. Says what is damaged.
    QStringList loadVerifications();
};

} // namespace calibration
