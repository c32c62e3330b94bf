#pragma once

#include "engine/base/unit.h"

#include <QString>

#include <memory>

namespace engine::base {

Unit &safeMessagesUnit();

// Puts a text before the operator without waiting: the texts appear in order, one box at a time.
// 99 can wait; further ones are dropped. From any thread.
void ShowSafeMessage(const QString &text);

// The same with the displayed event that the caller has just reported. Older ones wait for a client that
// asks. `token` is held until the box is closed.
void showNextEvent(const std::shared_ptr<const void> &token = {});

} // namespace engine::base
