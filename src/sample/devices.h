#pragma once

#include "platform/files/inifile.h"

// The settings that fit the program DeviceSimulator, and the analyzer board of BoardSimulator.
namespace sample {

void addDevices(platform::IniFile &systemIni);
QByteArray cellBalanceIni(); // three balancers on channel 1
void addChambers(platform::IniFile &systemIni);
inline constexpr char chamberFile[] = "EVType51.ini";
QByteArray chamberIni();                     // four chambers
QByteArray calibrationIni();                 // the meter and the shunts of the modular auto-calibrator
QByteArray smartBatterySetup(int positions); // each reads voltage, current, temperature and charge
QByteArray packProfile();

} // namespace sample
