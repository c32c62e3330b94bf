/*
 * Exports the calls that open the channel check and tell whether it is in use. Both work on one
 * State, whose uncertainty entries outlast a single window and are lent to each new form.
 */
#include "engine/calibration/windows/check/checkchannels.h"

#include "engine/api/calibration.h"
#include "engine/base/events/guard.h"
#include "engine/calibration/places.h"
#include "engine/calibration/windows/check/checkchanform.h"

namespace engine::calibration {
namespace {

struct State {
    bool isCalibrating() const { return form && form->isCalibrating(); }

    UncertaintyEntries uncertainties;
    QPointer<TCheckChanForm> form; // the slot doesn't tell of a hidden one
    widgets::WindowSlot slot;
};
constinit UnitOf<State> state;

} // namespace

Unit &checkChannelsUnit()
{
    return state;
}

extern "C" void CheckChanDLL()
{
    base::guarded(Place::CheckChannels, [] {
        if (!state->isCalibrating())
            state->slot.open([] { return (state->form = new TCheckChanForm(state->uncertainties)).data(); },
                             Qt::NonModal);
    });
}

extern "C" qint32 CheckChanDLLVisible()
{
    // isLoaded() is tested first, so that the question alone doesn't reach into a state that isn't
    // loaded.
    return records::wordBool(state.isLoaded() && (state->slot.isVisible() || state->isCalibrating()));
}

} // namespace engine::calibration
