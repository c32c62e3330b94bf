#pragma once

#include <functional>

class QObject;
class QWidget;

namespace widgets {

// From now on the program refuses to be ended by a log-out, or as the computer is switched off, wherever
// `refuses` says so. `answer` then tells the operator why, or asks him.
void answerLogouts(QObject &owner, std::function<bool()> refuses, std::function<void()> answer);

// Where `isUnsaved` says so, a log-out is refused, and the window closes instead, which asks as always. Not
// every desktop would wait for the answer. Whoever logs out may be gone by then, so `comeToRest` first ends
// what nobody would watch.
void closeBeforeLogout(QWidget &window, std::function<bool()> isUnsaved,
                       std::function<void()> comeToRest = {});

} // namespace widgets
