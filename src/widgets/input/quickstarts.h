#pragma once

#include <functional>

class QAbstractButton;

namespace widgets {

// For a button that stops what it has started. While it `wouldStart`, it takes no press of the mouse, Enter,
// blank or letter that follows the last one as quickly as in a double click: whoever clicks "Stop" twice or
// more wants it to stay off. A press that stops is always taken.
void ignoreQuickStarts(QAbstractButton &button, std::function<bool()> wouldStart);

// For a button that takes no second half of a double click at all, such as one that would end at once what
// the first half has started. Whoever clicks on is heard as soon as that is over, a key that is held down
// never.
void ignoreSecondHalves(QAbstractButton &button);

// For a press of its letter, which the button itself gets no event of.
bool noteWhetherQuickStart(QAbstractButton &button, quint64 stamp, bool isHeld);

} // namespace widgets
