#pragma once

namespace widgets {

// For the whole program, installed by applyLook(). Some window managers let a message box be minimised, which
// locks the other windows with nothing to say why: it comes back as soon as one of them is on the screen.
void bringBackMinimisedBoxes();

} // namespace widgets
