#pragma once

#include "editors/waveform/core/chanspec.h"
#include "platform/result.h"

#include <functional>

namespace waveform {

enum class SystemMode { Nothing, Legacy, VeruZuv };

// The tester that the waveforms are for.
struct TesterSystem {
    SystemMode mode = SystemMode::Nothing;
    QString SystemID;
    QString SystemFolder;
    QString QWFFolder;
    int ChannelNumberOffset = 0;
    int channels = 0;
    std::vector<TChanSpec> SystemChanSpecs; // one for each channel, or one that all share

    bool isVeruZuv() const { return mode == SystemMode::VeruZuv; }
    // By the number that the tester shows; fails with what to tell the user.
    Result<TChanSpec> specOf(int channelNumber) const;
};

// Asks only when the computer doesn't tell; a yes means the newer system.
TesterSystem DetectSystem(const std::function<bool(const QString &question)> &asksForNG);
Result<void> LoadChanSpecs(TesterSystem &system);

// The number of a channel that plays the waveform now and has no copy of its own, if there is one.
Result<std::optional<int>> channelThatNeeds(const TesterSystem &system, const QString &path);

// Of the newer installation's profile file, which is never made.
struct Preferences {
    int compression = 0;
    std::optional<int> savedChannel; // an index
};
Result<Preferences> readPreferences(const TesterSystem &system);
Result<void> storeCompression(int choice);

} // namespace waveform
