#pragma once

#include "engine/base/neighbours/startrequest.h"

#include <functional>

namespace engine::neighbours {

// After a reload the channel waits for its start command.
enum class ForceMode { StepChange = 0, AfterReload = 1, NextStepAfterReload };

struct StoppedTest;

// What came of the reload of a test whose board was reset.
enum class ReloadOutcome { Failed, Done, WasInterrupted };

// What lower rooms ask of the start of tests.
struct Start {
    // The test as it was, of a channel that is to go on otherwise and whose new procedure has not been
    // prepared. If the program ends now, nothing has changed.
    const StoppedTest *(*testBeforeChange)(int channel) = [](int) -> const StoppedTest * { return nullptr; };
    // The channel's next procedure has yet to reach the data file. If the program ends now, its next run
    // begins that load anew.
    bool (*isBeingPrepared)(int channel) = [](int) { return false; };
    StartResult (*StartTestOnChannels)(StartRequest) = [](StartRequest) { return StartResult::NoChannels; };
    // Readies the procedure that the channel's test is about to call. Returns whether the channel can run it;
    // tells why not.
    bool (*prepareCall)(int channel, const QString &name) = [](int, const QString &) { return true; };
    // Whether its test has a copy of that procedure or waveform, from when it was started.
    bool (*keepsCalledFile)(int channel, const QString &name) = [](int, const QString &) { return false; };
    // Where that copy lies of a file in the installation that a step names, if it can be used.
    QString (*keepInTest)(int channel, const QString &path,
                          const std::function<bool(const QString &path)> &isUsable) =
        [](int, const QString &path, const std::function<bool(const QString &)> &) { return path; };
    // False when a data file stays behind in the active folder.
    bool (*ArchiveChannelFiles)(int channel) = [](int) { return false; };
    void (*ClearChannelPosition)(int channel) = [](int) {};
    // Somebody has resumed the channel, and it has yet to start.
    bool (*isResumeDue)(int channel) = [](int) { return false; };
    // The channel stands after its start command, which is repeated once it has had time to work. False when
    // it has already run.
    bool (*repeatLostStart)(int channel) = [](int) { return false; };
    // The channel runs or has completed its test, which may have come from the archive.
    void (*leaveArchive)(int channel) = [](int) {};
    // Gives a board that was reset the channel's test again, which then stands.
    ReloadOutcome (*reloadAfterReset)(int channel) = [](int) { return ReloadOutcome::Failed; };
    // Lets a test go on that was interrupted, where the settings want that.
    void (*restartAfterReset)(int channel) = [](int) {};
    int (*ReadStoredStep)(int channel, int step) = [](int, int) { return 0; };
    // A board that holds one step at a time runs the one that `next` leads to, as the last run of the program
    // has told it.
    void (*takeUpNextStep)(int channel, int next) = [](int, int) {};
    bool (*ForceChannelToStep)(int channel, int step, ForceMode) = [](int, int, ForceMode) { return false; };
    void (*SendCal)(qint32 channel) = [](qint32) {};
    quint16 (*CheckCal)(qint32 channel) = [](qint32) -> quint16 { return 0; };
};

Start &start();

} // namespace engine::neighbours
