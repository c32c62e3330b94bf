#pragma once

#include "platform/result.h"

namespace formats {

// For the file of a procedure or regime that is to be started. The tester takes names without the blanks
// around them, and would run another file.
Result<void> checkOuterBlanks(const QString &fileName);

} // namespace formats
