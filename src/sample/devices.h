#pragma once

#include "platform/inifile.h"

// The settings that fit the program DeviceSimulator.
namespace sample {

void addDevices(platform::IniFile &systemIni);
QByteArray cellBalanceIni(); // three balancers on channel 1
QByteArray packProfile();

} // namespace sample
