#pragma once

#include "engine/base/neighbours/remote.h"
#include "engine/base/neighbours/startrequest.h"

namespace engine::start {

// The operator enters data for each channel, and confirms them, in a window behind the start dialog.
bool areStartsConfirmed();

// What remote clients have left for the start of these channels. An operator who starts them is asked whether
// it is meant. That may take a while, so it is for the time before they are prepared.
std::vector<neighbours::ChannelStartData> confirmClientsData(const std::vector<int> &channels);

// Lets the prepared channels be loaded, unless the operator has to enter their initial data first.
// `asItStands`: he has nothing to add to this start.
void confirmStart(const StartRequest &request, bool asItStands, const std::vector<int> &prepared = {},
                  const std::vector<neighbours::ChannelStartData> &clientsData = {});

} // namespace engine::start
