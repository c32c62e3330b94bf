#pragma once

#include "engine/base/unit.h"
#include "engine/devices/smb4/setup/draft.h"

// The loading and unloading of the QSCI libraries that turn a battery's scans into what the engine keeps.
namespace engine::devices::smb4 {

Unit &pluginsUnit();

struct TDLLTask {
    Place place;
    std::optional<int> Chan; // else the first one on the position
    // From the setup window: the bus settings and the header list to save with the library's lists.
    std::optional<PositionDraft> draft;
    std::function<void()> loaded;
};

inline constexpr int pluginTaskIntervalMs = 500; // one task is worked on at a time

void QSCISetandLoadStartupTask(TDLLTask task);
// Makes it an ordinary position. Whether a library was unloaded for that.
bool dropPlugin(Place place);

// Loads what was loaded before the restart once its position is heard, and unloads what has failed on a scan.
void supervisePlugins();
void discardPluginTasks();

} // namespace engine::devices::smb4
