#pragma once

#include "engine/base/unit.h"
#include "engine/start/procedures/calltree.h"
#include "records/starttest.h"

#include <optional>

namespace engine::start {

// What a request leaves for the download beyond the channel's position record, which follows seconds later.
struct PendingStart {
    records::StartKind kind = records::StartKind::SelectedChannels;
    records::TAdvancedStartData advanced{}; // all zeros unless it is an advanced start or a jump
    std::optional<ProcedureFile> jumpProcedure;
    QString swappedPath; // where that stands in for the test's own

    bool isJump() const { return advanced.AdvStart && advanced.JumpStart; }
};

Unit &pendingStartsUnit();

// From the request until the channel is loaded or given up.
PendingStart &pendingStart(int channel);
// After a jump start the procedure's own file takes its place again.
void dropPendingStart(int channel);

} // namespace engine::start
