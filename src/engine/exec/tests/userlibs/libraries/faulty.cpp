// Throws at every step start, and crashes above 4 V.
#define TREVIK_STEP_LIBRARY
#include "trevik_userlib.h"

static volatile int *volatile nowhere = nullptr;

int32_t OnLoadRevA(TREVIK_CALL, TREVIK_READINGS, TUserDllTestInfoRevA *Info, TREVIK_SERVICES)
{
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
    return Data->Voltage > 4 ? *nowhere : 0;
}
