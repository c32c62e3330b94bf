#pragma once

#include "frontend/start/aim.h"

#include <optional>

class QWidget;

// What the main window opens. All are modeless, belong to `mainWindow` and end with it.
namespace frontend {

struct StartOpening {
    Aim aim;
    bool jump = false;      // of its channel; else the start of the marked ones, or of a suspended one
    std::set<int> admitted; // whose right to start has been checked
};

// Fills the start dialog from the settings and shows it, with its caption, place, mode and focus.
// False, after a message, when it didn't open.
bool openStartDialog(QWidget &mainWindow, const StartOpening &opening);
bool isStartDialogVisible();
// As its button does.
void cancelStartDialog();

// For one channel, a range or all channels. Without an aim it offers the other two.
void openSuspendDialog(QWidget &mainWindow, const std::optional<Aim> &aim);
void openResumeDialog(QWidget &mainWindow, const Aim &aim);
// It stays open beside the main window, as long as that shows its channel.
void closeResumeDialog(QWidget &mainWindow, std::optional<int> unlessFor);
void closeSelectionDialogs(QWidget &mainWindow);

} // namespace frontend
