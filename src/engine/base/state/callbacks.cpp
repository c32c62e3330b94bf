#include "engine/base/state/callbacks.h"

namespace engine::base {
namespace {

constinit UnitOf<FrontEndCallbacks> state;

template<typename Procedure>
Procedure store(Procedure FrontEndCallbacks::*slot, Procedure procedure)
{
    if (state.isLoaded())
        (*state).*slot = procedure ? procedure : FrontEndCallbacks().*slot;
    return procedure;
}

} // namespace

Unit &callbacksUnit()
{
    return state;
}

const FrontEndCallbacks &frontEnd()
{
    return *state;
}

extern "C" void SetMainTimerVBCallBack(Callback procedure)
{
    store(&FrontEndCallbacks::MainTimerVB, procedure);
}

extern "C" Callback SetDoEventsCallBack(Callback procedure)
{
    return store(&FrontEndCallbacks::DoEventsVB, procedure);
}

extern "C" TextCallback SetDispTextCallBack(TextCallback procedure)
{
    return store(&FrontEndCallbacks::DispText, procedure);
}

extern "C" IndexCallback SetInsertQuickViewDataCallBack(IndexCallback procedure)
{
    return store(&FrontEndCallbacks::InsertQuickViewData, procedure);
}

extern "C" IndexCallback SetHandleAutomatedTestCallBack(IndexCallback procedure)
{
    return store(&FrontEndCallbacks::HandleAutomatedTest, procedure);
}

extern "C" IndexCallback SetHandleType18CallBack(IndexCallback procedure)
{
    return store(&FrontEndCallbacks::HandleType18, procedure);
}

extern "C" IndexCallback SetSetEvChmbrVBCallBack(IndexCallback procedure)
{
    return store(&FrontEndCallbacks::SetEvChmbrVB, procedure);
}

extern "C" IndexCallback SetUpdateMsGrdCallBack(IndexCallback procedure)
{
    return store(&FrontEndCallbacks::UpdateMsGrd, procedure);
}

extern "C" IndexCallback SetStopEVChamberCallBack(IndexCallback procedure)
{
    return store(&FrontEndCallbacks::StopEVChamber, procedure);
}

extern "C" ModeCallback SetSetActiveColorsCallBack(ModeCallback procedure)
{
    return store(&FrontEndCallbacks::SetActiveColors, procedure);
}

extern "C" Callback SetClearAdvancedStartDataCallBack(Callback procedure)
{
    return store(&FrontEndCallbacks::ClearAdvancedStartDataVB, procedure);
}

} // namespace engine::base
