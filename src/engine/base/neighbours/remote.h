#pragma once

#include <QString>

#include <vector>

namespace engine::neighbours {

// What a remote client has set for the next test of one channel.
struct ChannelStartData {
    int Chan = 0;
    int StartCycle = 0, TotCycles = 0;
    float CRate = 0;
    QString TestName;
    QString Comment;
};

// What lower rooms ask of the remote-control server.
struct Remote {
    bool (*isServingRequest)() = [] { return false; };
    // False when the client whose request is being served lacks full access to the channel.
    bool (*mayStart)(int channel) = [](int) { return true; };
    // Of these channels, those in the list of test names, or if it has none of them the active ones.
    std::vector<ChannelStartData> (*startDataFor)(const std::vector<int> &channels) =
        [](const std::vector<int> &) { return std::vector<ChannelStartData>(); };
    // The channel is neither selected nor being started any more.
    void (*dropStartData)(int channel) = [](int) {};
    // Every start and every reset calls it. What was left for the channel's next start is used up.
    void (*ClearDirectMode)(int channel) = [](int) {};
    void (*RestoreDirectModeSetPoint)(int channel) = [](int) {};
    void (*noteChannelReloaded)(int channel) = [](int) {};
    void (*StartTvkNet)() = [] {};
    void (*InitDirectMode)() = [] {};
};

Remote &remote();

} // namespace engine::neighbours
