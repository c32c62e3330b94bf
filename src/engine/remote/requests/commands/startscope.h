#pragma once

#include "engine/base/neighbours/startrequest.h"
#include "engine/base/unit.h"
#include "engine/remote/users/sessions.h"

#include <functional>
#include <optional>
#include <set>

// What surrounds a start on a client's behalf.
namespace engine::remote {

Unit &requesterUnit();

// For as long as it lives, the start routine passes over the channels that aren't the client's to start, or
// aren't among `channels` if these are given, and asks the operator for no initial data.
class OnBehalfOf
{
public:
    explicit OnBehalfOf(const Client &client, std::optional<std::set<int>> channels = {});
    ~OnBehalfOf();
    Q_DISABLE_COPY_MOVE(OnBehalfOf)

private:
    qint16 m_initializationScreen;
};

// True while no client's start is under way.
bool requesterMayStart(int channel);

// Makes the selected channels available, so that a start takes none of them. `spared` stays as it is.
std::vector<int> setSelectionAside(int spared = -1);
// Selects those again that are still available, and for which `isKept` holds.
void restoreSelection(const std::vector<int> &channels, const std::function<bool(int)> &isKept);

// Selects an available channel and starts it. After a refusal it is available again.
StartResult startAlone(int channel, const StartRequest &request, const Client &client);
// Takes what is the client's to take (`choice.h`).
StartResult startSelection(const StartRequest &request, const Client &client);
// For a start that is refused before it gets there.
void refuseSelection(const Client &client);

// Clients know the refusals up to 25.
quint16 wireCodeOf(StartResult result);

} // namespace engine::remote
