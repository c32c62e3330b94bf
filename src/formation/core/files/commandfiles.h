#pragma once

#include "formation/core/settings.h"

#include <QStringList>

#include <vector>

// The folder in which the tester looks for tests to start.
namespace formation {

struct CellStart {
    int channel = 0;
    QString comment; // the cell's barcode
};

QString oneLine(QString text); // whatever a scanner sent

// In place of whatever the folder still holds of these channels. Returns what went wrong with which.
QStringList writeCommandFiles(const TShellSettings &settings, const std::vector<CellStart> &cells,
                              const QString &procedure, const QString &testName);

// So that a test that the tester hasn't seen yet doesn't start.
void removeCommandFiles(const QString &folder, const std::vector<int> &channels);

bool isStartWaiting(const QString &folder, int channel);

struct ServedStart {
    int channel = 0;
    QString refusal; // empty where the tester gave no reason
};
// Those of the channels whose command file is gone.
std::vector<ServedStart> servedStarts(const QString &folder, const std::vector<int> &channels);

} // namespace formation
