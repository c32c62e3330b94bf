#pragma once

#include <QString>

#include <chrono>

namespace formats {
struct Item;
class SetPointFormula;
} // namespace formats

namespace engine::neighbours {

// What came of the PC's part in a channel's step.
struct StepPass {
    bool replacesLastPoint = false; // the data point repeats the one before it
    bool transferredData = false;   // smart-battery data or outputs were sent, which takes time
};

// What lower rooms ask of step execution.
struct Exec {
    int (*activeStepType)(int channel) = [](int) { return 0; };
    void (*InitProcDataArray)() = [] {};
    StepPass (*ExecuteChan)(int channel, bool isDataPoint) = [](int, bool) { return StepPass{}; };
    void (*ExecuteAll)() = [] {};
    // What the laboratory's own libraries have taken of the UI thread's time.
    std::chrono::nanoseconds (*timeInLibraries)() = [] { return std::chrono::nanoseconds(0); };
    quint32 (*variableFlags)(int channel) = [](int) { return 0u; };
    void (*ClearProcData)(int channel) = [](int) {};
    void (*noteTestTakenUp)(int channel) = [](int) {}; // from an earlier run, with the status it saw last
    void (*noteChannelReset)(int channel) = [](int) {};
    void (*noteChannelReloaded)(int channel) = [](int) {}; // its board has the procedure anew
    void (*LoadCurrentAdjustSettings)() = [] {};
    void (*TestResumeEvent)(int channel, int step, qint64 testTime, int source) = [](int, int, qint64, int) {
    };
    // Above 0: the procedure's user library refuses the start.
    int (*TestStartEvent)(int channel, int step, qint64 testTime, int source) = [](int, int, qint64, int) {
        return 0;
    };
    void (*TestSuspendEvent)(int channel, int step, qint64 testTime, int source) = [](int, int, qint64, int) {
    };
    // Both say whether a block was sent.
    bool (*HandleWaveformMarker)(int channel, quint8 step, quint8 RF1) = [](int, quint8, quint8) {
        return false;
    };
    bool (*RefillWaveformBuffer)(int channel, quint8 step, quint8 RF1) = [](int, quint8, quint8) {
        return false;
    };
    // False when the channel plays none. What its status shows as the step is the whole waveform.
    bool (*leaveWaveform)(int channel, int code, int to) = [](int, int, int) { return false; };
    // Takes the limits from the CAN bus, before a waveform is sent that goes on.
    void (*refreshWaveformLimits)(int channel) = [](int) {};
    void (*MarkSmbDataReady)(int smbBoard, int position) = [](int, int) {};
    // Whether the channel has what a formula names, be it silent for now, and all that set points depend on.
    bool (*hasItem)(int channel, const formats::Item &item) = [](int, const formats::Item &) { return true; };
    bool (*canFollow)(int channel, const formats::SetPointFormula &formula) =
        [](int, const formats::SetPointFormula &) { return true; };
    // The name that the channel's procedure gives, where there is no such user library; else empty.
    QString (*missingLibrary)(int channel) = [](int) { return QString(); };
    void (*superviseChan)(int channel) = [](int) {}; // without a new status
};

Exec &exec();

} // namespace engine::neighbours
