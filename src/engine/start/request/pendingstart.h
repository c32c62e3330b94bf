#pragma once

#include "engine/base/unit.h"
#include "engine/start/procedures/calltree.h"
#include "records/position.h"
#include "records/starttest.h"

#include <memory>
#include <optional>

namespace engine::start {

struct StoppedTest {
    explicit StoppedTest(int channel);

    records::VBPositionData position;
    records::VBPositionDataExt extension;
};

// What a request leaves for the download beyond the channel's position record, which follows seconds later.
struct PendingStart {
    records::StartKind kind = records::StartKind::SelectedChannels;
    records::TAdvancedStartData advanced{}; // all zeros unless it is an advanced start or a jump
    std::optional<ProcedureFile> jumpProcedure;
    QString swappedPath;                       // where that stands in for the test's own
    std::shared_ptr<const StoppedTest> before; // the test that the request changes

    bool isJump() const { return advanced.AdvStart && advanced.JumpStart; }
};

Unit &pendingStartsUnit();

// From the request until the channel is loaded or given up.
PendingStart &pendingStart(int channel);
// After a jump start the procedure's own file takes its place again.
void dropPendingStart(int channel);

} // namespace engine::start
