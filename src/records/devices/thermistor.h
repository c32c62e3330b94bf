#pragma once

#include "records/numbers.h"

#include <cstddef>

namespace records {

inline constexpr u8 noThermistor = 'o'; // a file that was never configured holds nothing else

#pragma pack(push, 1)

struct TThermoSensor {
    u8 Model; // 0 beta equation, 1 Steinhart-Hart
    u8 Spare1[19];
    float Beta;
    u8 Spare2[28];
    float A, B, C;
};

// R950AuxTherm.cfg: the thermistors on the auxiliary boards of the high-power model.
struct TThermoConfig {
    TThermoSensor Sensors[5];
    u8 AuxInputs[128]; // each input's sensor
};

#pragma pack(pop)

static_assert(sizeof(TThermoSensor) == 64 && offsetof(TThermoSensor, Beta) == 20
              && offsetof(TThermoSensor, A) == 52);
static_assert(sizeof(TThermoConfig) == 448);

} // namespace records
