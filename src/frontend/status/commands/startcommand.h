#pragma once

#include <optional>

class QWidget;

namespace frontend {

struct StartCommand {
    std::optional<int> channel; // the one in focus; nothing while its box holds no channel's number
    bool fromChartTab = false;
    bool fromDetailedTab = false; // which doesn't show what else is selected
    bool AllowJumpStart = false;
    bool fromBarcode = false;
};

// Checks the rights, the selection and the settings, and opens the start dialog. Whether it did.
bool RunStartDialogs(QWidget &mainWindow, const StartCommand &command);

// Opens the engine's window, which asks for the right to start when it comes to that.
void startWithFile();

// For a running or suspended channel.
void jumpCommand(QWidget &mainWindow, int channel);

} // namespace frontend
