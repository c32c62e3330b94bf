#pragma once

class QWidget;

// What the main window opens. All are modeless, belong to `mainWindow` and end with it.
namespace frontend {

struct StartOpening {
    int channel = 0;          // the one in focus, from 0: for a jump, or to start a suspended channel
    bool jump = false;        // else the start of the marked channels
    bool fromBarcode = false; // the scanner's next code must land in no field
};

// Fills the start dialog from the settings and shows it, with its caption, place, mode and focus.
// False, after a message, when it didn't open.
bool openStartDialog(QWidget &mainWindow, const StartOpening &opening);
bool isStartDialogVisible();
// As its button does.
void cancelStartDialog();

// For `SelectedChannel`, a range or all channels.
void openSuspendDialog(QWidget &mainWindow);
void openResumeDialog(QWidget &mainWindow);

} // namespace frontend
