#pragma once

#include "engine/base/unit.h"
#include "formats/canprofile.h"

// The engine does not talk to chambers itself: it passes the set points of the chamber table to the chamber
// controller, a program of its own, and takes the readings over. Chambers count from 1, channels from 0.
namespace engine::devices {

Unit &chamberExchangeUnit();

void InitEVChambers();
// One step of the chamber's exchange: sends a set point that is due, or looks whether it has been reached.
void ExchangeEVChamber(int chamber);
// For the kinds of chamber that forget their set point.
void RefreshEVChamber(int chamber);
// Asks for the stop of the channel's chamber, unless another channel uses it.
void ReleaseEVChamber(int channel);

// Sends all chambers to the temperature for a power failure, and ends the exchanges until that is over.
void SetChmbrPfTemp();
void setPowerFailActive(bool active);

// Chambers on a CAN link
bool chamberReportsFault(int chamber);
void claimCANChamber(int chamber);
void shutDownChamber(int chamber);
void reviveCANChamber(int chamber);
formats::CanData GetCANShareData(int channel); // the latest frame of the channel's own chamber

} // namespace engine::devices
