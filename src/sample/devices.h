#pragma once

#include "platform/inifile.h"

// The settings that fit the program DeviceSimulator, and the analyzer board of BoardSimulator.
namespace sample {

void addDevices(platform::IniFile &systemIni);
QByteArray cellBalanceIni();                 // three balancers on channel 1
QByteArray smartBatterySetup(int positions); // each reads voltage, current, temperature and charge
QByteArray packProfile();

} // namespace sample
