/*
 * Registers the functions that the engine calls back, most of them wrapped so that their failures
 * stay out of the engine. One of them, InsertQuickViewData, keeps a ring of voltage samples per
 * channel and needs QuickTraces to be sized before the engine calls it.
 */
#include "frontend/startup/engine/callbacks.h"

#include "frontend/startup/boards/autodisplay.h"
#include "frontend/startup/boards/type18.h"
#include "frontend/startup/engine/channelcommands.h"
#include "frontend/startup/engine/dll.h"
#include "frontend/startup/engine/events.h"
#include "frontend/startup/engine/mainloop.h"
#include "frontend/startup/state/channelcells.h"
#include "frontend/startup/state/mainwindow.h"
#include "frontend/startup/values/conversions.h"
#include "platform/time/datetime.h"

namespace frontend {
namespace {

constexpr double secondsPerDay = 86400;

void DispText(const char16_t *text)
{
    // Texts that arrive before the grid is ready are dropped.
    if (state().GridReady)
        mainWindow().showStatus(QString::fromUtf16(text));
}

// What fails in a window must not end the engine's work.
template<auto procedure, typename... Arguments>
void shielded(Arguments... arguments)
{
    // The procedure is a template argument, so each wrapper is a plain function whose address can
    // serve as a callback.
    quietly([&] { procedure(arguments...); });
}

} // namespace

void RegisterEngineCallbacks()
{
    dll::SetMainTimerVBCallBack(RunMainTimer);
    dll::SetDoEventsCallBack(DoEventsVB);
    dll::SetDispTextCallBack(shielded<DispText>);
    dll::SetInsertQuickViewDataCallBack(shielded<InsertQuickViewData>);
    dll::SetHandleAutomatedTestCallBack(shielded<HandleAutomatedTest>);
    dll::SetHandleType18CallBack(shielded<HandleType18>);
    dll::SetSetEvChmbrVBCallBack(shielded<SetEvChmbrVB>);
    dll::SetUpdateMsGrdCallBack(shielded<UpdateMsGrd>);
    dll::SetStopEVChamberCallBack(shielded<StopEVChamber>);
    dll::SetSetActiveColorsCallBack(shielded<SetActiveColors>);
    dll::SetClearAdvancedStartDataCallBack(ClearAdvancedStartData);
}

void InsertQuickViewData(int channel)
{
    const QuickViewSettings &quick = state().quickView;
    QuickViewTrace &trace = state().QuickTraces[channel];
    // With an XDuration of 60 and 10 samples, a call is ignored until more than 6 seconds have
    // passed since the last sample.
    const int samples = int(trace.Samples.size());
    const platform::DateTime now = platform::now();
    // A clock that was put back doesn't freeze the trace.
    if (std::abs(now - trace.LastSampleTime) * secondsPerDay <= double(quick.XDuration) / samples)
        return;

    trace.Samples[std::size_t(trace.NextSlot)] = state().status[channel].voltage;
    // After the last slot, 9 of 10, comes 0 again, which overwrites the oldest sample.
    trace.NextSlot = (trace.NextSlot + 1) % samples;
    trace.LastSampleTime = now;
    // The first sample outside the band decides the state, and later ones don't change it here. A
    // voltage equal to a limit is still inside.
    if (quick.LockCB >= 1 && trace.LockState == QuickViewTrace::InBand) {
        if (const float volts = channelVoltage(channel); volts > quick.VBandHi)
            trace.LockState = QuickViewTrace::AboveBand;
        else if (volts < quick.VBandLo)
            trace.LockState = QuickViewTrace::BelowBand;
    }
}

} // namespace frontend
