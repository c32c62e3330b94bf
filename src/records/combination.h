#pragma once

#include "records/numbers.h"

namespace records {

#pragma pack(push, 1)

// A channel's TCombChan as combCh.cfg holds it.
struct StoredCombChan {
    i16 NumBlocked;
    float chgImax, disImax;
};

#pragma pack(pop)

static_assert(sizeof(StoredCombChan) == 10);

} // namespace records
