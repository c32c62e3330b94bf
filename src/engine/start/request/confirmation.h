#pragma once

#include "engine/base/neighbours/startrequest.h"

namespace engine::start {

// The operator enters data for each channel, and confirms them, in a window behind the start dialog.
bool areStartsConfirmed();

// Lets the prepared channels be loaded, unless the operator has to enter their initial data first.
// `asItStands`: neither the operator nor a remote client has anything to add to this start.
void confirmStart(const StartRequest &request, bool asItStands);

} // namespace engine::start
