#pragma once

#include "engine/base/state/checked.h"
#include "records/channelstate.h"

namespace engine::watchdogs {

// The checks that count, for each channel, how long something has been wrong.
class ChannelAudit
{
public:
    explicit ChannelAudit(int channels = 0) : m_channels(std::size_t(channels)) {}

    // System type 1: a channel that shows as free while it has a data file.
    void CheckFalseAvailable();
    void raiseFalseDataCount(int channel);

    // A free channel is told to stop every now and then. Hundreds may be due at once, so a tick takes a few.
    void CheckIdleChannels();
    void stopSomeIdleChannels();

    void AutoResumeChannels();
    bool willResume(int channel) const;

    // System type 5: an idle channel whose relays stay switched.
    void CheckStuckR950Ports(int board);

private:
    static constexpr int mostResumes = 1, mostResumesOfMeasurement = 3;

    struct TAuditChannelData {
        int ResetCount = 0;
        bool isStopDue = false;
        int falseAvailableCount = 0;
        int stuckCount = 0;
        records::ChannelState LastState{};
        int resumeCount = 0;
        quint64 LastResume = 0;
    };

    void resumeAtMost(int channel, int times, void (*resume)(int));
    void SuspendAndResetBoard(int board);

    base::Array<TAuditChannelData> m_channels;
};

void CheckProblemSuspendsAll();

} // namespace engine::watchdogs
