#pragma once

#include "engine/base/unit.h"
#include "engine/devices/refresh/sequence.h"

// Keeps the smart batteries of running tests awake, and holds a channel back until its battery is. All of it
// does nothing on a tester without SMB4 boards. LoadSettingsFromVB is an export.
namespace engine::devices::refresh {

struct TRefresh {
    RefreshSequence sequence;
    bool Active = false;
    qint64 EndTime_ms = 0; // of the hold
    bool Restart = false;  // after the hold the channel is started, not resumed
    int SuspendCount = 0;
};

Unit &unit();

void Initialize();
void LoadSettingsFromFile(int channel);
void StepStart(int channel, const neighbours::SmbRefreshRequest &request);
void StopTest(int channel);
// Whether the channel's test has a refresh, without which its battery may say nothing.
bool wakesBattery(int channel);
// True: leave the channel alone. It is resumed or started from here, once its refresh has run for its time.
bool DelayResume(int channel);
// The section for a new data file; zeros for channel -1.
QByteArray CreateInDataFileHeader(int channel);

// For the window
std::vector<int> refreshedChannels();
const TRefresh &refreshOf(int channel);
void refreshScanList(int channel);
void restartRefresh(int channel);

} // namespace engine::devices::refresh
