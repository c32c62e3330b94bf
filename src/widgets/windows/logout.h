#pragma once

#include <functional>

class QObject;

namespace widgets {

// From now on the program refuses to be ended by a log-out, or as the computer is switched off, wherever
// `refuses` says so. `answer` then tells the operator why, or asks him.
void answerLogouts(QObject &owner, std::function<bool()> refuses, std::function<void()> answer);

} // namespace widgets
