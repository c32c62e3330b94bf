#pragma once

#include <functional>

class QAbstractButton;

namespace widgets {

// For a button that stops what it has started. While it `wouldStart`, it takes no press of the mouse that
// follows the last one as quickly as in a double click: whoever clicks "Stop" twice or more wants it to stay
// off. A press that stops is always taken, and so are keys.
void ignoreQuickStarts(QAbstractButton &button, std::function<bool()> wouldStart);

} // namespace widgets
