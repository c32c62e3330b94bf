// A ParSTAT's library that aborts when it looks for an instrument.
#pragma GCC visibility push(default)
#include "records/devices/versastatapi.h"
#pragma GCC visibility pop

#include <cstdlib>

const char *Instrument_FindNext(int32_t, int32_t, int32_t *)
{
    std::abort();
}
