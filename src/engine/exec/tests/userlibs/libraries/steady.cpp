// Asks for 1.5 A, for no number while VAR3 is 1 and for VAR3 below 0, counts its loads in VAR1, gives the
// verdict that stands in VAR2, and notes a suspension in VAR4.
#define TREVIK_STEP_LIBRARY
#include "trevik_userlib.h"

#include <cstdio>

static float loads = 0;

int32_t OnLoad(TREVIK_CALL, TREVIK_READINGS, TUserDllTestInfo *Info)
{
    return 1;
}

int32_t OnLoadRevB(TREVIK_CALL, const TUserDllCallbacks *Callbacks)
{
    const TUserVariableSet count = {0, 1, ++loads};
    return Callbacks->SetUserVariable(&count);
}

int32_t OnStepStartRevA(TREVIK_CALL, uint8_t Step, TREVIK_READINGS, TUserDllTestInfoRevA *Info,
                        TREVIK_SERVICES)
{
    return MessageProc("Begun", Step, int32_t(Limits->MaxV), 0);
}

int32_t GetSetpointRevB(TREVIK_CALL, uint8_t Step, TUserSetpoints *Setpoints,
                        const TUserDllCallbacks *Callbacks)
{
    const TUserVariables *variables = nullptr;
    Callbacks->GetUserVariables(&variables);
    const float celsius = variables->Var[4];
    char text[40];
    snprintf(text, sizeof text, celsius > 60 ? "Gas! Take it out at %.1f C" : "The cell has %.1f C", celsius);
    if (celsius > 40)
        Callbacks->ReportUserMessage(text, 0, 0, 1);
    Setpoints->I = variables->Var[2] == 1 ? 0.0f / 0.0f : variables->Var[2] < 0 ? variables->Var[2] : 1.5f;
    Setpoints->StepFlag = int32_t(variables->Var[1]);
    return 0;
}

int32_t OnSuspendRevB(TREVIK_CALL, uint8_t Step, const TUserDllCallbacks *Callbacks)
{
    const TUserVariableSet isSuspended = {0, 4, 1};
    return Callbacks->SetUserVariable(&isSuspended);
}

int32_t OnUnLoadRevA(TREVIK_CALL, TREVIK_SERVICES)
{
    return MessageProc("电池电压过高停", 0, 0, 0);
}
