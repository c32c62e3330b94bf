#pragma once

#include "engine/base/unit.h"
#include "engine/devices/can/gateways.h"
#include "platform/time/moment.h"

// The link to the CAN gateways. Each is a position, counted from 0; a channel's `CANpos` counts from 1.
namespace engine::devices {

Unit &canLinkUnit();
CanTiming &canTiming(); // counts from the next start

// The link starts a few seconds later, as soon as one of the tester's boards answers.
void StartCAN();
// Null until then, and after CloseCAN.
CanGateways *canGateways();

// Null for a position that the tester doesn't have.
FrameTable *canFramesOf(int position);
formats::CanData GetTCANRegData(int position, quint32 identifier); // zeros for what was never heard
bool SendCANmessage(int position, const CanMessage &frame);
// Forgets the identifiers that were heard, but for those that a test reads.
void forgetCanFrames();

// Before a channel starts: what its silent bus told last may be of another battery.
void forgetSleepingPack(int channel);

// Stops the running tests whose gateway has fallen silent.
void CheckCanPositions();

struct CanLogLine {
    qint64 number = 0; // ascending
    platform::DateTime time = 0;
    CanLogEntry entry;
};
void logCanMessage(const CanLogEntry &entry); // from any thread
std::vector<CanLogLine> canMessages();        // the last thousand
void clearCanMessages();

} // namespace engine::devices
