#pragma once

#include "engine/base/unit.h"
#include "engine/remote/users/sessions.h"

#include <optional>
#include <set>

// The channels that each client has selected for its next start. Operators' clicks mark free channels for
// hours, and other clients select cells of their own: a client that selects drives only what it has selected.
namespace engine::remote {

Unit &choiceUnit();

// A client names channels for its next start, of which none may be free. Others that its last start was
// refused for are released, or the next one would drive them by another procedure.
void beginChoice(const Client &client, const std::set<int> &named);
void choose(int channel, const Client &client);
// By an empty bit map. From then on it starts what others select, as if it had never selected anything.
void endChoice(const Client &client);
// Somebody has released all that was selected. Where nothing is left of a client's choice, that holds back
// only its own starts from now on.
void dismissLostChoices();
// Its connection is closed. Some clients open one for each request, so others may start what it has selected.
void leaveChoice(const Client &client);

bool mayStart(int channel, const Client &client);
// What a client's start of the selection may take; nothing where that is all that is selected.
std::optional<std::set<int>> channelsToStart(const Client &client);
// That start is over. It was refused for those of the channels that are still selected.
void noteStart(const Client &client, const std::set<int> &channels);
// The channel is neither selected nor waiting for its start any more.
void followChosen(int channel);

} // namespace engine::remote
