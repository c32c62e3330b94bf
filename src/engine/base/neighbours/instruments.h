#pragma once

namespace engine::neighbours {

// What lower rooms ask of the analyzers and multiplexers.
struct Instruments {
    int (*FRATestChanStat)(int channel) = [](int) { return -1; }; // -1: not on the multiplexer
    void (*InitIPLAN)() = [] {};
    void (*CloseIPLAN)() = [] {};
    bool (*HasIP)() = [] { return false; };
    void (*CloseFRA)() = [] {};
};

Instruments &instruments();

} // namespace engine::neighbours
