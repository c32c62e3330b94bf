#pragma once

#include <functional>

class QWidget;

// A notice of the desktop, or a keyboard on the screen, may take the keys in the middle of a text. Where they
// were outside the program for less than a second, nothing typed is forgotten, marked or corrected. Behind
// another window of the program, or a longer while, all begins anew.
namespace widgets {

// For the fields, lists and tables of the whole program, installed by applyLook(). They get their FocusOut
// only once the keyboard is away for good, and neither that nor a FocusIn if it comes back before.
void keepTypingWhileAway();

// For whoever collects the keys of a window, as that gets its WindowDeactivate. `forget` is called once the
// keyboard is away for good, which may be at once, and not if it comes back before or the window is gone.
void onceKeyboardIsAway(QWidget &window, std::function<void()> forget);

} // namespace widgets
