#pragma once

#include "platform/messages.h"

// Message boxes for which the caller waits.
namespace datamgmt {

using platform::confirm;
using platform::succeeded;
using platform::tell;

} // namespace datamgmt
