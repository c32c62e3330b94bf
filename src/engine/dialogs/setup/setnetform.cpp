/*
 * Opens the window for choosing a network adapter and reports whether it is showing, with one
 * window slot behind both exports.
 */
#include "engine/dialogs/setup/setnetform.h"

#include "boards/windows/setnetform.h"
#include "engine/api/dialogs.h"
#include "engine/base/events/guard.h"
#include "engine/base/state/shared.h"
#include "engine/dialogs/places.h"
#include "platform/texts/text.h"
#include "widgets/windows/windowslot.h"

namespace engine::dialogs {
namespace {

constinit UnitOf<widgets::WindowSlot> slot;

} // namespace

Unit &setNetUnit()
{
    return slot;
}

extern "C" void SetNetAdapter(const char *systemFolder)
{
    base::guarded(Place::SetNetAdapter, [&] {
        const QString folder = platform::fromAnsi(&base::required(systemFolder));
        // An empty folder text falls back to the SysPath of the shared paths.
        slot->open(
            [&] { return new boards::TSetNetForm(folder.isEmpty() ? base::shared().paths.SysPath : folder); },
            Qt::NonModal);
    });
}

extern "C" qint16 SetNetAdapterVisible()
{
    // Asked in this order, the slot's window is not touched before the slot is loaded.
    return records::wordBool(slot.isLoaded() && slot->isVisible());
}

} // namespace engine::dialogs
