#pragma once

#include "engine/base/unit.h"

#include <vector>

// The channels that clients have selected themselves. An operator's clicks mark free channels for hours, and
// a client that selects its channels before it starts them must not drive his cells.
namespace engine::remote {

Unit &choiceUnit();

// A client selects channels, of which none may be free.
void beginChoice();
void choose(int channel);
// Somebody has deselected it, or it is started.
void dropChoice(int channel);
// A client's start has taken the selection, or a client has cleared it. What is still selected was chosen by
// others, and stays so.
void endChoice();

// Whether clients have chosen anything since their last start. Then the next one takes only that.
bool hasChoice();
bool isChosen(int channel);

} // namespace engine::remote
