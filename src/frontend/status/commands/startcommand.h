#pragma once

#include "frontend/start/aim.h"

class QWidget;

namespace frontend {

// Checks the rights, the selection and the settings, and opens the start dialog. Whether it did.
bool RunStartDialogs(QWidget &mainWindow, const Aim &aim);
// For a running or suspended channel.
void jumpCommand(QWidget &mainWindow, const Aim &aim);

// Opens the engine's window, which asks for the right to start when it comes to that.
void startWithFile();

} // namespace frontend
