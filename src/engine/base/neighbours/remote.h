#pragma once

namespace engine::neighbours {

// What lower rooms ask of the remote-control server.
struct Remote {
    void (*ClearDirectMode)(int channel) = [](int) {};
    void (*RestoreDirectModeSetPoint)(int channel) = [](int) {};
    void (*StartTvkNet)() = [] {};
    void (*InitDirectMode)() = [] {};
};

Remote &remote();

} // namespace engine::neighbours
