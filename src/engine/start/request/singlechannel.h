#pragma once

#include "engine/start/request/objection.h"
#include "records/starttest.h"

// The starts that address one channel. After an objection the channel and its files are as they were.
namespace engine::start {

// A new test that begins in mid-procedure, or an archived one that goes on.
Checked prepareAdvancedStart(const StartRequest &request, const records::TAdvancedStartData &advanced);

// A running or suspended test goes on in another step: of the procedure that it has called, if the request
// names that, or else of its main one.
Checked prepareJumpStart(const StartRequest &request, const records::TAdvancedStartData &advanced);

// A suspended test goes on with another procedure: a changed one, a subroutine or its caller.
Checked prepareRestart(StartRequest request);

} // namespace engine::start
