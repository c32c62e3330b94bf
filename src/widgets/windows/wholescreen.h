#pragma once

class QWidget;

// For a production screen that keeps its operator from the desktop.
namespace widgets {

// Before it is shown: as large as the desktop allows, with a title and no buttons in its frame.
void coverDesktop(QWidget &window);
void returnToCorner(QWidget &window);

// Above all other windows, or a normal window again. It gives way while the program shows an alarm or a box;
// so call it every second.
void holdInFront(QWidget &window, bool wanted);

} // namespace widgets
