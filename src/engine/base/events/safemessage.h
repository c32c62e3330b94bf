#pragma once

#include "engine/base/unit.h"

#include <QString>

namespace engine::base {

Unit &safeMessagesUnit();

// Puts a text before the operator without waiting: the texts appear in order, one box at a time.
// 99 can wait; further ones are dropped. From any thread.
void ShowSafeMessage(const QString &text);

// The same with the displayed event that the caller has just reported. Older ones wait for a client that
// asks.
void showNextEvent();

} // namespace engine::base
