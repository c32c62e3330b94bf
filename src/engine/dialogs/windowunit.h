#pragma once

#include "engine/base/events/guard.h"
#include "engine/base/state/shared.h"
#include "widgets/windows/windowslot.h"

// The exports of a window that works on the tester's arrays, and so can't open before they are bound.
namespace engine::dialogs {

using WindowUnit = UnitOf<widgets::WindowSlot>;

template<typename Window>
void showWindow(WindowUnit &slot, int place, const auto &...arguments)
{
    base::guarded(place, [&]() -> Result<void> {
        if (!base::isBound())
            return failure("The window can't be opened before the tester is initialized.");
        slot->open([&] { return new Window(arguments...); }, Qt::NonModal);
        return {};
    });
}

inline bool isShown(const WindowUnit &slot)
{
    return slot.isLoaded() && slot->isVisible();
}

template<typename Window>
void toggleWindow(WindowUnit &slot, int place, const auto &...arguments)
{
    if (isShown(slot))
        slot->close();
    else
        showWindow<Window>(slot, place, arguments...);
}

} // namespace engine::dialogs
