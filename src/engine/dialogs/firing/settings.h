#pragma once

#include "metrology/twopoint.h"
#include "platform/result.h"

// The section [SET-TWO-EXT-PS] of System.ini.
namespace engine::dialogs::firing {

struct SupplyCalibration {
    metrology::Line V, I;
    metrology::Line T; // only its offset is applied, in 0.1 ms
};

struct TSET_TWO_EXT_PS {
    QString AgilentIP = "192.168.127.251", TDK_IP = "192.168.127.252";
    int TDK_Addr = 6;
    int Port = 6767;
    std::array<SupplyCalibration, 2> calibration;
};

// Writes every key back.
Result<TSET_TWO_EXT_PS> loadSupplySettings();
Result<void> storeCalibration(const TSET_TWO_EXT_PS &settings);

} // namespace engine::dialogs::firing
