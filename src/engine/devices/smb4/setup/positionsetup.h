#pragma once

#include "engine/devices/smb4/wire/messages.h"
#include "engine/devices/smbsetup/place.h"

namespace engine::devices::smb4 {

using namespace smb; // what all generations share

struct TQSCIPosSettings {
    bool QSCI_Configured = false;
    QString QSCI_DLL_Path, QSCI_Comments;
    bool QSCI_Loaded = false;
    bool QSCI_NeedToLoad = false; // it was loaded, and is to be again when the program starts
};

// With a plug-in the module reads `batteryList`, and SMB4Setup describes what the plug-in makes of that.
struct PositionSetup {
    TSMB4Setup SMB4Setup{};
    TSMB4Setup SMB4HeaderSetup{};
    TQSCIPosSettings plugin;
    TSMB4Setup batteryList{};

    const TSMB4PosSettings &moduleList() const
    {
        return plugin.QSCI_Loaded ? batteryList.Settings : SMB4Setup.Settings;
    }
};

struct SetupTables {
    std::vector<std::array<PositionSetup, positionsPerBoard>> boards;
    bool Verify_Unload = true;    // ask whether to save a position whose plug-in is unloaded
    bool Autosave_Unload = false; // the answer
};

} // namespace engine::devices::smb4
