#pragma once

#include "engine/base/neighbours/remote.h"
#include "engine/base/unit.h"
#include "engine/remote/requests/dispatch.h"
#include "records/remote/message.h"

// What clients leave for the next start of a channel: its cycles, rate, name and comment.
namespace engine::remote {

Unit &startDataUnit();

struct TestName {
    int Chan = 0;
    QString Name;
};

// Replaces the list of names, and selects their channels. For the caller to do between `admit` and the
// request SetStartData, whose values go to each named channel that has none of its own. A channel that isn't
// the client's to change, or isn't free, is left out. Gives whether the archive has one of the names already;
// it stays on the list all the same.
bool setTestNames(const std::vector<TestName> &names, const TUDPData &request, const Client &client);

std::vector<neighbours::ChannelStartData> startDataFor(const std::vector<int> &channels);
void dropStartData(int channel);
// They were for the test that is now started or put away.
void useUpStartData(int channel);

} // namespace engine::remote
