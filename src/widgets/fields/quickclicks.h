#pragma once

#include <functional>

class QAbstractButton;

namespace widgets {

// For the whole program, installed by applyLook(). Of a double click, or an Enter pressed twice, the second
// half counts only in the window that had the first, and not if that has been shown since: whoever clicks
// twice has not read what has come up under the pointer, nor what lies behind a window that has closed.
// A letter with Alt clicks its button at once, before the next key, and counts as the first half of that.
void guardQuickClicks();

// To be called before a question whether to stop something is shown: there a quick Enter counts.
void awaitQuickEnter();

// For a button that stops what it has started. While it `wouldStart`, it takes no press of the mouse, Enter,
// blank or letter that follows the last one as quickly as in a double click: whoever clicks "Stop" twice or
// more wants it to stay off. A press that stops is always taken.
void ignoreQuickStarts(QAbstractButton &button, std::function<bool()> wouldStart);

} // namespace widgets
