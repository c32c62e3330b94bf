#pragma once

#include "engine/base/neighbours/remote.h"
#include "engine/base/neighbours/start.h"
#include "engine/base/unit.h"
#include "engine/start/files/calledfiles.h"
#include "records/starttest.h"

#include <QByteArray>

#include <memory>
#include <optional>

namespace engine::start {

struct StoppedTest;

// What a request leaves for the download beyond the channel's position record, which follows seconds later.
struct PendingStart {
    records::StartKind kind = records::StartKind::SelectedChannels;
    records::TAdvancedStartData advanced{}; // all zeros unless it is an advanced start or a jump
    // The file as it was when the start was asked for, the same for all of its channels; empty when it could
    // not be read. Nothing when the program has ended since.
    std::optional<QByteArray> procedure;
    CalledFiles calledFiles; // likewise; those of a test that only goes on lie beside the procedure's copy
    std::optional<QByteArray> initialData; // as entered for this start; nothing when the program has ended
    std::shared_ptr<const StoppedTest> before; // the test that the request changes
    bool isResumedLine = false;                // of a regime: its procedure may have been corrected meanwhile
    bool isLeftToOperator = false;             // who has to confirm it before it is loaded
    bool isOfClient = neighbours::remote().isServingRequest();

    bool isJump() const { return advanced.AdvStart && advanced.JumpStart; }
};

Unit &pendingStartsUnit();

// From the request until the channel is loaded or given up.
PendingStart &pendingStart(int channel);
void dropPendingStart(int channel);

// What the position's file is to hold until the channel's new procedure has been prepared; nothing for a new
// test.
const neighbours::StoppedTest *testBeforeChange(int channel);

} // namespace engine::start
