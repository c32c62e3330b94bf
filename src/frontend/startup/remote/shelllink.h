#pragma once

#include "memshare/memshare.h"

#include <functional>

// The tester's side of the block that it shares with the formation shell and the other partner programs.
// While the block is not open every call is harmless.
namespace frontend {

enum class ShellAlarm { SecondInstance = 1, Started = 2, ShuttingDown = 3, DiskFull = 20, DiskRestored = 21 };

// The engine gets its address.
memshare::TMemShareData &shellMemHandle();

void OpenShellMem(int channels);
// Doesn't wait for the disk; CloseShellMem does.
void FlushShellMem();
void CloseShellMem();
void RaiseShellAlarm(ShellAlarm alarm);

// The steps of the one-second branch, in their order.

// True once for each stall of the shell: the caller then stops all testing.
bool shellHasStalled();

void PublishAllChannels();
void PublishChannel(int channel);

// What the partners can ask of the windows.
struct ShellActions {
    std::function<void()> updateCombined;
    std::function<void()> hideWindows;
    std::function<void()> showWindows;
    std::function<void()> shutDown;
    std::function<void()> minimise;
};
void serveShellFlags(const ShellActions &actions);

} // namespace frontend
