#pragma once

#include "platform/result.h"

#include <QString>

namespace trayloader {

enum TrayLayoutChoice { NoTrayLayout = -1, RoundCells128, FlatPacks8, ImportedTrayLayout };

struct SystemSettings {
    QString ServerPath; // its folder "Trays" takes the tray load files
    bool UseCarrier = true;
    int TrayLayout = NoTrayLayout;
    int CarrierLayout = -1;
    QString TrayLayoutFN; // only of an imported layout
    QString RegimeFN;     // without folder; empty: the trays run no regime
    QString RegimeFolder; // not stored
};

// Also makes the folder of the regimes, where it is missing.
SystemSettings GetIni();
Result<void> SetIni(const SystemSettings &settings);

// Whether cells can be loaded with these settings.
Result<void> checkSettings(const SystemSettings &settings);

} // namespace trayloader
