/*
 * Holds one map from channel number to what a request leaves for the loading of that channel, and
 * hands out its entries by reference. An entry is made on first access and lasts until it is
 * dropped.
 */
#include "engine/start/request/pendingstart.h"

#include "engine/base/state/shared.h"
#include "engine/start/files/channelfiles.h"
#include "engine/start/request/stoppedtest.h"
#include "records/positionext.h"

#include <map>

namespace engine::start {
namespace {

constinit UnitOf<std::map<int, PendingStart>> pending;

} // namespace

StoppedTest::StoppedTest(int channel)
    : neighbours::StoppedTest{base::shared().positions[channel], base::shared().positionExts[channel]},
      procedureCopy(procedureCopyOf(channel))
{}

Unit &pendingStartsUnit()
{
    return pending;
}

PendingStart &pendingStart(int channel)
{
    return (*pending)[channel];
}

void dropPendingStart(int channel)
{
    pending->erase(channel);
}

const neighbours::StoppedTest *testBeforeChange(int channel)
{
    // Looks up with find, since pendingStart would add an entry.
    const auto start = pending->find(channel);
    return start == pending->end() ? nullptr : start->second.before.get();
}

} // namespace engine::start
