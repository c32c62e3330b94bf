#pragma once

#include "procedure_editor/core/vocabulary/codes.h"

#include <QString>

// The tester installation that the editor serves.
namespace editor {

// Values of SystemType.
namespace systems {
inline constexpr int standard = 0;
inline constexpr int formation = 1;
inline constexpr int type2 = 2;
inline constexpr int primaryCell = 3;
inline constexpr int type4 = 4, type5 = 5, type6 = 6, type7 = 7;
inline constexpr int nextGeneration = 100;
} // namespace systems

// Values of CtrlBoardType.
inline constexpr int R821 = 1, R836 = 2, R828 = 3;

struct TSystemSettings {
    QString SystemID;
    QString TrevikPath;
    QString SystemPath;
    QString ProcPath;
    QString FRAProcPath;
    int ChanContBrd = 0;
    int AddInputBrd = 0;
    int SmartBatBrd = 0;
    int EVtype = 0;
    int UseEVC = 0;
    int UseCAN = 0;
    int SystemType = systems::standard;
    bool SystemR560 = false;
    int FRAType = 0; // -1 for analysers of different kinds
    QString Special_GUI;
    bool VESK_ENG_MODE = false;
    bool ParSTAT_AUTO = false;
    bool NG_Mode = false; // both installations were found, and the user chose NG
    bool FRAInUse = false;
    bool AllowSMBChargeStep = false;
    bool AllowFuncSetDifStep = false;
    int CtrlBoardType = 0;
    EndKinds ChamberEndTypes; // with chambers of several types
};

// One for the program, used on the UI thread.
TSystemSettings &systemSettings();

inline bool isNextGeneration()
{
    return systemSettings().SystemType >= systems::nextGeneration;
}

inline bool isFormationSystem()
{
    return systemSettings().SystemType == systems::formation;
}

} // namespace editor
