#pragma once

#include "records/numbers.h"

namespace records {

// The values of Environmental_Chamber that the tester treats in a way of their own. A new type of chambers
// needs none, but a row in chambertypes.cpp.
enum ChamberMode : i16 {
    NoChambers = 0,
    ForgetfulChambers = 3, // they need their set point again every minute
    ForgetfulChambersToo = 4,
    SlowChambers = 14,   // they may hold the program up for some seconds
    AnalogChambers = 18, // on outputs that the front end sets
    ChambersWaitingForAll = 24,
    ChambersWithPowerFailTemperature = 44,
    CanChamberPerChannel = 62,
    SeveralChamberTypes = 1000,
};

} // namespace records
