#pragma once

namespace widgets {

// For the whole program, installed by applyLook(). Of a double click, or an Enter pressed twice, the second
// half counts only in the window that had the first, and not if that has been shown since: whoever clicks
// twice has not read what has come up under the pointer, nor what lies behind a window that has closed.
// A letter with Alt clicks its button at once, before the next key, and counts as the first half of that.
// Nor does a click slip; see forgiveSlippedClicks().
void guardQuickClicks();

} // namespace widgets
