#pragma once

#include <QRegularExpression>

#include <optional>

namespace frontend {

// The commands of menus, tool bar, keys and barcodes.
enum class Command {
    Detailed = 0,
    Intermediate = 1,
    Maintenance = 2,
    Suspend = 4,
    Resume = 5,
    ClearChannel = 6,
    ClearAll = 7,
    ResetAll = 8,
    Help = 9,
    StartTest = 10,
    StopAndReset = 12,
    JumpTo = 24,
    FraDetails = 25,
    SmbDetails = 26,
    FunctionsDetails = 27,
    SystemDetails = 28,
    StartWithFile = 29,
    CommStats = 30,
};

// Of a label, in upper case. Nothing for "CANCEL.CMD" and any other.
std::optional<Command> commandOfLabel(const QString &text);

// Finds the labels of channels, also what is left of one, and those of the commands for them.
const QRegularExpression &channelCodes();

} // namespace frontend
