#pragma once

#include "engine/base/unit.h"

#include <QString>

namespace engine::base {

Unit &safeMessagesUnit();

// Puts a text before the operator without waiting: the texts appear in order, one box at a time.
// 99 can wait; further ones are dropped. From any thread.
void ShowSafeMessage(const QString &text);

// The same with the next displayed event, if one is waiting.
void showNextEvent();

} // namespace engine::base
