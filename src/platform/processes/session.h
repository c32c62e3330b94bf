#pragma once

#include <functional>

class QObject;

// The desktop asks the programs of its session before that ends, as at a log-out or before the computer is
// switched off. To refuse, a program waits for its turn, and another one's question may stay open for hours.
// Qt does that in an event loop, in which an alarm that lets events run between two stops would be stuck.
namespace platform {

// To call once there is an application, made with Qt::AA_DisableSessionManager.
void joinSession();

// From now on, while `owner` lives, the session isn't to end wherever `refuses` says so. `answer` then tells
// the operator why, or asks him.
void refuseLogouts(QObject &owner, std::function<bool()> refuses, std::function<void()> answer);

} // namespace platform
