// Throws at every step start, crashes above 4 V, and aborts above 4.7 V, also while it is loaded.
#define TREVIK_STEP_LIBRARY
#include "trevik_userlib.h"

#include <cstdlib>

static volatile int *volatile nowhere = nullptr;

int32_t OnLoadRevA(TREVIK_CALL, TREVIK_READINGS, TUserDllTestInfoRevA *Info, TREVIK_SERVICES)
{
    if (Data->Voltage > 4.7f)
        abort();
    Info->Head.LibraryVersion = 7;
    return 0;
}

int32_t OnStepStart(TREVIK_CALL, uint8_t Step, TREVIK_READINGS, TUserDllTestInfo *Info)
{
    throw Step;
}

int32_t GetSetpoint(TREVIK_CALL, TREVIK_READINGS, TUserSetpoints *Setpoints)
{
    Setpoints->I = 0.5f;
    if (Data->Voltage > 4.7f)
        abort();
    return Data->Voltage > 4 ? *nowhere : 0;
}
