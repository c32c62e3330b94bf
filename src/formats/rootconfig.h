#pragma once

#include "platform/result.h"

namespace formats {

inline constexpr char rootConfigPath[] = "C:\\DuvEzav.cfg";

// Where the installation lies and which of its systems this PC is.
struct RootConfig {
    QString rootFolder;
    QString systemName;

    QString systemFolder() const { return rootFolder + "\\System\\" + systemName; }
    // Held by the one program that drives its boards, whichever PC it runs on.
    QString systemLock() const { return systemFolder() + "\\Tester.lock"; }
};

// Fails when the file is missing or has fewer than two items: two lines, or one with a comma.
Result<RootConfig> readRootConfig();
// For a program that can do without a system: a missing line gives an empty text.
Result<RootConfig> readIncompleteRootConfig();
Result<void> writeRootConfig(const RootConfig &config);

// "Trevik.chm", which lies in the root folder or beside the programs; empty where there is none.
QString helpFile();

} // namespace formats
