#pragma once

#include "platform/result.h"

// The one way in which the system keeps a password: as a salted hash. Hashing is slow on purpose, so it runs
// on a thread of its own while the caller waits as for the operator, with windows alive and boards polled.
namespace passwords {

// Printable ASCII, and different each time.
QString hash(const QString &password);
bool isHashed(const QString &stored);

// What is not hashed is an older, plain password. Letter case matters.
bool verify(const QString &stored, const QString &typed);

// The setting [Passwords] CustomerService of System.ini, which guards the service commands of all windows. It
// is written at its first use; a plain password put there by hand is replaced by its hash.
Result<bool> isServicePassword(const QString &systemIni, const QString &typed);

} // namespace passwords
