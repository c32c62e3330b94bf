/*
 * Keeps the pointer to the current main window, and lends a port that does nothing while it is
 * null.
 */
#include "frontend/startup/state/mainwindow.h"

namespace frontend {
namespace {

MainWindowPort *current = nullptr;

} // namespace

MainWindowPort &mainWindow()
{
    static MainWindowPort none;
    return current ? *current : none;
}

void setMainWindow(MainWindowPort *window)
{
    current = window;
}

} // namespace frontend
