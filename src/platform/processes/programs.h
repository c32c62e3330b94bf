#pragma once

#include "platform/result.h"

#include <QStringList>

#include <chrono>

// A program is named by the system's own name ("TvkNotify", "TvkNotify.exe"), which lies beside the running
// program, or by a path. A path that ends in ".exe" and leads to nothing stands for its name alone.
namespace platform {

QString programPath(const QString &name);
bool programExists(const QString &name);
// By the name that it was started with, wherever it lies and whoever runs it.
bool isProgramRunning(const QString &name);

// Starts it without a shell and doesn't wait; it shares our home folder and may outlive us.
// Arguments pass unchanged. Returns its process id.
Result<qint64> startProgram(const QString &name, const QStringList &arguments = {},
                            const QString &workingFolder = {});

// For a helper that nobody is meant to look at unless he wants to: its window begins as an icon.
Result<qint64> startMinimised(const QString &name, const QStringList &arguments = {});
bool isStartedMinimised();

// Waits for its end, and kills it after `patience`. Whether it has ended by itself, and without a failure.
Result<bool> runProgram(const QString &name, const QStringList &arguments, std::chrono::seconds patience);

} // namespace platform
