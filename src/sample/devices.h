#pragma once

#include "platform/inifile.h"

// The settings that fit the program DeviceSimulator, and the analyzer board of BoardSimulator.
namespace sample {

void addDevices(platform::IniFile &systemIni);
QByteArray cellBalanceIni(); // three balancers on channel 1
QByteArray packProfile();
QByteArray analyzerSweep();

} // namespace sample
