#pragma once

#include "platform/processes/programversion.h"

#include <QIcon>

#include <functional>

namespace widgets {

struct Program {
    QString name; // as the operator reads it in titles
    platform::ProgramVersion version{};
    QString icon; // in Breeze
};

// The whole of a program's main(): makes the application, gives it the common look and the message boxes, and
// returns what `body` returns. `body` opens the first window and calls QApplication::exec().
// An exception that nobody caught is shown in a box; one out of an event handler doesn't end the program.
int runProgram(int &argc, char **argv, const Program &program, const std::function<int()> &body);

// As an icon if the program that started this one wants it so.
void showFirst(QWidget &window);

// Processes the events that wait, and runs `afterEach` between one and the next: never inside a handler, nor
// in a loop that one runs. Painting a few windows may take longer than that work can wait.
void processEvents(const std::function<void()> &afterEach);

// Fusion, the icon theme, a wheel that changes no field, quick clicks that press nothing in a new window,
// numbers that are marked as a whole, input methods that write only texts, and fields that leave Enter to the
// window's default button. runProgram does this; tests call it themselves.
void applyLook();

// By its name in Breeze, the desktop's own if it has one.
QIcon icon(const QString &name);

// Whether this process can show a window at all.
bool hasDisplay();

// Opens the help file. Where there is none, `file` is empty and the user is told so, in the window's own
// `words`.
void showHelp(const QString &file, const QString &words = "No help file is installed.");

} // namespace widgets
