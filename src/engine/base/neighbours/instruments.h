#pragma once

#include <QString>
#include <optional>

namespace engine::neighbours {

// What lower rooms ask of the analyzers and multiplexers.
struct Instruments {
    int (*FRATestChanStat)(int channel) = [](int) { return -1; }; // -1: not on the multiplexer
    int (*FRATestChanProblem)(int channel) = [](int) { return 0; };
    void (*InitIPLAN)() = [] {};
    void (*CloseIPLAN)() = [] {};
    bool (*HasIP)() = [] { return false; };
    void (*ResumeFRA)(int channel) = [](int) {};
    bool (*isAnalyzerOutOfReach)(int channel) = [](int) { return false; };
    void (*stopFRA)(int channel) = [](int) {};
    void (*IntializeSuspendStatus)() = [] {};
    void (*CloseFRA)() = [] {};
    void (*StartDHCP)(bool atStartUp) = [](bool) {};
    void (*InitFRA)() = [] {};
    std::optional<int> (*FRAdllVersion)() = []() -> std::optional<int> { return {}; }; // of a loaded library
    int (*MaxFRA)() = [] { return 0; };
    void (*FRAAddToQueue)(int channel, const QString &procedure) = [](int, const QString &) {};
    void (*FRAClearQueue)(int channel) = [](int) {};
    void (*followFRAChannel)(int channel) = [](int) {};
    bool (*isAtAnotherFRAStep)(int channel) = [](int) { return false; }; // than it was last queued for
    bool (*analyzerHasCell)(int channel) = [](int) { return false; };
    QString (*whyNoAnalyzer)(int channel) = [](int) { return QString(); }; // of one that is assigned in vain
    void (*SuspendFRAStep)(int channel) = [](int) {};
};

Instruments &instruments();

} // namespace engine::neighbours
