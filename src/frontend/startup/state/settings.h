#pragma once

#include "records/system.h"

#include <QString>

namespace frontend {

// What System.ini and its companions say. The engine reads the base record in place.
struct Settings : records::TSystemRecord {
    // [System_Settings]
    QString Net_Adapter_Name;
    QString chamberAddress; // Environmental_Chamber_IP
    int Type18MaxChamber = 0;
    int Type18BrdNum = 0;
    int Formation_WD_Timeout = 0;

    // [Misc_Options]
    bool Enable_Password = false;
    QString Default_Filename;
    int Advanced_Start_Screen = 0;
    int IntermediateTimeout = 0;
    bool FileRemCtrl = false;
    int ScientificAnnotation = 0;
    int VoltFlag = 1, AmpFlag = 1, WattFlag = 1; // 0 asks for the milli unit
    bool offerVGain = false;                     // the key UseVGain, whatever the system type
    bool offerAbsTRepAlign = false;              // the key UseAbsTRepAlign, likewise
    bool UseRegime = false;
    int AutoComplete = 0;
    bool OnlySelectOneChannel = false;
    int ManProcEntry = 0;

    // [R340_Settings]
    int Debug01 = -1;

    bool hasSmartBatteryBoards() const
    {
        return Smart_Battery_Boards > 0 || SMB2_Boards > 0 || SMB3_Boards > 0 || SMB4_Boards > 0;
    }

    // System types 1 to 3, whose boards have 256 or 32 positions.
    bool hasWideBoards() const { return SystemType >= 1 && SystemType <= 3; }
};

struct Paths {
    QString TrevikPath; // the installation's root
    QString SysPath;    // this system's folder
    QString SystemID;
};

// The section [QuickView]. Colours have red in their low byte.
struct QuickViewSettings {
    int ValueMode = 0;
    int BackColorMode = 0;
    qint32 FixedColor = 0x00FFFF;
    qint32 VColorHi = 0x0000FF;
    qint32 VColorOK = 0x00FF00;
    qint32 VColorLo = 0xFF0000;
    float VBandHi = 4.2f;
    float VBandLo = 3;
    int YRangeMode = 0;
    float YFixedScaleV = 0.1f;
    float YFixedScaleMinV = 3;
    float YFixedScaleMaxV = 4.5f;
    int XDuration = 60; // the seconds that a trace covers
    int LockCB = 0;
};

} // namespace frontend
