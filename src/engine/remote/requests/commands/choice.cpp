#include "engine/remote/requests/commands/choice.h"

#include "engine/base/state/availability.h"
#include "engine/base/state/shared.h"
#include "records/channelstate.h"

#include <set>

namespace engine::remote {
namespace {

struct Choice {
    bool isMade = false; // also when nothing is left of it
    std::set<int> channels;
};

constinit UnitOf<Choice> choice;

} // namespace

Unit &choiceUnit()
{
    return choice;
}

void beginChoice()
{
    choice->isMade = true;
}

void choose(int channel)
{
    choice->channels.insert(channel);
}

void dropChoice(int channel)
{
    choice->channels.erase(channel);
}

void endChoice()
{
    std::erase_if(choice->channels,
                  [](int channel) { return base::stateOf(channel) != records::ChannelState::Selected; });
    choice->isMade = !choice->channels.empty();
}

bool hasChoice()
{
    return choice->isMade;
}

bool isChosen(int channel)
{
    return choice->channels.contains(channel);
}

} // namespace engine::remote
