#pragma once

#include "platform/result.h"

// Passwords in files that others may read. The key lies with the user's own settings, so that a copy of such
// a file tells nothing.
namespace notify {

Result<QString> protectSecret(const QString &secret);
bool isProtected(const QString &stored);
Result<QString> revealSecret(const QString &stored);

} // namespace notify
