/*
 * Keeps one Firing and its window for the whole engine and offers them as C exports. Opening
 * creates the Firing on first use, begins it for the channel, loads the supply settings and then
 * shows the window. While the window is open, the start of the test asks the Firing for permission
 * and reports its end to it. The shutdown takes these apart in reverse, since the window refers to
 * the Firing.
 */
#include "engine/dialogs/firing/service.h"

#include "engine/api/dialogs.h"
#include "engine/base/events/guard.h"
#include "engine/base/events/safemessage.h"
#include "engine/base/state/channelnumbers.h"
#include "engine/base/state/shared.h"
#include "engine/dialogs/firing/firingcontrolform.h"
#include "widgets/windows/windowslot.h"

namespace engine::dialogs::firing {
namespace {

constexpr int firingPlace = 1540;

struct State {
    std::optional<Firing> firing; // from the first start until the shutdown
    widgets::WindowSlot window;
};

constinit UnitOf<State> state;

Result<void> openWindow(int channel)
{
    if (!base::shared().positions.has(channel))
        return failure(QString("There is no channel %1.").arg(base::shownNumber(channel)));
    Firing &firing = state->firing ? *state->firing : state->firing.emplace();
    firing.begin(channel);
    const Result<void> ready =
        loadSupplySettings().map([&](const TSET_TWO_EXT_PS &settings) { firing.rig.settings = settings; });
    if (ready)
        state->window.open([&] { return new TFiringControlForm(firing); }, Qt::NonModal);
    else
        base::ShowSafeMessage("The firing control can't be opened. " + ready.error());
    // Covers failed settings as well as a window that didn't appear: begin() has already run by
    // now and has to be taken back.
    if (!state->window.isVisible())
        firing.abort();
    return ready;
}

} // namespace

Unit &firingUnit()
{
    return state;
}

extern "C" void ShowFiringControlForm(qint32 Chan)
{
    if (!FiringControlVisible())
        base::guarded(firingPlace, [&] { return openWindow(qint16(Chan)); });
}

extern "C" qint16 FiringStartTest()
{
    return records::wordBool(
        base::guarded(firingPlace, false, [] { return state->firing && state->firing->mayStartTest(); }));
}

extern "C" qint16 FiringStartCancel()
{
    // A closed window is the sign of a cancelled start, so the answer is also true before the
    // window was first opened.
    return records::wordBool(!FiringControlVisible());
}

extern "C" void FiringStartEnded(qint16 requested)
{
    // A visible window implies a Firing, because openWindow() creates that first; hence no test of
    // the optional here.
    if (FiringControlVisible())
        base::guarded(firingPlace, [&] { state->firing->startEnded(requested != 0); });
}

extern "C" qint16 FiringControlVisible()
{
    return records::wordBool(base::guarded(firingPlace, false, [] { return state->window.isVisible(); }));
}

extern "C" void StopFiringControl()
{
    base::guarded(firingPlace, [] {
        if (!state->firing)
            return;
        if (state->window.isVisible())
            state->firing->abort();
        state->window.close();
        state->firing->rig.sequence.finish();
        state->firing.reset();
    });
}

} // namespace engine::dialogs::firing
